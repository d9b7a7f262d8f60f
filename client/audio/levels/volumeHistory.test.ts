/*
 * Checks spacing, clamping and the summary window of the volume history on a fake clock, which
 * `performance.now` has to follow.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createVolumeHistory } from './volumeHistory'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const summary = (max: number, avg: number, last: number | null, count: number, active: number) => ({
  system_volume_max_30s: max,
  system_volume_avg_30s: avg,
  system_volume_last_30s: last,
  system_volume_sample_count_30s: count,
  system_volume_active_sample_count_30s: active,
})

it('keeps a sample each half second and sums up the last thirty seconds', () => {
  const history = createVolumeHistory()
  expect(history.summarizeVolumeHistory('system')).toEqual(summary(0, 0, null, 0, 0))

  history.recordVolumeSample('system', 90)
  vi.advanceTimersByTime(31_000)
  history.recordVolumeSample('system', 10)
  vi.advanceTimersByTime(300)
  history.recordVolumeSample('system', 99)
  vi.advanceTimersByTime(200)
  history.recordVolumeSample('system', Number.NaN)
  vi.advanceTimersByTime(500)
  history.recordVolumeSample('system', 20)
  // The 90 is 32 seconds old and outside the window, the 99 came 300 ms after its predecessor, and
  // NaN became 0. That leaves 10, 0 and 20: mean 10, two of them above 5.
  expect(history.summarizeVolumeHistory('system')).toEqual(summary(20, 10, 20, 3, 2))
})
