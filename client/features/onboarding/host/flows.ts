/** The script of the two flows. Only somebody who is shown one fetches it. */
import { sleep } from '@shared/util/time'
import type { OnboardingLayout } from '@/core/analytics'
import { withAllTexts } from '@/locales'

export const FLOWS = {
  desktop: () => withAllTexts(() => import('../desktop/DesktopOnboarding.vue')),
  mobile: () => withAllTexts(() => import('../mobile/MobileOnboarding.vue')),
}

/** Beside the view that hosts it, instead of after it. After a failure that view tries again. */
export async function prefetchFlow(layout: OnboardingLayout): Promise<void> {
  await FLOWS[layout]().catch((error: unknown) => console.warn('[Onboarding] The flow did not load:', error))
  // Its first page is built before the caller goes on.
  await sleep(0)
}
