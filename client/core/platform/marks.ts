/** Small marks that outlive a page: the privacy consent, the last build seen, updates already offered. */
import { readLocalText, readTabText, writeLocalMark, writeTabMark } from './localText'

const PRIVACY_KEY = 'privacy_agreed'
const LAST_SEEN_KEY = 'rovuze_last_seen_version'
const UPDATE_DIALOG_PREFIX = 'rovuze_update_dialog_session:'

export const PRIVACY_CONSENT_EVENT = 'rovuze:privacy-consent-accepted'

export const hasPrivacyConsent = (): boolean => readLocalText(PRIVACY_KEY) === 'true'

const AI_CONSENT_KEY = 'iosAiDataSharingConsentAccepted'

/** The user has agreed that speech and texts go to the service and its providers. */
export const hasAiDataConsent = (): boolean => readLocalText(AI_CONSENT_KEY) === 'true'
export const acceptAiDataConsent = (): void => void writeLocalMark(AI_CONSENT_KEY, 'true')

export function notifyPrivacyConsent(): void {
  window.dispatchEvent(new Event(PRIVACY_CONSENT_EVENT))
}

export function acceptPrivacyConsent(): void {
  // Written before the event, so a listener that asks `hasPrivacyConsent` finds the stored answer.
  // The event goes out even when the storage refuses the mark.
  writeLocalMark(PRIVACY_KEY, 'true')
  notifyPrivacyConsent()
}

export function getLastSeenWebVersion(): number | null {
  const stored = readLocalText(LAST_SEEN_KEY)?.trim() ?? ''
  // The whole text must be a number, because `parseInt` alone would read 12 from `12.5`.
  return /^[+-]?\d+$/.test(stored) ? Number.parseInt(stored, 10) : null
}

export function setLastSeenWebVersion(version: string): void {
  // An empty version keeps the build noted before.
  if (version) writeLocalMark(LAST_SEEN_KEY, version)
}

const UPDATE_PLATFORMS = ['ios', 'android', 'windows', 'mac', 'mobile'] as const
export type UpdatePlatform = (typeof UPDATE_PLATFORMS)[number]

export const isUpdatePlatform = (platform: string): platform is UpdatePlatform =>
  UPDATE_PLATFORMS.some((known) => known === platform)

/**
 * Gives for example `mac:300100:17`. Publishing the same version again at another time makes a new
 * key, so that update can be offered again.
 */
export const buildUpdateDialogKey = (
  platform: string,
  update: { versionCode: number | string; publishTime: number | string },
): string => `${platform}:${update.versionCode}:${update.publishTime}`

/**
 * Kept per tab, so a new tab session may show the same update once more.
 */
export const wasUpdateDialogShown = (key: string): boolean => readTabText(UPDATE_DIALOG_PREFIX + key) === '1'

export function markUpdateDialogShown(key: string): void {
  writeTabMark(UPDATE_DIALOG_PREFIX + key, '1')
}
