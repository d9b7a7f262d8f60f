/** How the list of devices to sign out describes one. */
import type { DeviceSession } from '@/core/account'
import { getCurrentLocale, t } from '@/locales'

const ACTIVE_SECONDS = 300
/**
 * Stands in rising order, since find takes the first row whose limit lies above the age; Infinity
 * makes sure that one matches.
 */
const UNITS: readonly [below: number, divisor: number, unit: Intl.RelativeTimeFormatUnit][] = [
  [3600, 60, 'minute'],
  [86_400, 3600, 'hour'],
  [Infinity, 86_400, 'day'],
]

export const softwareOf = ({ osName, clientName }: DeviceSession): string =>
  [osName, clientName].filter(Boolean).join(' · ') || t('settingsSecurity.unknown')

export function describeActivity(lastActiveAt: number | null, now = Date.now()): string {
  if (typeof lastActiveAt !== 'number' || !Number.isFinite(lastActiveAt)) {
    return t('settingsSecurity.unknownActivity')
  }
  // A time ahead of this clock counts as age 0, so it reads as active now.
  const age = Math.max(0, (now - lastActiveAt) / 1000)
  if (age < ACTIVE_SECONDS) return t('deviceLimit.activeNow')
  const [, divisor, unit] = UNITS.find(([below]) => age < below)!
  const words = new Intl.RelativeTimeFormat(getCurrentLocale(), { numeric: 'auto' })
  // Negative means past: an age of 7199 seconds gives floor(1.99), so one hour ago.
  return words.format(-Math.floor(age / divisor), unit)
}
