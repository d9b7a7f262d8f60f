import { getActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, h } from 'vue'
import type { CallLinkSession } from '@shared/service/call'
import { callLinkApi } from '../../api/callLinkApi'
import { createCallFixture, pass } from '../../testing/callFixture'
import CallInTheWay from './CallInTheWay.vue'

it('asks about the end of a call that goes on elsewhere with what it has taken by now', async () => {
  const { host } = createCallFixture()
  const call = { callCode: 'call1', status: 'waiting', hostLang: 'en', guestLang: 'zh' } as CallLinkSession
  vi.mocked(callLinkApi.getCurrentSession).mockImplementation(async () => ({ ...call }))
  await host.findCallInTheWay()
  const app = createApp(() => host.callInTheWay && h(CallInTheWay, { call: host.callInTheWay }))
  const page = document.body.appendChild(document.createElement('div'))
  app.use(getActivePinia()!).mount(page)
  onTestFinished(() => app.unmount())

  Object.assign(call, { status: 'active', connectedDurationMs: 150_000 })
  page.querySelector('button')!.click()
  await pass(60_000)
  const figures = [...document.querySelectorAll('.call-end-figures dd')].map(({ textContent }) => textContent)
  expect(figures).toEqual(['00:03:30', '2×', '00:07:00'])
})
