/*
 * Runs the invitation dialog's logic without a component: load() builds a fresh instance in its
 * own effect scope, and show() opens or closes it and reports the list, the typed text and whether
 * they were resumed. Two instances for one enterprise stand for a page before and after a reload,
 * so what the second shows must come from the kept draft. Requests are replaced by spies on
 * `enterpriseApi.inviteMembers`, and goOn() is called twice to send: once to reach step 2, once to
 * confirm.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { BusinessError } from '@/core/http'
import { tokenOf } from '@/core/http/testing/fakeService'
import { enterpriseApi } from '../../enterpriseApi'
import { useInvitation } from './useInvitation'

vi.mock('@/kit/toast', () => ({ toast: { success: () => {} } }))

/** The dialog on a page that has just been loaded. */
function load(enterpriseId: number) {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const isOpen = ref(false)
  // The watchers and the onScopeDispose() inside need an active scope; stopping it at the end of
  // the test stands for unmounting.
  const invitation = scope.run(() =>
    useInvitation({ isOpen, enterpriseId: () => enterpriseId, onSent: () => {} }),
  )!
  const show = async (isShown: boolean): Promise<unknown[]> => {
    isOpen.value = isShown
    // The watcher on `isOpen` isn't sync, so the draft is filled in only by the next tick. Showing
    // a dialog that is open already changes nothing.
    await nextTick()
    return [invitation.recipients.value, invitation.typed.value, invitation.resumedFrom.value !== null]
  }
  return { invitation, isOpen, show }
}

beforeEach(() => {
  vi.clearAllMocks()
  localStorage.clear()
  setActivePinia(createPinia())
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 7 }), userId: '7', region: 'global' })
  const account = useAccountContextStore()
  // send() goes ahead only if the current workspace has the dialog's enterpriseId. With 1 here,
  // load(1) can send, while load(2) can merely open.
  account.contexts = [{ contextType: 'enterprise', enterpriseAccountId: 5, enterpriseId: 1 }]
  account.switchToEnterprise(5)
})

it('gives back a list that was left half typed, until it is sent, discarded or cancelled', async () => {
  const NOTHING = [[], '', false]
  const LEFT = [['a@b.co', 'c@d.co'], 'e@f', true]

  const first = load(1)
  expect(await first.show(true)).toEqual(NOTHING)
  first.invitation.add(['a@b.co', 'c@d.co'])
  first.invitation.typed.value = 'e@f'
  await first.show(false)
  expect(await first.show(true)).toEqual(LEFT)
  // The page is loaded anew with the dialog still open.
  const second = load(1)
  expect(await second.show(true)).toEqual(LEFT)
  // Drafts are kept by enterprise id, so the list of 1 isn't offered for 2.
  expect(await load(2).show(true)).toEqual(NOTHING)

  const send = vi.spyOn(enterpriseApi, 'inviteMembers').mockResolvedValue(undefined as never)
  second.invitation.typed.value = ''
  await second.invitation.goOn()
  await second.invitation.goOn()
  expect(send.mock.lastCall?.[0].emails).toEqual(['a@b.co', 'c@d.co'])
  expect(await second.show(true)).toEqual(NOTHING)

  for (const give of ['discard', 'cancel'] as const) {
    second.invitation.add(['a@b.co'])
    await second.show(false)
    expect(await second.show(true)).toEqual([['a@b.co'], '', true])
    second.invitation[give]()
    await second.show(false)
    expect(await load(1).show(true)).toEqual(NOTHING)
    // Opens a new draft for the next round; after cancel() there is none, and add() would change
    // the list without keeping it.
    await second.show(true)
  }
})

it('leaves the mistyped addresses of a list in the field until they are corrected', async () => {
  const { invitation, show } = load(1)
  await show(true)
  invitation.add(['ann@b.co'], ['bo@b', 'cy.b.co'])
  // Another list has some of the same people.
  invitation.add(['dan@b.co'], ['bo@b'])
  invitation.remove(1)
  await invitation.goOn()
  expect([invitation.step.value, invitation.typed.value]).toEqual([1, 'bo@b, cy.b.co'])
  expect(invitation.typingError.value).not.toBe('')
  invitation.typed.value = 'bo@b.co, cy.b.co'
  invitation.takeTyped()
  expect([invitation.recipients.value, invitation.typed.value]).toEqual([['ann@b.co', 'bo@b.co'], 'cy.b.co'])
  invitation.typed.value = 'cy@b.co,'
  await invitation.goOn()
  expect([invitation.recipients.value.length, invitation.step.value]).toEqual([3, 2])
  invitation.discard()
})

it('keeps what was refused apart from what is typed next', async () => {
  const { invitation, show } = load(1)
  await show(true)
  for (const next of ['anna,', 'Bo Lind <bo@b.co>']) {
    // Appended as if typed on. After "anna," the field holds "anna, " with its separator; without
    // it the next entry would run into "annaBo Lind".
    invitation.typed.value += next
    invitation.takeTyped()
    expect(invitation.typingError.value).not.toBe('')
  }
  expect([invitation.recipients.value, invitation.typed.value]).toEqual([['bo@b.co'], 'anna'])

  // The comma belongs to a quoted name that isn't finished. The half entry must stay in the field
  // until the rest arrives and both read as one recipient.
  invitation.typed.value = '"Lee,'
  invitation.takeTyped()
  invitation.typed.value += 'Cy" <cy@b.co>'
  invitation.takeTyped()
  expect([invitation.recipients.value, invitation.typed.value]).toEqual([['bo@b.co', 'cy@b.co'], ''])
  invitation.discard()
})

it('counts a list as sent whose answer was lost and which is refused as invited already', async () => {
  const { invitation, isOpen, show } = load(1)
  await show(true)
  invitation.add(['Ann@b.co', 'bo@b.co'])
  const conflicts = [
    { recipient: 'Ann@b.co', reason: 'ALREADY_PENDING' },
    // Has accepted since.
    { recipient: 'bo@b.co', reason: 'ALREADY_MEMBER' },
  ]
  vi.spyOn(enterpriseApi, 'inviteMembers')
    .mockRejectedValueOnce(new Error('network'))
    .mockRejectedValueOnce(new BusinessError('Refused', { businessCode: 5014, responseData: { conflicts } }))
  // Step 2 first, then the request that gets no answer. The third call repeats the same list, and
  // only then does a refusal of all its recipients count as success.
  await invitation.goOn()
  await invitation.goOn()
  expect([isOpen.value, invitation.step.value, invitation.conflictCount.value]).toEqual([true, 2, 0])
  await invitation.goOn()
  expect([isOpen.value, invitation.conflictCount.value]).toEqual([false, 0])
})

it('keeps a list that did not arrive while the next one is begun', async () => {
  const { invitation, isOpen, show } = load(1)
  await show(true)
  invitation.add(['ann@b.co'])
  let fail!: (error: Error) => void
  // A promise runs its executor at once, so `fail` is set before the request is made.
  vi.spyOn(enterpriseApi, 'inviteMembers').mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  await invitation.goOn()
  const sent = invitation.goOn()
  // Another window changes the workspace, and the dialog is opened again there.
  await show(false)
  expect(await show(true)).toEqual([['ann@b.co'], '', true])
  // Fails the request of the earlier visit. It must neither mark conflicts nor move the step of
  // the dialog opened since.
  fail(new Error('network'))
  await sent
  expect([isOpen.value, invitation.step.value, invitation.recipients.value]).toEqual([true, 1, ['ann@b.co']])
})
