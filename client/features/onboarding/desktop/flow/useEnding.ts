/** The ways out of the flow: signing in, going on without an account, closing a replay. */
import { onScopeDispose, reactive, ref, watch } from 'vue'
import { answerOr } from '@shared/util/time'
import { createOnboardingLightMessage, useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { t } from '@/locales'
import { ensureOnboardingUploadConsent, isConsentCancelled } from '../../consent/uploadGate'
import {
  type OnboardingEntry,
  queueOnboardingPostLogin,
  savePendingOnboardingKnowledge,
} from '../../handoff/pendingKnowledge'
import type { OnboardingKnowledge } from '../../knowledge/keywords'
import { isTrialError } from '../../service/errors'
import { LEAVE_WITHIN_MS } from '../../trial/types'

export interface EndingOptions {
  isPreview: boolean
  knowledge: () => OnboardingKnowledge
  finishTrial: () => Promise<void>
  complete: (startPostLogin?: boolean) => void
}

/** A preview walks through the dialogs that follow the flow, and saves nothing. */
export type PreviewDialog = 'region' | 'import' | 'survey'

async function passUploadGate(beforeSwitch: () => void): Promise<boolean> {
  try {
    await ensureOnboardingUploadConsent(true, beforeSwitch)
    return true
  } catch (error) {
    if (!isConsentCancelled(error) && !isTrialError(error, 'trial_region_changed')) {
      createOnboardingLightMessage(true).error(t('onboarding.complete.regionSwitchFailed'))
    }
    return false
  }
}

export function useEnding({ isPreview, knowledge, finishTrial, complete }: EndingOptions) {
  const auth = useAuthStore()
  const ui = useUiStore()
  const signingIn = ref(false)
  const finishing = ref(false)
  const previewDialog = ref<PreviewDialog | null>(null)
  let isSignInPending = false
  let entry: OnboardingEntry = 'new-account'
  let isGone = false

  /** By the credential: a profile that couldn't be loaded is no reason to sign in again. */
  const userId = (): string | null => auth.userId
  const closeTrial = (): Promise<void> =>
    finishTrial().catch((error) => console.warn('[DesktopOnboarding] The trial was not closed:', error))

  /** Whether the flow is still there when the work is done. */
  async function outlasts(work: Promise<void>): Promise<boolean> {
    finishing.value = true
    await work
    finishing.value = false
    return !isGone
  }
  const leaveTrial = (): Promise<boolean> => outlasts(answerOr(LEAVE_WITHIN_MS, closeTrial(), undefined))

  async function completeSignIn(): Promise<void> {
    isSignInPending = false
    ui.showLoginModal = false
    if (isPreview) return void (previewDialog.value = 'import')
    const owner = userId()
    // First of all: closing the trial takes long on a dead service, and a reload meanwhile must cost nothing.
    savePendingOnboardingKnowledge(knowledge(), entry, owner)
    // The import claims the trial's session, which must be closed by then.
    if ((await outlasts(closeTrial())) && userId() === owner) complete(true)
  }

  async function signIn(hasAccount = false): Promise<void> {
    if (signingIn.value || finishing.value) return
    entry = hasAccount ? 'signed-in' : 'new-account'
    signingIn.value = true
    const mayGoOn =
      isPreview || (await passUploadGate(() => savePendingOnboardingKnowledge(knowledge(), entry)))
    signingIn.value = false
    if (!mayGoOn || isGone) return
    if (userId()) return completeSignIn()
    isSignInPending = true
    ui.showLoginModal = true
  }

  async function finishWithoutSignIn(): Promise<void> {
    if (finishing.value) return
    const before = userId()
    if (!(await leaveTrial()) || (before && userId() !== before)) return
    if (!isPreview) queueOnboardingPostLogin(knowledge(), userId() ? 'signed-in' : 'new-account', userId())
    complete()
  }

  async function close(): Promise<void> {
    if (!finishing.value && (await leaveTrial())) complete()
  }

  watch(userId, (id) => {
    if (previewDialog.value === 'survey') previewDialog.value = null
    if (id && isSignInPending) void completeSignIn()
  })
  onScopeDispose(() => {
    isGone = true
    if (isSignInPending) ui.showLoginModal = false
  })

  return reactive({ signingIn, finishing, previewDialog, signIn, finishWithoutSignIn, close })
}

export type Ending = ReturnType<typeof useEnding>
