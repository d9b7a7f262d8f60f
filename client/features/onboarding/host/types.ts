import type { Region } from '@/core/region'
import type { OnboardingEntry } from '../handoff/pendingKnowledge'
import type { OnboardingKnowledge } from '../knowledge/keywords'

/** How the phone's onboarding ended. */
export interface MobileOnboardingResult {
  action: 'login' | 'product'
  knowledge: OnboardingKnowledge | null
  serverRegion?: Region
  entry: OnboardingEntry
  /** The import waits for the next sign-in. */
  deferImport?: boolean
}
