/*
 * Runs the sign-in composable without its dialog: a bare app lends it Pinia through
 * `runWithContext`, and an effect scope owns its watchers. Before each test the stores are new,
 * local storage is empty, and validation and the code login are mocks that succeed, while toasts
 * are collected through the account port as `type: message` strings. The tests call the returned
 * functions in the order a user would and then read the refs, the UI store and the toasts.
 */
import { createPinia, disposePinia, type Pinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type App, createApp, effectScope, type EffectScope } from 'vue'
import { WRONG_VERIFY_CODE } from '@shared/service/signIn'
import { accountPort, useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { BusinessError } from '@/core/http'
import { connectPort } from '@/core/port'
import { readWantedPage, wantPage } from '@/core/wantedPage'
import { useSignIn } from './useSignIn'

let app: App
let pinia: Pinia
let scope: EffectScope
const toasts: string[] = []
const validate = vi.fn<() => Promise<void>>()
const loginWithVerifyCode = vi.fn<(...proof: unknown[]) => Promise<unknown>>()

function open() {
  // The scope collects the watchers and the dispose hook, so that `scope.stop()` ends them all
  // after the test.
  const dialog = app.runWithContext(() => scope.run(() => useSignIn(validate)))!
  // The blanks around the address are deliberate, since `signIn` has to trim them.
  Object.assign(dialog.form, { email: ' ada@example.org ', code: '123456' })
  return dialog
}

beforeEach(() => {
  localStorage.clear()
  pinia = createPinia()
  app = createApp({}).use(pinia)
  scope = effectScope()
  toasts.length = 0
  connectPort(accountPort, { toast: (type, { message }) => void toasts.push(`${type}: ${message}`) })
  validate.mockReset().mockResolvedValue()
  loginWithVerifyCode.mockReset().mockResolvedValue({ token: 'token' })
  // Replaces the action on the store itself. This works only after `use(pinia)`, which makes the
  // new Pinia the active one.
  Object.assign(useAuthStore(), { loginWithVerifyCode })
  useUiStore().showLoginModal = true
})
afterEach(() => {
  scope.stop()
  disposePinia(pinia)
})

it('signs nobody in before the terms are accepted, and then only by what was tried last', async () => {
  const dialog = open()
  const google = vi.fn<() => void>()
  await dialog.signIn()
  expect([dialog.isAskingConsent.value, validate.mock.calls.length]).toEqual([true, 0])
  // Takes the place of the `signIn` held two lines above, so `agree` runs `google` alone and no
  // code is sent.
  expect(dialog.passesAgreement(google)).toBe(false)
  dialog.agree()
  await Promise.resolve()
  expect(google).toHaveBeenCalledOnce()
  expect(loginWithVerifyCode).not.toHaveBeenCalled()
  expect([dialog.hasAgreed.value, dialog.passesAgreement(google)]).toEqual([true, true])
})

it('sends the address as it is meant, greets and closes', async () => {
  const dialog = open()
  dialog.hasAgreed.value = true
  await dialog.signIn()
  expect(loginWithVerifyCode).toHaveBeenCalledWith('email', 'ada@example.org', '123456', undefined)
  expect(toasts).toEqual(['success: Login successful'])
  expect(useUiStore().showLoginModal).toBe(false)
})

it('keeps the dialog open after a refusal, in the words of the service where it has any', async () => {
  const dialog = open()
  dialog.hasAgreed.value = true
  const limit = { managementToken: 'held', managementExpiresAt: Date.now() + 1000 }
  // Four answers, used up in this order: one for the field, one toast in the service's words, one
  // general toast, and one with management data that adds no toast.
  loginWithVerifyCode
    .mockRejectedValueOnce(
      new BusinessError('', { businessCode: WRONG_VERIFY_CODE, responseMessage: 'Wrong code' }),
    )
    .mockRejectedValueOnce(new BusinessError('', { businessCode: 4, responseMessage: 'Account frozen' }))
    .mockRejectedValueOnce(new Error('Network Error'))
    .mockRejectedValueOnce(new BusinessError('full', { businessCode: 1010, responseData: limit }))
  await dialog.signIn()
  expect(dialog.refusal.value).toBe('Wrong code')
  await dialog.signIn()
  // The second attempt clears the first refusal, though nobody has touched the form.
  expect(dialog.refusal.value).toBe('')
  for (let attempt = 0; attempt < 2; attempt += 1) await dialog.signIn()
  expect(toasts).toEqual([
    'error: Account frozen',
    'error: Unable to complete this request. Please try again.',
  ])
  expect([useUiStore().showLoginModal, dialog.isSigningIn.value]).toEqual([true, false])

  validate.mockRejectedValueOnce(new Error('invalid_fields'))
  await dialog.signIn()
  // Still the four calls from above: a failed validation ends the attempt before the service is
  // asked.
  expect(loginWithVerifyCode).toHaveBeenCalledTimes(4)
})

it('leads nobody who closes it away from where they sign in later', () => {
  wantPage({ path: '/global/trans-task?id=7', left: null })
  open().requestClose()
  expect([useUiStore().showLoginModal, readWantedPage()]).toEqual([false, null])
})
