/*
 * Holds the state of the dialog that deletes the signed-in account and carries the deletion out.
 * Control goes from ask, by way of agree while consent is missing, to confirm, which collects the
 * proof, calls the auth store and leaves the reload to finish. Whether the dialog is open is kept
 * in the ui store, so opening it fills in the form and closing it withdraws consent, whoever
 * changes the flag.
 */
import { computed, reactive, ref, watch } from 'vue'
import { WRONG_VERIFY_CODE } from '@shared/service/signIn'
import { sleep, withinTime } from '@shared/util/time'
import { toast } from '@/kit/toast'
import { useAuthStore, whenSignedOut } from '@/core/account'
import { forgetDrafts } from '@/core/drafts'
import { describeFailure, failureText } from '@/core/http'
import { isAndroidApp } from '@/core/platform'
import { getCurrentRegion, getWebAppOrigin } from '@/core/region'
import { useUiStore } from '@/core/ui'
import { accountRecordings } from '@/features/records'
import type { VerifyCodeRecord } from '@/features/signin'
import { t } from '@/locales'
import { openOutside } from '../openOutside'

/** Time to read that the account is gone. */
const RELOAD_DELAY_MS = 1500
/** The shell goes on deleting after the reload. */
const RECORDINGS_LIMIT_MS = 15_000

interface DeletionOptions {
  /** Lets the code form say what is missing. */
  isFormValid(): Promise<boolean>
  reload(): void
}

/** Proof of identity, consent and two confirmations, then the account is gone for good. */
export function useAccountDeletion({ isFormValid, reload }: DeletionOptions) {
  const auth = useAuthStore()
  const ui = useUiStore()
  const isDeleting = ref(false)
  const hasAgreed = ref(false)
  const isAskingAgreement = ref(false)
  const isAskingFinally = ref(false)
  const appleToken = ref('')
  const type = ref<'phone' | 'email'>('phone')
  const form = reactive<VerifyCodeRecord>({ phone: '', email: '', code: '' })
  /** Why the service did not take the code. */
  const refusal = ref('')

  // A phone number, or a sign-in other than Apple's, means proof by code. An Apple account without
  // a phone uses Apple's check, except in the Android app: there the value is 'browser', which
  // hasProof turns down with a hint.
  const proof = computed(() => {
    if (auth.user?.phone || auth.getLoginTypeFromToken() !== 'apple') return 'code'
    return isAndroidApp() ? 'browser' : 'apple'
  })

  function prepare(): void {
    appleToken.value = refusal.value = ''
    Object.assign(form, { phone: auth.user?.phone ?? '', email: auth.user?.email ?? '' })
    // An account with an email and no phone starts on 'email'; with both or neither it starts on
    // 'phone'.
    type.value = form.phone || !form.email ? 'phone' : 'email'
  }

  const close = (): void => void (ui.showDeleteAccountModal = false)

  // Immediate, because the flag may already be up when the dialog's code is set up, and the form
  // must be filled then too.
  watch(
    () => ui.showDeleteAccountModal,
    (isOpen) => {
      if (isOpen) prepare()
      else hasAgreed.value = isAskingAgreement.value = isAskingFinally.value = false
    },
    { immediate: true },
  )
  // The refusal speaks of the former input, so a change to any field takes it away.
  watch(form, () => (refusal.value = ''))
  // What was confirmed for one account must not delete the next.
  watch(
    () => auth.user?.id,
    () => {
      form.code = ''
      close()
    },
  )

  function onAppleVerified({ identityToken }: { identityToken?: string | null }): void {
    if (!identityToken) return void toast.error(t('auth.appleVerifyFailed'))
    appleToken.value = identityToken
    toast.success(t('auth.appleVerifySuccess'))
  }

  function onAppleFailed(text: string): void {
    appleToken.value = ''
    toast.error(text || t('auth.appleVerifyFailed'))
  }

  function continueInBrowser(): void {
    close()
    openOutside(`${getWebAppOrigin()}/${getCurrentRegion()}`)
    toast.info(t('auth.openBrowserHint'))
  }

  function ask(): void {
    if (hasAgreed.value) isAskingFinally.value = true
    else isAskingAgreement.value = true
  }

  function agree(): void {
    // A late call must not give consent after closing has withdrawn it.
    if (!isAskingAgreement.value || !ui.showDeleteAccountModal) return
    hasAgreed.value = true
    isAskingAgreement.value = false
    // Consent is set by now, so this call opens the final question instead of the agreement.
    ask()
  }

  async function hasProof(): Promise<boolean> {
    if (proof.value === 'code') return isFormValid()
    if (proof.value === 'apple' && appleToken.value) return true
    toast.warning(t(proof.value === 'apple' ? 'auth.pleaseVerifyWithApple' : 'auth.androidAppleDeleteHint'))
    return false
  }

  /** A reload before the sign-out would start the client with the deleted account's token. */
  async function finish(recordings: ReturnType<typeof accountRecordings>): Promise<void> {
    close()
    toast.success(t('auth.deleteAccountSuccess'))
    // Without recordings to remove this is falsy and Promise.all passes it at once. A failure is
    // only logged, so that it can't hold back the reload.
    const removal =
      recordings &&
      withinTime(RECORDINGS_LIMIT_MS, recordings.remove()).catch((error: unknown) =>
        console.warn('[UserSettings] recordings of a deleted account may be left:', error),
      )
    // The three waits run side by side and the slowest decides: a removal of 4 seconds delays the
    // reload to 4 seconds, a quick one still leaves the 1.5 seconds for reading.
    await Promise.all([sleep(RELOAD_DELAY_MS), whenSignedOut(), removal])
    reload()
  }

  async function confirm(): Promise<void> {
    // The isDeleting check stops a second confirmation while the first request is still under way.
    if (!ui.showDeleteAccountModal || !isAskingFinally.value || isDeleting.value) return
    isAskingFinally.value = false
    if (!hasAgreed.value) return ask()
    isDeleting.value = true
    // Read before the first wait, since the sign-out that follows the deletion may change the key
    // by which the drafts are found.
    const account = auth.identityKey
    try {
      if (!(await hasProof())) return
      // Before the deletion, which the sign-out follows at once.
      const recordings = accountRecordings()
      if (proof.value === 'code') await auth.deleteAccountWithVerifyCode(type.value, form.code)
      else await auth.deleteAccountWithVerifyCode('apple', undefined, appleToken.value)
      if (account) forgetDrafts(account)
      // Not awaited: the deletion is done, so isDeleting drops without waiting for the reload. A
      // failure in finish does not reach the catch below either, which would report the account as
      // not deleted.
      void finish(recordings)
    } catch (error) {
      console.warn('[UserSettings] the account was not deleted:', error)
      if (describeFailure(error).businessCode === WRONG_VERIFY_CODE) refusal.value = failureText(error)
      else toast.error(failureText(error))
    } finally {
      isDeleting.value = false
    }
  }

  return {
    proof,
    type,
    form,
    refusal,
    hasAgreed,
    isAskingAgreement,
    isAskingFinally,
    isDeleting,
    isAppleVerified: computed(() => appleToken.value !== ''),
    onAppleVerified,
    onAppleFailed,
    continueInBrowser,
    ask,
    agree,
    confirm,
    close,
  }
}
