import { getCurrentRegion, isSupportedRegion, type Region } from '@/core/region'

interface CurrencyFormat {
  symbol: string
  position: 'before' | 'after'
  decimals: number
}

export const CURRENCY_FORMATS: Record<Region, CurrencyFormat> = {
  cn: { symbol: '¥', position: 'before', decimals: 0 },
  global: { symbol: '$', position: 'before', decimals: 2 },
}

/** A whole amount has no decimals: $8, $8.50. */
export function formatCurrencyAmount(amount: number, region: string = getCurrentRegion()): string {
  const { symbol, position, decimals } = CURRENCY_FORMATS[isSupportedRegion(region) ? region : 'global']
  const digits = amount.toFixed(Number.isInteger(amount) ? 0 : decimals)
  return position === 'before' ? symbol + digits : digits + symbol
}

/** Tax invoices exist on the mainland only. */
export const formatInvoiceAmount = (amount: number): string => formatCurrencyAmount(amount, 'cn')
