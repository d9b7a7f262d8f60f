/*
 * Tests the notice of a call that goes on elsewhere, from the press on its button to the figures
 * and the confirmation that follow. The helper lets the host discover such a call through a mocked
 * service and mounts the notice on the page; the tests then change what the service answers.
 */
import { getActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import type { CallLinkSession } from '@shared/service/call'
import { callLinkApi } from '../../api/callLinkApi'
import { createCallFixture, pass } from '../../testing/callFixture'
import CallInTheWay from './CallInTheWay.vue'

/** A call goes on elsewhere, and the service tells of `call` as it is by then. */
async function open() {
  const { host } = createCallFixture()
  const call = { callCode: 'call1', status: 'waiting', hostLang: 'en', guestLang: 'zh' } as CallLinkSession
  // Each request gets a fresh copy, so a later change to `call` reaches the host only when the
  // service is asked again.
  vi.mocked(callLinkApi.getCurrentSession).mockImplementation(async () => ({ ...call }))
  await host.findCallInTheWay()
  const app = createApp(() => host.callInTheWay && h(CallInTheWay, { call: host.callInTheWay }))
  const page = document.body.appendChild(document.createElement('div'))
  app.use(getActivePinia()!).mount(page)
  onTestFinished(() => {
    app.unmount()
    page.remove()
  })
  return { host, call, pressEnd: () => page.querySelector('button')!.click() }
}

it('asks about the end of a call that goes on elsewhere with what it has taken by now', async () => {
  const { call, pressEnd } = await open()
  Object.assign(call, { status: 'active', connectedDurationMs: 150_000 })
  pressEnd()
  await pass(60_000)
  const figures = [...document.querySelectorAll('.call-end-figures dd')].map(({ textContent }) => textContent)
  // The 150 seconds from the service and the 60 that pass here make 00:03:30, and twice that is
  // 00:07:00. The call as first discovered was still waiting and had no duration.
  expect(figures).toEqual(['00:03:30', '2×', '00:07:00'])
})

it('ends no other call than the one that it has asked about', async () => {
  const { host, call, pressEnd } = await open()
  pressEnd()
  await nextTick()
  const confirm = document.querySelector<HTMLElement>('.call-end-actions button:last-child')!
  // Another call takes the first one's place while the question is still open. Ending a call
  // empties callInTheWay at once, so finding 'call2' there after the click shows that it was left
  // alone.
  call.callCode = 'call2'
  await host.findCallInTheWay()
  await nextTick()
  confirm.click()
  expect(host.callInTheWay?.callCode).toBe('call2')
})
