/*
 * Writes whole multipliers without decimals and others with exactly one, so 1.25 loses a digit.
 */
import { formatNumber } from '@/locales'

/** 3x, 1.5x */
export function formatMultiplier(multiplier: number): string {
  const digits = Number.isInteger(multiplier) ? 0 : 1
  return `${formatNumber(multiplier, { minimumFractionDigits: digits, maximumFractionDigits: digits })}x`
}
