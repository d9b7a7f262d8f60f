import { loadAppRating } from '@/features/settings'

/** Asks the phone's store for a review, once in a flow, as the user leaves its last page. */
export function useOnboardingCompletionReview(flow: { isComplete: () => boolean; isPreview: () => boolean }) {
  let hasAsked = false

  async function requestCompletionReview(): Promise<void> {
    if (hasAsked || flow.isPreview() || !flow.isComplete()) return
    hasAsked = true
    await loadAppRating()
      .then((rating) => rating.requestOnboardingReview())
      .catch((error: unknown) => console.warn('[Onboarding] No review was asked for:', error))
  }

  return { requestCompletionReview }
}
