/*
 * Checks whole and fractional amounts, rounding where a region has no decimals, and an unknown
 * region.
 */
import { expect, it } from 'vitest'
import { formatCurrencyAmount } from './currency'

it.each([
  [8, 'global', '$8'],
  [8.5, 'global', '$8.50'],
  [39.6, 'cn', '¥40'],
  [8.5, 'elsewhere', '$8.50'],
])('writes %d in the region %s as %s', (amount, region, text) => {
  expect(formatCurrencyAmount(amount, region)).toBe(text)
})
