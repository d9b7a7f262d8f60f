/*
 * Settles what opens by itself on the home page. Two checks start together: one waits for the
 * rollout and may open the sign-in, the other waits for the version info and notes a missing
 * consent. Since either may end first, a watcher holds back a sign-in that opens before the
 * consent, and the agreement brings it back. The guide hangs on a timer that runs only while the
 * screen is free.
 */
import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import { useAuthStore } from '@/core/account'
import { meetingPort } from '@/core/meeting'
import { isApp, readLocalText } from '@/core/platform'
import { useUiStore } from '@/core/ui'
import { useVersionStore } from '@/core/versions'
import { hasOpenOverlay } from '@/kit'
import { consumePendingLoginRegion } from '../consent/regionSwitch'
import { useWelcomeGuide } from '../guides/welcomeGuide'
import { ONBOARDING_KEY } from '../storageKeys'
import { isOnboardingComplete, needsPrivacyConsent, useOnboardingStore } from './store'

const GUIDE_AFTER_MS = 1000

/** Which dialog a start opens by itself, and in which order: privacy consent, sign-in, welcome guide. */
export function useFirstDialogs() {
  const auth = useAuthStore()
  const onboarding = useOnboardingStore()
  const ui = useUiStore()
  const lacksPrivacyConsent = ref(false)

  async function openPendingLogin(): Promise<void> {
    if (!(await onboarding.initialize())) return
    // Called before the check of the sign-in, so it also runs for a user who is already signed in.
    const hasSwitchedRegion = consumePendingLoginRegion()
    if (auth.isAuthenticated) return
    if (hasSwitchedRegion) return onboarding.openLogin(true)
    const isDue = isApp() && !onboarding.shown && isOnboardingComplete()
    // A missing destination counts like 'login': only a stored 'product' keeps the sign-in closed.
    if (isDue && readLocalText(ONBOARDING_KEY.DESTINATION) !== 'product') ui.showLoginModal = true
  }

  async function checkPrivacy(): Promise<void> {
    await useVersionStore().initVersionInfo()
    lacksPrivacyConsent.value = needsPrivacyConsent()
  }

  function onPrivacyAgreed(): void {
    if (onboarding.isLoginBehindPrivacy) ui.showLoginModal = true
    onboarding.isLoginBehindPrivacy = false
  }

  watch([() => ui.showLoginModal, lacksPrivacyConsent], ([isOpen], [wasOpen]) => {
    // The ref is set once at the start, so the consent is asked for afresh. Otherwise a sign-in
    // after the agreement would be sent back again. Closing the modal here runs this watcher once
    // more, and the flag set beforehand keeps that run from clearing the layer and the request.
    if (isOpen && lacksPrivacyConsent.value && needsPrivacyConsent()) {
      onboarding.isLoginBehindPrivacy = true
      ui.showLoginModal = false
    } else if (wasOpen && !isOpen && !onboarding.isLoginBehindPrivacy) {
      onboarding.hasLoginLayer = false
      // After a successful sign-in the request stays, because followSignIn still reads it and then
      // resets it.
      if (!auth.isAuthenticated) onboarding.isLoginRequested = false
    }
  })
  watch(
    () => auth.userId,
    () => (onboarding.isSurveyOpen = false),
  )

  // The guide is about the main screen, so it waits until that has stood free for a moment.
  const { initWelcomeGuide, showWelcomeGuide } = useWelcomeGuide()
  const guide = useTimeoutFn(initWelcomeGuide, GUIDE_AFTER_MS, { immediate: false })
  const hasOwnIntroduction = (): boolean => isApp() && onboarding.featureEnabled === true
  const isScreenFree = (): boolean =>
    onboarding.initialized && !onboarding.isBusy && !hasOpenOverlay.value && !meetingPort.isInMeeting()
  // Immediate, as the screen may be free already at setup. Each interruption stops the timer, and
  // the next free moment starts it from zero.
  watch(
    () => isScreenFree() && !hasOwnIntroduction(),
    (isFree) => (isFree ? guide.start() : guide.stop()),
    { immediate: true },
  )
  // It may have come just after the press on Start, and comes again later.
  watch(
    () => meetingPort.isInMeeting(),
    (isInMeeting) => isInMeeting && (showWelcomeGuide.value = false),
  )

  Promise.all([openPendingLogin(), checkPrivacy()]).catch((error: unknown) =>
    console.warn('[HomePage] The first dialog was not decided:', error),
  )

  return {
    asksPrivacy: computed(() => lacksPrivacyConsent.value || onboarding.isLoginBehindPrivacy),
    onPrivacyAgreed,
  }
}
