import { computed } from 'vue'
import { useAuthStore } from '@/core/account'
import { recordExperiment } from '@/core/flags'
import { meetingPort } from '@/core/meeting'
import { readLocalText, writeLocalMark } from '@/core/platform'
import { useUiStore } from '@/core/ui'
import { automaticReview, hasReviewTarget, phoneReview, requestedReview } from './reviewTargets'

const LAST_RATE_TIME = 'last_rate_time'
const FIRST_OPEN_TIME = 'first_open_time'
const COOLDOWN_MS = 30 * 24 * 60 * 60 * 1000

let isPrompting = false

const readTime = (key: string): number => Number(readLocalText(key) || 0)
const writeNow = (key: string): void => void writeLocalMark(key, String(Date.now()))

/** A stored time that is no number holds nothing back. */
const isCoolingDown = (): boolean => Date.now() - readTime(LAST_RATE_TIME) < COOLDOWN_MS

/** True once the store was asked; whether it shows its prompt, it doesn't tell. */
async function prompt(tag: string): Promise<boolean> {
  const review = automaticReview()
  if (isPrompting || !review) return false
  isPrompting = true
  try {
    await review()
    writeNow(LAST_RATE_TIME)
    console.info(`${tag} A review was requested; the next one waits 30 days`)
    return true
  } catch (error) {
    console.warn(`${tag} The review could not be requested:`, error)
    return false
  } finally {
    isPrompting = false
  }
}

/** Whoever asks to rate may do so at any time. */
async function requestRating(): Promise<void> {
  recordExperiment('review_clicked')
  const review = requestedReview()
  if (!review) return console.warn('[AppRating] This shell offers no way to a review')
  try {
    await review()
    writeNow(LAST_RATE_TIME)
  } catch (error) {
    console.warn('[AppRating] The review could not be opened:', error)
  }
}

/** Asks for a rating in the store that the client came from. None of its calls rejects. */
export function useAppRating() {
  const auth = useAuthStore()
  const ui = useUiStore()

  function isScreenBlocked(): boolean {
    const hasDialog = ui.showAppUpdateModal || ui.showAppUpdateDesktopModal || ui.showBootPrivacyModal
    const isBlocked = hasDialog || meetingPort.isInMeeting()
    if (isBlocked) console.info('[AppRating] Skipped: a dialog or a meeting has the screen')
    return isBlocked
  }

  /** The first opening on a device is only noted. */
  function checkAppOpenRatingConditions(): boolean {
    if (!auth.isAuthenticated) return false
    if (readTime(FIRST_OPEN_TIME) !== 0) return !isCoolingDown()
    writeNow(FIRST_OPEN_TIME)
    return false
  }

  async function showRatingOnAppOpen(): Promise<void> {
    if (!isScreenBlocked() && checkAppOpenRatingConditions()) await prompt('[AppRating]')
  }

  async function requestOnboardingReview(): Promise<boolean> {
    if (!phoneReview() || document.visibilityState !== 'visible') return false
    return !isScreenBlocked() && !isCoolingDown() && prompt('[Onboarding]')
  }

  return {
    isSupportedAppRatingPlatform: computed(hasReviewTarget),
    requestRating,
    checkAppOpenRatingConditions,
    showRatingOnAppOpen,
    requestOnboardingReview,
  }
}
