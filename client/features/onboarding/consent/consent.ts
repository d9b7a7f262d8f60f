/** What the user has settled before anything of theirs leaves the device. */
import {
  acceptAiDataConsent,
  hasAiDataConsent,
  readLocalText,
  readTabText,
  writeLocalMark,
  writeTabMark,
} from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import { REGION_ANSWERED_KEY } from '@/features/signin'

export { acceptAiDataConsent, hasAiDataConsent }

const settledKey = (): string => `onboarding_upload_consent_${getCurrentRegion()}`

/** Both consent and region, in this tab. */
export const isUploadSettled = (): boolean => readTabText(settledKey()) === '1'
export const markUploadSettled = (): void => void writeTabMark(settledKey(), '1')

export const hasChosenOnboardingRegion = (): boolean =>
  isUploadSettled() || readLocalText(REGION_ANSWERED_KEY) === '1'

/** The sign-in then doesn't ask for the region again. */
export const rememberRegionChoice = (): void => void writeLocalMark(REGION_ANSWERED_KEY, '1')
