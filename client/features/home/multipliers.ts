/** How much faster than its own duration a presentation uses up the presenter's time. */

const FREE_PEAK = 3
const FIRST_TIER_PEAK = 50
const TIER_STEP = 50
const SCALE_SEGMENTS = 5

/** What the service says of a share; it knows the real figures as soon as the share runs. */
export interface ShareBilling {
  viewerPeak?: number | null
  viewerCount?: number | null
  participantMultiplier?: number | null
  languageMultiplier?: number | null
  billingMultiplier?: number | null
}

const isAboveZero = (value: number | null | undefined): value is number =>
  typeof value === 'number' && value > 0

export const getViewerPeak = (share: ShareBilling | null | undefined): number =>
  Math.max(0, share?.viewerPeak ?? share?.viewerCount ?? 0)

export function getParticipantMultiplier(viewerPeak: number): number {
  const peak = Number.isFinite(viewerPeak) ? Math.max(0, Math.floor(viewerPeak)) : 0
  if (peak <= FREE_PEAK) return 0
  if (peak <= FIRST_TIER_PEAK) return 1
  return 1 + Math.ceil((peak - FIRST_TIER_PEAK) / TIER_STEP)
}

/** Zero counts here: the first viewers are free. */
export const resolveParticipantMultiplier = (
  share: ShareBilling | null | undefined,
  viewerPeak: number,
): number => share?.participantMultiplier ?? getParticipantMultiplier(viewerPeak)

export function resolveLanguageMultiplier(
  share: ShareBilling | null | undefined,
  languageCount: number,
): number {
  if (isAboveZero(share?.languageMultiplier)) return share.languageMultiplier
  return Number.isFinite(languageCount) ? Math.max(1, Math.floor(languageCount)) : 1
}

export function resolveBillingMultiplier(
  share: ShareBilling | null | undefined,
  viewerPeak: number,
  languageMultiplier: number,
): number {
  if (isAboveZero(share?.billingMultiplier)) return share.billingMultiplier
  return getParticipantMultiplier(viewerPeak) + Math.max(1, languageMultiplier)
}

/** Filled segments of the drawn scale, 1 to 5. */
export function getScaleFill(participantMultiplier: number): number {
  const tier = Number.isFinite(participantMultiplier) ? Math.floor(participantMultiplier) : 0
  return Math.min(SCALE_SEGMENTS, Math.max(1, tier + 1))
}
