import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { useEnterpriseInvitationStore } from '@/core/account'
import * as signedIn from '@/core/credentials/currentToken'
import { fakeService, ok } from '@/core/http/testing/fakeService'
import { useUiStore } from '@/core/ui'
import InvitationDialogs from './InvitationDialogs.vue'

it('offers the other invitations again after one was accepted, but not after “Decide later”', async () => {
  vi.spyOn(signedIn, 'currentToken').mockReturnValue('token')
  const open = [1, 2, 3].map((id) => ({ id, enterpriseId: id, enterpriseName: `E${id}`, expired: false }))
  fakeService(({ url = '' }) => {
    if (url.endsWith('/accept')) open.shift()
    return ok(url.endsWith('/pending') ? open : { contexts: [] })
  })
  const pinia = createPinia()
  setActivePinia(pinia)
  const app = createApp(InvitationDialogs).use(pinia)
  app.mount(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => app.unmount())

  const ui = useUiStore()
  const invitations = useEnterpriseInvitationStore()
  async function check(): Promise<string | false | undefined> {
    await invitations.checkPendingInvitations(true)
    return ui.showEnterpriseInvitationModal && invitations.currentInvitation?.enterpriseName
  }
  const press = (name: string): void =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent.trim() === name)?.click()

  expect(await check()).toBe('E1')
  await expect.poll(() => document.body.textContent).toContain('E1')
  press('Join')
  await expect.poll(() => ui.showSwitchEnterpriseDialog).toBe(true)
  expect(ui.showEnterpriseInvitationModal).toBe(false)
  expect(await check()).toBe('E2')
  await expect.poll(() => document.body.textContent).toContain('E2')
  press('Decide later.')
  expect(await check()).toBe(false)
})
