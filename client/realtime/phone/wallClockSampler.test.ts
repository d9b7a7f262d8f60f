// @vitest-environment node
import { expect, it } from 'vitest'
import { createWallClockSampler } from './wallClockSampler'

// Both counters start at zero and carry their leftover milliseconds from sample to sample: 1500 ms
// gives one second, and the next 1500 ms gives two.
it('loses no part of a second, and counts running time apart', () => {
  let now = 0
  const sampler = createWallClockSampler(() => now)
  const after = (ms: number, running: boolean): object => {
    now += ms
    return sampler.sample(running)
  }
  expect(after(1500, true)).toEqual({ elapsed: 1, remaining: 1 })
  expect(after(1500, true)).toEqual({ elapsed: 2, remaining: 2 })
  expect(after(90_400, false)).toEqual({ elapsed: 0, remaining: 90 })
  // Drops the 400 ms left over from 90.4 s, which would otherwise complete a second with the next
  // 700 ms.
  sampler.anchor()
  expect(after(700, true)).toEqual({ elapsed: 0, remaining: 0 })
  // Clears only the 700 ms of running time, so 300 ms more completes a second of all time alone.
  sampler.calibrate()
  expect(after(300, true)).toEqual({ elapsed: 0, remaining: 1 })
  // A clock set back counts as no time passed.
  expect(after(-5000, true)).toEqual({ elapsed: 0, remaining: 0 })
})
