import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import { enterpriseApi } from '../../enterpriseApi'
import { useInvitation } from './useInvitation'

/** The dialog on a page that has just been loaded. */
function load(enterpriseId: number) {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const isOpen = ref(false)
  const invitation = scope.run(() =>
    useInvitation({ isOpen, enterpriseId: () => enterpriseId, onSent: () => {} }),
  )!
  const show = async (isShown: boolean): Promise<unknown[]> => {
    isOpen.value = isShown
    await nextTick()
    return [invitation.recipients.value, invitation.typed.value, invitation.resumedFrom.value !== null]
  }
  return { invitation, show }
}

it('gives back a list that was left half typed, until it is sent or discarded', async () => {
  localStorage.clear()
  setActivePinia(createPinia())
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 7 }), userId: '7', region: 'global' })
  const account = useAccountContextStore()
  account.contexts = [{ contextType: 'enterprise', enterpriseAccountId: 5, enterpriseId: 1 }]
  account.switchToEnterprise(5)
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
