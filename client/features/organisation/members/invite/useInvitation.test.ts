import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { BusinessError } from '@/core/http'
import { tokenOf } from '@/core/http/testing/fakeService'
import type { EnterpriseMember } from '@shared/service/organisation'
import { enterpriseApi } from '../../enterpriseApi'
import { useInvitation } from './useInvitation'

const toast = vi.hoisted(() => ({ success: vi.fn<() => void>(), error: vi.fn<() => void>() }))
vi.mock('@/kit/toast', () => ({ toast }))

/** The dialog on a page that has just been loaded. */
function load(enterpriseId: number, onSent = () => {}) {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const isOpen = ref(false)
  const invitation = scope.run(() => useInvitation({ isOpen, enterpriseId: () => enterpriseId, onSent }))!
  const show = async (isShown: boolean): Promise<unknown[]> => {
    isOpen.value = isShown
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
  account.contexts = [{ contextType: 'enterprise', enterpriseAccountId: 5, enterpriseId: 1 }]
  account.switchToEnterprise(5)
})

it('gives back a list that was left half typed, until it is sent or discarded', async () => {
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
  expect(await load(2).show(true)).toEqual(NOTHING)

  const send = vi.spyOn(enterpriseApi, 'inviteMembers').mockResolvedValue(undefined as never)
  second.invitation.typed.value = ''
  await second.invitation.goOn()
  await second.invitation.goOn()
  expect(send.mock.lastCall?.[0].emails).toEqual(['a@b.co', 'c@d.co'])
  expect(await second.show(true)).toEqual(NOTHING)

  second.invitation.add(['a@b.co'])
  await second.show(false)
  await second.show(true)
  second.invitation.discard()
  await second.show(false)
  expect(await load(1).show(true)).toEqual(NOTHING)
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

it.each([
  ['at once', [true], 0],
  ['when they are sent again', [false, true], 1],
])('finds out %s that invitations arrived though the answer was lost', async (_name, isReadable, errors) => {
  const onSent = vi.fn<() => void>()
  const { invitation, isOpen, show } = load(1, onSent)
  await show(true)
  invitation.add(['Ann@b.co', 'bo@b.co'])
  const conflicts = ['Ann@b.co', 'bo@b.co'].map((recipient) => ({ recipient, reason: 'ALREADY_PENDING' }))
  vi.spyOn(enterpriseApi, 'inviteMembers')
    .mockRejectedValueOnce(new Error('network'))
    .mockRejectedValue(new BusinessError('Refused', { businessCode: 5014, responseData: { conflicts } }))
  const read = vi.spyOn(enterpriseApi, 'getMemberPage')
  for (const isAnswered of isReadable) {
    const rows = [
      { enterpriseAccountId: 5, email: 'bo@b.co' },
      { invitationStatus: 0, email: 'ann@b.co' },
    ]
    if (!isAnswered) read.mockRejectedValueOnce(new Error('network'))
    // One row a page.
    else for (const row of rows) read.mockResolvedValueOnce({ records: [row as EnterpriseMember], total: 2 })
  }
  await invitation.goOn()
  for (const _try of isReadable) await invitation.goOn()
  expect([isOpen.value, invitation.conflictCount.value]).toEqual([false, 0])
  expect(toast.error).toHaveBeenCalledTimes(errors)
  expect([toast.success.mock.calls.length, onSent.mock.calls.length]).toEqual([1, 1])
})

it('claims no invitations that never arrived', async () => {
  const { invitation, isOpen, show } = load(1)
  await show(true)
  invitation.add(['ann@b.co', 'bo@b.co'])
  vi.spyOn(enterpriseApi, 'inviteMembers').mockRejectedValueOnce(new Error('network'))
  const rows = [
    { invitationStatus: 0, email: 'ann@b.co' },
    { invitationStatus: 4, email: 'bo@b.co' },
  ]
  vi.spyOn(enterpriseApi, 'getMemberPage').mockResolvedValue({
    records: rows as EnterpriseMember[],
    total: 2,
  })
  await invitation.goOn()
  await invitation.goOn()
  expect([isOpen.value, invitation.step.value, toast.error.mock.calls]).toEqual([
    true,
    2,
    [['Request failed']],
  ])
})

it('says who is a member already, though the answer to an earlier list was lost', async () => {
  const { invitation, isOpen, show } = load(1)
  await show(true)
  invitation.discard()
  invitation.add(['ann@b.co'])
  const conflicts = [{ recipient: 'bo@b.co', reason: 'ALREADY_MEMBER' }]
  vi.spyOn(enterpriseApi, 'inviteMembers')
    .mockRejectedValueOnce(new Error('network'))
    .mockRejectedValue(new BusinessError('Refused', { businessCode: 5014, responseData: { conflicts } }))
  const records = [{ enterpriseAccountId: 5, email: 'bo@b.co' } as EnterpriseMember]
  vi.spyOn(enterpriseApi, 'getMemberPage').mockResolvedValue({ records, total: 1 })
  const confirm = () => invitation.goOn().then(invitation.goOn)
  await confirm()
  invitation.step.value = 1
  invitation.remove(0)
  invitation.add(['bo@b.co'])
  await confirm()
  expect([isOpen.value, invitation.conflictCount.value]).toEqual([true, 1])
})

it('keeps a list that did not arrive while the next one is begun', async () => {
  const { invitation, isOpen, show } = load(1)
  await show(true)
  invitation.discard()
  invitation.add(['ann@b.co'])
  let fail!: (error: Error) => void
  vi.spyOn(enterpriseApi, 'inviteMembers').mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  vi.spyOn(enterpriseApi, 'getMemberPage').mockResolvedValue({ records: [], total: 0 })
  await invitation.goOn()
  const sent = invitation.goOn()
  // Another window changes the workspace, and the dialog is opened again there.
  await show(false)
  await show(true)
  invitation.discard()
  fail(new Error('network'))
  await sent
  expect([isOpen.value, toast.error.mock.calls]).toEqual([true, [['Request failed']]])
})

it.each([
  [
    'the session has ended',
    Object.assign(new Error('401'), { businessCode: 401, response: { status: 401 } }),
    [],
  ],
  ['the workspace is closed to them', new BusinessError('No permission'), [['No permission']]],
])('adds no words to what people are told when %s', async (_name, failure, told) => {
  const { invitation, show } = load(1)
  await show(true)
  invitation.add(['ann@b.co'])
  vi.spyOn(enterpriseApi, 'inviteMembers').mockRejectedValueOnce(failure)
  await invitation.goOn()
  await invitation.goOn()
  expect(toast.error.mock.calls).toEqual(told)
})
