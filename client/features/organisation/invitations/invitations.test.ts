/*
 * Checks when the invitation dialog shows itself, with the real stores and component but a faked
 * service. One group holds it back while something else is open; the other follows a user through
 * accepting one invitation and putting off the rest.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { useAuthStore, useEnterpriseInvitationStore, type UserInfo } from '@/core/account'
import * as signedIn from '@/core/credentials/currentToken'
import { fakeService, ok } from '@/core/http/testing/fakeService'
import { useUiStore } from '@/core/ui'
import { useOnboardingStore } from '@/features/onboarding'
import InvitationDialogs from './InvitationDialogs.vue'

/**
 * Has to run before a test touches a store, since it makes the fresh pinia active that the
 * component shares. The clean-up keeps a dialog from being found by the next test.
 */
function draw(): void {
  const pinia = createPinia()
  setActivePinia(pinia)
  const app = createApp(InvitationDialogs).use(pinia)
  const host = document.body.appendChild(document.createElement('div'))
  app.mount(host)
  onTestFinished(() => {
    app.unmount()
    host.remove()
  })
}

// The stores are wrapped in functions because this table is built before any pinia is active.
it.each([
  ['an update is offered', () => useUiStore(), 'showAppUpdateModal'],
  ['the import after a sign-in is open', () => useOnboardingStore(), 'isPostLoginOpen'],
  ['a new account is asked where it heard of us', () => useOnboardingStore(), 'isSurveyOpen'],
])('waits while %s', async (_, store, flag) => {
  draw()
  useEnterpriseInvitationStore().pendingInvitations = [
    { id: 1, enterpriseId: 1, enterpriseName: 'Northlight', expired: false },
  ]
  Object.assign(store(), { [flag]: true })
  useUiStore().showEnterpriseInvitationModal = true
  // Gives Vue the chance to render, or the missing dialog would prove nothing.
  await nextTick()
  expect(document.querySelector('[role=dialog]')).toBeNull()
  Object.assign(store(), { [flag]: false })
  await expect.poll(() => document.querySelector('[role=dialog]')?.textContent).toContain('Northlight')
})

it('offers the other invitations again after one was accepted, but not after “Decide later”', async () => {
  vi.spyOn(signedIn, 'currentToken').mockReturnValue('token')
  // Doubles as the service's memory: accepting removes the first entry, so the next check is
  // answered with E2 and E3.
  const open = [1, 2, 3].map((id) => ({ id, enterpriseId: id, enterpriseName: `E${id}`, expired: false }))
  fakeService(({ url = '' }) => {
    if (url.endsWith('/accept')) open.shift()
    return ok(url.endsWith('/pending') ? open : { contexts: [] })
  })
  draw()

  const ui = useUiStore()
  const invitations = useEnterpriseInvitationStore()
  // Gives the name on offer, or false when the dialog isn't asked for.
  async function check(): Promise<string | false | undefined> {
    await invitations.checkPendingInvitations(true)
    return ui.showEnterpriseInvitationModal && invitations.currentInvitation?.enterpriseName
  }
  // A button that isn't there is passed over silently; the expectation that follows then fails.
  const press = (name: string): void =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent.trim() === name)?.click()

  expect(await check()).toBe('E1')
  await expect.poll(() => document.body.textContent).toContain('E1')
  press('Join')
  await expect.poll(() => ui.showSwitchEnterpriseDialog).toBe(true)
  // The profile may arrive long after the sign-in.
  useAuthStore().user = { id: 7 } as UserInfo
  await nextTick()
  // The late profile must neither close the question about switching nor bring the next invitation
  // over it.
  expect([ui.showSwitchEnterpriseDialog, ui.showEnterpriseInvitationModal]).toEqual([true, false])
  expect(await check()).toBe('E2')
  await expect.poll(() => document.body.textContent).toContain('E2')
  press('Decide later.')
  // E2 and E3 are still pending, so false comes from the choice and not from an empty list.
  expect(await check()).toBe(false)
})
