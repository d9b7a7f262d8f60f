/*
 * Holds the state and the steps of signing in: the form, consent to the terms, the code login,
 * what follows a social login, retries and closing. `signIn` passes the agreement first, then
 * validates, asks the auth store and ends in `enter`, which closes the dialog; without consent it
 * is held, and `agree` starts it again. A failure is told either at the field through `refusal` or
 * in a toast. The open flag and the consent live in the UI store, so a change made here is seen
 * outside this scope, and the other way round.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef, toRef, watch } from 'vue'
import { WRONG_VERIFY_CODE } from '@shared/service/signIn'
import {
  isLoginManagementRequired,
  type KolInviteValidation,
  type LoginAnswer,
  type LoginResult,
  useAuthStore,
  useOnboardingLightMessage,
  type VerifyCodeType,
} from '@/core/account'
import { useUiStore } from '@/core/ui'
import { requestIosTrackingAuthorization } from '@/core/analytics'
import { describeFailure } from '@/core/http'
import { acceptPrivacyConsent, isAndroidApp } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import { takeWantedPage } from '@/core/wantedPage'
import { type MessageKey, t } from '@/locales'
import { resolveUserErrorMessage } from '@/core/errors'
import type { VerifyCodeRecord } from '../code/verifyCode'
import { describeInviteGift, appendGrantedGiftText } from '../gifts'
import type { SocialProvider } from '../social/availability'

/**
 * The `Record` type makes a provider without a greeting a type error.
 */
const SOCIAL_GREETING: Record<SocialProvider, MessageKey> = {
  google: 'auth.googleLoginSuccess',
  apple: 'auth.appleLoginSuccess',
}

/**
 * A bare token becomes a result without gifts, so both gift texts are left out later.
 */
const toResult = (answer: LoginAnswer): LoginResult =>
  typeof answer === 'string' ? { token: answer } : answer

/** The service's own words, else those of an error that it has coded, else a general sentence. */
function explain(error: unknown): string {
  const { businessCode, responseMessage } = describeFailure(error)
  // An error without a business code, such as `new Error('Network Error')`, doesn't lend its
  // message; the general sentence is shown instead.
  const own = businessCode !== undefined && error instanceof Error ? error.message : ''
  const general = t('settingsSecurity.requestFailed')
  return responseMessage || own || resolveUserErrorMessage(error, general, { useRawMessage: false })
}

/** The steps behind the sign-in dialog. Whoever signs in, the terms come first. */
export function useSignIn(validate: () => Promise<void>) {
  const auth = useAuthStore()
  const ui = useUiStore()
  const message = useOnboardingLightMessage()

  const tab = ref<VerifyCodeType>(getCurrentRegion() === 'cn' ? 'phone' : 'email')
  const form = reactive<VerifyCodeRecord>({ phone: '', email: '', code: '' })
  // A two-way link, so writing it changes the store itself.
  const hasAgreed = toRef(ui, 'hasAcceptedTerms')
  const isSigningIn = ref(false)
  // Shallow, so a change inside the object goes unnoticed; replace the whole value.
  const referral = shallowRef<{ code: string; validation: KolInviteValidation } | null>(null)
  const isLocked = computed(() => auth.finalLoginBusy || auth.appleExchangePending !== null)

  /** Why the service did not take the code. It stands at the field until something is changed. */
  const refusal = ref('')
  // Watching the reactive form itself covers all its fields, so typing and changing the tab both
  // clear the refusal.
  watch([form, tab], () => (refusal.value = ''))

  // Consent

  const isAskingConsent = ref(false)
  let heldStep: (() => void) | null = null
  // Closing the question without agreeing drops the step, so a later consent can't set it off.
  watch(isAskingConsent, (isAsking) => {
    if (!isAsking) heldStep = null
  })

  /** Lets a step go on, or holds it until the terms are accepted. Only the last one is held. */
  function passesAgreement(step: () => void): boolean {
    if (hasAgreed.value) {
      if (isAndroidApp()) acceptPrivacyConsent()
      return true
    }
    heldStep = step
    isAskingConsent.value = true
    return false
  }

  function agree(): void {
    // A second click finds the question closed already and does nothing.
    if (!isAskingConsent.value || !ui.showLoginModal) return
    const step = heldStep
    // Consent has to be set before the step runs: a held `signIn` asks `passesAgreement` again and
    // would be held once more.
    hasAgreed.value = true
    isAskingConsent.value = false
    step?.()
  }

  // Outcomes

  function enter(): void {
    acceptPrivacyConsent()
    void requestIosTrackingAuthorization()
    // Once this is false, the dispose hook below no longer cancels the login that has just
    // succeeded.
    ui.showLoginModal = false
    // The next person at this computer agrees for themselves.
    hasAgreed.value = false
  }

  function announceInvite({ inviteGift }: LoginResult): void {
    const notice = describeInviteGift(inviteGift)
    if (notice) message[notice.type](notice.text)
  }

  async function signIn(): Promise<void> {
    // What is held is a whole new call, so the busy and lock checks are made again after the
    // consent.
    if (!passesAgreement(() => void signIn()) || isSigningIn.value || isLocked.value) return
    try {
      await validate()
    } catch {
      // The fields say what they miss.
      return
    }
    isSigningIn.value = true
    refusal.value = ''
    try {
      const { code } = form
      // The tab's name is also the key of its field: on 'email' it sends 'email' and the trimmed
      // `form.email`.
      const answer = await auth.loginWithVerifyCode(
        tab.value,
        form[tab.value].trim(),
        code,
        referral.value?.code,
      )
      const result = toResult(answer)
      announceInvite(result)
      enter()
      message.success(appendGrantedGiftText(t('auth.loginSuccess'), result.firstLoginGift))
    } catch (error) {
      // Says nothing and leaves the dialog open; `finally` still ends the busy state.
      if (isLoginManagementRequired(error)) return
      if (describeFailure(error).businessCode === WRONG_VERIFY_CODE) refusal.value = explain(error)
      else message.error(explain(error))
    } finally {
      isSigningIn.value = false
    }
  }

  function onSocialSuccess(provider: SocialProvider, result: LoginResult): void {
    // Without a token, or with a phone still to be bound, nobody is signed in yet, so the dialog
    // stays and no greeting is shown.
    if (result.needBindPhone || !result.token) return
    enter()
    message.success(appendGrantedGiftText(t(SOCIAL_GREETING[provider]), result.firstLoginGift))
    announceInvite(result)
  }

  const isRetrying = ref(false)
  async function retryServerLogout(): Promise<void> {
    isRetrying.value = true
    try {
      await auth.retryServerLogout()
    } catch (error) {
      console.warn('[SignIn] the previous sign-out is still open:', error)
      message.error(t('settingsSecurity.logoutUnconfirmed'))
    } finally {
      isRetrying.value = false
    }
  }

  async function retryAppleExchange(): Promise<void> {
    try {
      await auth.retryAppleExchange()
      enter()
      message.success(t('auth.loginSuccess'))
    } catch (error) {
      if (!isLoginManagementRequired(error)) message.error(t('settingsSecurity.requestFailed'))
    }
  }

  // Opening and closing

  function reset(): void {
    // Fills the same reactive object, because a new one would cut off the inputs and the watcher
    // above. Tab and consent stay as they are.
    Object.assign(form, { phone: '', email: '', code: '' })
    referral.value = null
  }
  function requestClose(): void {
    // A login that can't be cancelled keeps the dialog open and the wanted page remembered.
    if (!auth.cancelLogin()) return
    ui.showLoginModal = false
    takeWantedPage()
  }
  // Unlike `requestClose`, it goes on whatever `cancelLogin` answers, and leaves the open flag and
  // the wanted page alone.
  function leave(): void {
    auth.cancelLogin()
    isAskingConsent.value = false
  }
  // Acts only if the scope ends with the dialog still marked open; `enter` and `requestClose` have
  // cleared the flag by then.
  onScopeDispose(() => ui.showLoginModal && leave())
  // Somebody who has signed in in another window is not asked any more in this one.
  watch(
    () => auth.isAuthenticated,
    (isSignedIn) => {
      // During a login of this window `enter` does the closing, as it also resets the consent. The
      // `sync` flush reads `finalLoginBusy` at the very moment the sign-in is noted; a later run
      // could find it cleared already.
      if (isSignedIn && !auth.finalLoginBusy) ui.showLoginModal = false
    },
    { flush: 'sync' },
  )

  return {
    tab,
    form,
    refusal,
    hasAgreed,
    isSigningIn,
    isLocked,
    referral,
    isAskingConsent,
    passesAgreement,
    agree,
    signIn,
    enter,
    onSocialSuccess,
    onSocialError: (text: string): void => message.error(`${t('auth.loginFailed')}${text}`),
    isRetrying,
    retryServerLogout,
    retryAppleExchange,
    reset,
    requestClose,
    leave,
  }
}
