/*
 * Pins down when a comma or point groups digits and when it starts the decimals.
 */
import { expect, it } from 'vitest'
import { readNumber } from './readNumber'

it.each([
  ['12,5', 12.5],
  [' 0.125 ', 0.125],
  ['1,000', 1000],
  ['1.234.567,89', 1_234_567.89],
  ['1,000.5', 1000.5],
  ['１００', 100],
  ['', 0],
  ['1,2,3', NaN],
  ['12 h', NaN],
])('reads "%s" as %d', (typed, number) => {
  // toBe compares as Object.is does, so NaN matches NaN.
  expect(readNumber(typed)).toBe(number)
})
