/*
 * Checks the arithmetic of the bar strips, both for a finished outline and for a recording that
 * grows.
 */
import { expect, it } from 'vitest'
import { countFittingBars, resampleBars } from './bars'
import { createLevelBars } from './recorder/levelBars'

it('draws an outline with the bars that fit, and loses no peak', () => {
  expect([220, 229, 217, -5].map(countFittingBars)).toEqual([32, 33, 31, 1])
  const heights = Array.from({ length: 32 }, (_, index) => index)
  expect(resampleBars(heights, 33)).toEqual([0, ...heights])
  expect(resampleBars(heights, 31).slice(-2)).toEqual([29, 31])
})

it('keeps the peak of each span, and leaves flat what was not measured', () => {
  // A bar spans 60000 / 32 = 1875 ms. At 1900 ms bar 1 opens, yet that level still counts for bar
  // 0; 12000 ms opens bar 6, so seven are filled.
  const { add, waveformBars, waveformFilledCount } = createLevelBars(60_000)
  add(1, 100)
  add(0.2, 1900)
  add(0.5, 2000)
  add(0, 12_000)
  expect(waveformBars.value.slice(0, 4)).toEqual([25, 17, 8, 8])
  expect(waveformFilledCount.value).toBe(7)
  add(1, 70_000)
  add(1, 70_100)
  expect(waveformBars.value).toHaveLength(32)
})
