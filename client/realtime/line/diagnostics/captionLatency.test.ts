/*
 * Checks the histogram's rounding and limits, and the probe's timing against a clock and a
 * visibility flag set by hand.
 */
import { expect, it } from 'vitest'
import { createCaptionLatencyProbe, createLatencyHistogram } from './captionLatency'

it('gives percentiles by bucket, and the largest sample for the slowest', () => {
  const histogram = createLatencyHistogram()
  expect(histogram.percentile(95)).toBe(0)
  for (const ms of [5, 30, 30, 45, 6000, -1, Number.NaN]) histogram.record(ms)
  expect(histogram.count()).toBe(5)
  // The third of five samples falls in the bucket from 20 to 40, whose upper edge is given.
  expect(histogram.percentile(50)).toBe(40)
  expect(histogram.percentile(95)).toBe(6000)
})

it('times a caption from its arrival in a visible window to the screen', () => {
  let now = 0
  let isHidden = true
  const probe = createCaptionLatencyProbe(
    () => now,
    () => isHidden,
  )
  probe.markReceived()
  probe.markRendered()
  isHidden = false
  probe.markReceived()
  now = 30
  probe.markReceived()
  now = 50
  probe.markRendered()
  probe.markReceived()
  // 5051 - 50 is 5001, just over the limit, so the sample count stays at 1.
  now = 5051
  probe.markRendered()
  expect(probe.snapshot()).toMatchObject({
    renderDelaySamples: 1,
    renderDelayP95Ms: 50,
    heartbeatRttSamples: 0,
  })
})
