/** How a signed-in device is named and described. */
import type { DeviceSession } from '@/core/account'
import { formatDate, t } from '@/locales'

export type DeviceKind = 'phone' | 'laptop' | 'computer'

/**
 * Null, undefined and empty parts drop out together with their separator.
 */
const join = (parts: (string | null | undefined)[], by: string): string => parts.filter(Boolean).join(by)

export const nameOf = ({ deviceName }: DeviceSession): string =>
  deviceName || t('settingsSecurity.unknownDevice')

/**
 * Phones are tested first, so a text that matches both patterns counts as a phone. Windows with
 * the name Work Laptop gives laptop, and a text that matches neither gives computer.
 */
export function kindOf({ osName, deviceName }: DeviceSession): DeviceKind {
  const text = `${osName ?? ''} ${deviceName ?? ''}`.toLowerCase()
  if (/ios|android|iphone|ipad/.test(text)) return 'phone'
  return /mac|laptop|book/.test(text) ? 'laptop' : 'computer'
}

/**
 * Android and 14 without a client give Android 14, with no dot behind it. The fallback appears
 * only when all four parts are missing.
 */
export const summaryOf = ({ osName, osVersion, clientName, clientVersion }: DeviceSession): string =>
  join([join([osName, osVersion], ' '), join([clientName, clientVersion], ' ')], ' · ') ||
  t('settingsSecurity.unknown')

export const locationOf = ({ location }: DeviceSession): string =>
  join([location?.region, location?.country], ', ') || t('settingsSecurity.unknownLocation')

export function lastActivityOf({ lastActiveAt }: DeviceSession): string {
  // A missing time becomes NaN because new Date(null) would be a valid date in 1970.
  const date = new Date(lastActiveAt ?? Number.NaN)
  if (Number.isNaN(date.getTime())) return t('settingsSecurity.unknownActivity')
  const time = formatDate(date, { dateStyle: 'medium', timeStyle: 'short' })
  return t('settingsSecurity.lastActive', { time })
}
