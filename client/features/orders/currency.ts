/*
 * Formats an amount in the currency of its region, treating an unsupported region as global.
 */
import { getCurrentRegion, isSupportedRegion, type Region, REGION_CURRENCY } from '@/core/region'
import { formatMoney } from '@/locales'

const DECIMALS: Record<Region, number> = { cn: 0, global: 2 }

/** A whole amount has no decimals: $8, $8.50. */
export function formatCurrencyAmount(amount: number, region: string = getCurrentRegion()): string {
  const known = isSupportedRegion(region) ? region : 'global'
  // Used as both minimum and maximum: 8.5 in global gets two digits, $8.50, while 39.6 in cn gets
  // none and rounds to ¥40.
  const digits = Number.isInteger(amount) ? 0 : DECIMALS[known]
  return formatMoney(amount, REGION_CURRENCY[known], {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  })
}

/** Tax invoices exist on the mainland only. */
export const formatInvoiceAmount = (amount: number): string => formatCurrencyAmount(amount, 'cn')
