/** What the home page shows of the onboarding. This much is in the first script; the flows and dialogs are not. */
import { defineStore } from 'pinia'
import { computed, nextTick, ref, shallowRef, watch } from 'vue'
import { useAuthStore } from '@/core/account'
import type { OnboardingLayout } from '@/core/analytics'
import { setExperimentReplay } from '@/core/flags'
import {
  hasPrivacyConsent,
  isAndroidApp,
  isApp,
  isDesktop,
  isHarnessMode,
  readLocalText,
  removeLocalText,
} from '@/core/platform'
import { useUiStore } from '@/core/ui'
import { useVersionStore } from '@/core/versions'
import { useWindowSize } from '@/kit'
import { hasPendingOnboardingPostLogin, setPostLoginOwner } from '../handoff/pendingKnowledge'
import { ONBOARDING_KEY, trialSessionKey } from '../storageKeys'
import { prefetchFlow } from './flows'
import { onboardingRollout } from './rollout'

const { DESKTOP_DRAFT, MOBILE_DRAFT } = ONBOARDING_KEY
const LOGIN_OVER_FLOW_LAYER = 9400

export const isOnboardingComplete = (): boolean => readLocalText(ONBOARDING_KEY.COMPLETE) === 'true'

/** Android's stores, except Google's, want a consent before any sign-in. */
export const needsPrivacyConsent = (): boolean =>
  isAndroidApp() && useVersionStore().appPlatform !== 'google' && !hasPrivacyConsent()

export const useOnboardingStore = defineStore('onboarding', () => {
  const auth = useAuthStore()
  const ui = useUiStore()
  const { isMobileWidth } = useWindowSize()
  const fittingLayout = (): OnboardingLayout =>
    isApp() || (!isDesktop() && isMobileWidth.value) ? 'mobile' : 'desktop'

  /** The flow that stands in place of the main screen. */
  const shown = ref<OnboardingLayout | null>(null)
  /** It was restarted from the settings. */
  const isReplay = ref(false)
  watch(isReplay, (replays) => setExperimentReplay(replays), { flush: 'sync' })

  function close(): void {
    shown.value = null
    isReplay.value = false
  }

  /**
   * In the drafts others could read what was typed, and with the session what was said in the trial. An import
   * that waits does without them.
   */
  function forgetOwner(): void {
    for (const key of [trialSessionKey(), DESKTOP_DRAFT, MOBILE_DRAFT]) removeLocalText(key)
    // Whoever signs in over an expired session may do so from a flow, which then has their own words.
    if (!auth.ownerKey) close()
  }

  watch(
    () => auth.ownerKey,
    (_, left) => {
      if (left) forgetOwner()
      // The import that waits is theirs from now on, even if it can't be offered yet. A flow that is open sees to its own.
      const { userId } = auth
      if (userId && !shown.value && hasPendingOnboardingPostLogin(userId)) setPostLoginOwner(userId)
    },
    { flush: 'sync' },
  )

  /** The sign-in was opened from here, and has the onboarding's look. */
  const hasLoginLayer = ref(false)
  const isLoginBehindPrivacy = ref(false)
  /** A flow led to this sign-in, so its import follows. */
  const isLoginRequested = ref(false)

  /** For the dialogs after the sign-in, which are fetched at the first such request. */
  const postLoginRequest = shallowRef<{ force: boolean } | null>(null)
  const isPostLoginOpen = ref(false)
  const isSurveyOpen = ref(false)
  const isBusy = computed(() => Boolean(shown.value || postLoginRequest.value) || isPostLoginOpen.value)

  async function openLogin(isRequestedByFlow = false): Promise<void> {
    isLoginRequested.value = isRequestedByFlow
    hasLoginLayer.value = true
    isLoginBehindPrivacy.value = needsPrivacyConsent()
    // The dialog takes its look as it opens.
    await nextTick()
    ui.showLoginModal = !isLoginBehindPrivacy.value
  }

  const layout = fittingLayout()
  const rollout = onboardingRollout({
    eligible: () => !auth.isAuthenticated && !isOnboardingComplete(),
    layout,
    onResolved(show, featureEnabled) {
      if (show) {
        shown.value = layout
        ui.showLoginModal = false
      } else if (featureEnabled && isApp()) void openLogin()
    },
  })

  /** A new user waits for the first page. Whatever can be fetched later leaves the way free for it. */
  const isOpening = ref(false)

  async function open(): Promise<void> {
    isOpening.value = rollout.pending.value
    await rollout.initialize()
    if (shown.value) await prefetchFlow(shown.value)
    isOpening.value = false
  }

  function startPostLogin(force = false): void {
    if (!shown.value) postLoginRequest.value = { force }
  }

  /** Starts the import that waits for this user, or else asks a new account where it heard of us. */
  async function followSignIn(isFromLogin: boolean): Promise<void> {
    const { userId } = auth
    const wasRequested = isLoginRequested.value
    isLoginRequested.value = false
    if (isBusy.value) return
    const imports =
      hasPendingOnboardingPostLogin(userId) && (wasRequested || (await rollout.refreshFeatureStatus()))
    if (auth.userId !== userId || isBusy.value) return
    if (imports) startPostLogin(isFromLogin)
    else isSurveyOpen.value = !isHarnessMode() && auth.user !== null && auth.shouldAskRegistrationSource
  }

  return {
    ...rollout,
    shown,
    isReplay,
    isOpening,
    isBusy,
    hasLoginLayer,
    isLoginBehindPrivacy,
    isLoginRequested,
    postLoginRequest,
    isPostLoginOpen,
    isSurveyOpen,
    loginDialogProps: computed(() => ({
      onboarding: shown.value === 'desktop' || hasLoginLayer.value,
      // That flow asks for the region itself, also in a preview, which doesn't store the answer.
      hasRegion: shown.value === 'desktop',
      zIndex: shown.value === 'desktop' ? LOGIN_OVER_FLOW_LAYER : undefined,
    })),
    open,
    openLogin,
    startPostLogin,
    followSignIn,
    replay(): void {
      ui.showUserProfileModal = ui.showLoginModal = false
      isReplay.value = true
      shown.value = fittingLayout()
    },
    close,
  }
})
