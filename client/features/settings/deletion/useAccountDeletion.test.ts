/*
 * Tests the deletion of an account against a fake auth store, the real UI store and fake timers.
 * The helper open builds a signed-in user, opens the dialog and runs the composable in an effect
 * scope that is stopped after each test. Most tests then go through confirmTwice and look at what
 * reached the fake deletion, which notices appeared and what state the dialog is left in.
 */
import { AxiosError } from 'axios'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { WRONG_VERIFY_CODE } from '@shared/service/signIn'
import { toast } from '@/kit/toast'
import { BusinessError } from '@/core/http'
import { useUiStore } from '@/core/ui'
import { useAccountDeletion } from './useAccountDeletion'

/**
 * The mocks read this object at each call, so a test can exchange the store or the sign-out
 * promise after the module has been loaded.
 */
const world = vi.hoisted(() => ({ auth: {}, signedOut: Promise.resolve(true) }))
vi.mock('@/core/account', async (original) => ({
  ...(await original<object>()),
  // A function instead of the object itself, because open puts a new store in place for each test.
  useAuthStore: () => world.auth,
  whenSignedOut: () => world.signedOut,
}))

let scope = effectScope()
beforeEach(() => {
  setActivePinia(createPinia())
  scope = effectScope()
  vi.useFakeTimers()
  for (const type of ['success', 'warning', 'error'] as const)
    vi.spyOn(toast, type).mockReturnValue(undefined as never)
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function open(user: object, loginType = 'email') {
  const remove = vi.fn(async () => {})
  const reload = vi.fn()
  // Reactive, so that the composable can notice when a test changes the user's id.
  const auth = reactive({
    user: { id: 1, ...user },
    identityKey: 'global:1',
    getLoginTypeFromToken: () => loginType,
    deleteAccountWithVerifyCode: remove,
  })
  world.auth = auth
  useUiStore().showDeleteAccountModal = true
  const deletion = scope.run(() => useAccountDeletion({ isFormValid: async () => true, reload }))!
  deletion.form.code = '123456'
  function confirmTwice(): Promise<unknown> {
    deletion.ask()
    deletion.agree()
    // Both confirmations start before either has finished; the tests expect a single deletion from
    // them.
    return Promise.all([deletion.confirm(), deletion.confirm()])
  }
  return { auth, deletion, remove, reload, confirmTwice }
}

// A phone number goes before an e-mail address, even for somebody who signed in by e-mail. Apple's
// proof is used only where there is no phone number, and then without a code. The token is handed
// over in every row, so the first three also show that it is left out where it isn't needed.
it.each([
  [{ phone: '13812345678', email: 'a@example.com' }, 'email', ['phone', '123456']],
  [{ email: 'a@example.com' }, 'email', ['email', '123456']],
  [{ phone: '13812345678' }, 'apple', ['phone', '123456']],
  [{ email: 'a@example.com' }, 'apple', ['apple', undefined, 'token']],
])('proves %o, signed in by %s, with %j', async (user, loginType, proof) => {
  const { deletion, remove, confirmTwice } = open(user, loginType)
  deletion.onAppleVerified({ identityToken: 'token' })
  await confirmTwice()
  expect(remove.mock.calls).toEqual([proof])
})

it('takes along what the account left unsaved in this browser, once it is deleted', async () => {
  // The second owner, global:11, begins with the first one, global:1. A comparison that left out
  // the separator after the owner would remove the other user's draft too.
  const draft = (owner: string) => `rovuze_draft|${owner}|record:7|x`
  for (const owner of ['global:1', 'global:11']) localStorage.setItem(draft(owner), '{}')
  const { deletion, remove, confirmTwice } = open({ email: 'a@example.com' })
  vi.spyOn(console, 'warn').mockReturnValue()
  // Only the first attempt is refused. The draft must outlive it, as the account still exists
  // then.
  remove.mockRejectedValueOnce(new Error('refused'))
  await confirmTwice()
  expect(localStorage.getItem(draft('global:1'))).toBe('{}')
  // The second attempt goes without agree, so the consent given in confirmTwice has to last beyond
  // a failure.
  deletion.ask()
  await deletion.confirm()
  expect([1, 11].map((id) => localStorage.getItem(draft(`global:${id}`)))).toEqual([null, '{}'])
})

it.each([
  [
    'a wrong code at its field',
    new BusinessError('Wrong code', { businessCode: WRONG_VERIFY_CODE }),
    'Wrong code',
    [],
  ],
  [
    'a lost line in a notice',
    new AxiosError('Network Error', AxiosError.ERR_NETWORK),
    '',
    [['Network error, please check your network status']],
  ],
])('tells of %s, and lets people try again', async (_name, failure, refusal, notices) => {
  const { deletion, remove, confirmTwice } = open({ email: 'a@example.com' })
  vi.spyOn(console, 'warn').mockReturnValue()
  remove.mockRejectedValueOnce(failure)
  await confirmTwice()
  // Each failure shows in one place only: the wrong code leaves no toast, and the lost connection
  // no text at the field.
  expect(deletion.refusal.value).toBe(refusal)
  expect(vi.mocked(toast.error).mock.calls).toEqual(notices)
  expect([useUiStore().showDeleteAccountModal, deletion.isDeleting.value]).toEqual([true, false])
})

it('deletes nothing on an earlier opening’s proof, without the consent, or for the next user', async () => {
  // Without a phone number or an e-mail address, Apple's token is the only proof this user can
  // give.
  const { auth, deletion, remove, confirmTwice } = open({}, 'apple')
  deletion.onAppleVerified({ identityToken: 'token' })
  deletion.close()
  // Vue runs watchers a tick later by default, and changes that cancel each other out within one
  // tick would go unseen. Closing and opening again therefore get a tick each.
  await nextTick()
  useUiStore().showDeleteAccountModal = true
  await nextTick()
  await confirmTwice()
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith('Please verify your identity with Apple first')

  deletion.onAppleVerified({ identityToken: 'token' })
  deletion.ask()
  // The proof is fresh now, so only the missing consent can stop this attempt, and it brings the
  // question up again.
  deletion.hasAgreed.value = false
  await deletion.confirm()
  expect(deletion.isAskingAgreement.value).toBe(true)

  deletion.agree()
  // Proof and consent are both given by now. They belong to user 1, so they must not serve to
  // delete user 2.
  auth.user.id = 2
  await nextTick()
  await deletion.confirm()
  expect(remove).not.toHaveBeenCalled()
})

it('reloads only once the credential has gone', async () => {
  // Resolves with true after 6000 ms of fake time. The timers are faked in beforeEach already, so
  // nothing really waits.
  world.signedOut = new Promise((resolve) => setTimeout(resolve, 6000, true))
  const { reload, confirmTwice } = open({ email: 'a@example.com' })
  // This finishes while the fake clock stands still, so confirm itself doesn't wait for the
  // sign-out; only the reload does.
  await confirmTwice()
  await vi.advanceTimersByTimeAsync(5000)
  expect(reload).not.toHaveBeenCalled()
  // Brings the clock from 5000 to 6000 ms, when the credential is gone and the reload may follow.
  await vi.advanceTimersByTimeAsync(1000)
  expect(reload).toHaveBeenCalledOnce()
})
