import type { DeviceSessionPage } from '@/core/account'
import { t } from '@/locales'

type Counts = Pick<DeviceSessionPage, 'activeCount' | 'maxDevicesLimit'>

const USUAL_HIGHEST_LIMIT = 5

export const highestLimit = (page: Counts | null): number => page?.maxDevicesLimit ?? USUAL_HIGHEST_LIMIT

/** `error` says why the text can't be saved as the limit, and is empty when it can. */
export function checkLimit(text: string, page: Counts | null): { isValid: boolean; error: string } {
  const max = highestLimit(page)
  if (!/^[1-9]\d{0,3}$/.test(text) || Number(text) > max) {
    return { isValid: false, error: t('settingsSecurity.invalidLimit', { max }) }
  }
  const count = page?.activeCount ?? 0
  const required = count - Number(text)
  const error = required > 0 ? t('settingsSecurity.lowerError', { count, required, limit: text }) : ''
  return { isValid: true, error }
}
