// @vitest-environment node
import { expect, it } from 'vitest'
import { createWorkerProgressSampler } from './progressSampler'

const CONTEXT = { attempt_id: 'a', runtime_id: 'r' }

it('reports each change of phase once', () => {
  const sampler = createWorkerProgressSampler()
  const phase = (now: number, isActive = true) => sampler.sample(now, isActive)?.phase
  expect(phase(0)).toBeUndefined()
  sampler.begin(CONTEXT, 0)
  expect(phase(5000)).toBe('waiting')
  expect(phase(10000)).toBeUndefined()
  // Nothing was counted since 0, and 15000 - 0 just reaches the gap limit.
  expect(phase(15000)).toBe('capture_gap')
  sampler.count('capture')
  sampler.count('output')
  // Capture and output moved at this sample, so only the uplink, still at 0, stands.
  expect(phase(20000)).toBe('uplink_gap')
  sampler.count('capture')
  sampler.count('uplink')
  // Output last moved at 20000, 5000 ms ago, so its unchanged count is no gap yet.
  expect(sampler.sample(25000, true)).toEqual({
    ...CONTEXT,
    owner: 'worker',
    phase: 'uplink_observed',
    capture: 2,
    output: 1,
    uplink: 1,
    age_ms: 25000,
  })
  expect(phase(26000, false)).toBe('inactive')
})

it('falls silent after twenty snapshots', () => {
  const sampler = createWorkerProgressSampler()
  sampler.begin(CONTEXT, 0)
  // Alternating activity changes the phase on all 30 samples, so only the limit can silence the
  // sampler.
  const snapshots = Array.from({ length: 30 }, (_, index) => sampler.sample(index, index % 2 === 0))
  expect(snapshots.filter(Boolean)).toHaveLength(20)
})
