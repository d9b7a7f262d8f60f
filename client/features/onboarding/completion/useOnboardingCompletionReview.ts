import { useAppRating } from '@/kit/rating'

/** Asks the phone's store for a review, once in a flow, as the user leaves its last page. */
export function useOnboardingCompletionReview(flow: { isComplete: () => boolean; isPreview: () => boolean }) {
  let hasAsked = false

  async function requestCompletionReview(): Promise<void> {
    if (hasAsked || flow.isPreview() || !flow.isComplete()) return
    hasAsked = true
    await useAppRating().requestOnboardingReview()
  }

  return { requestCompletionReview }
}
