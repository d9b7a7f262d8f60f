// @vitest-environment node
import { expect, test } from 'vitest'
import { createProgressGaps, type PipelineSituation } from './progressGaps'
import type { RealtimeStage } from '../types'

const LEGACY: PipelineSituation = { captureExpected: true, pipelineOwner: 'legacy', pageVisible: true }
const ALL: RealtimeStage[] = ['capture', 'output', 'uplink', 'received', 'applied', 'rendered']

/** Five seconds a step, as the heartbeat ticks; answers the changes with the second they were found. */
function run(steps: { moving: RealtimeStage[]; times: number; situation?: PipelineSituation }[]) {
  // Starting at 0 makes the seconds in the expected strings the time since the attempt began.
  const gaps = createProgressGaps(0)
  const found: string[] = []
  let now = 0
  for (const { moving, times, situation = LEGACY } of steps) {
    for (let step = 0; step < times; step += 1) {
      now += 5000
      // Progress comes before the check, so a stage that moves in a step is stamped with the time
      // of that same step.
      for (const stage of moving) gaps.progress(stage)
      const change = gaps.check(now, situation)
      if (change) found.push(`${now / 1000} ${change.event} ${change.boundary}`)
    }
  }
  return found
}

const without = (...stages: RealtimeStage[]): RealtimeStage[] =>
  ALL.filter((stage) => !stages.includes(stage))

// A capture-side stage that never moved is timed from the start, hence 15. Display gaps are timed
// from the first check that sees something outstanding: found at 5 s, reported at 20 s. Each case
// runs for 30 s and still expects one entry, because a lasting gap is reported once.
test.each([
  ['nothing is captured at all', [], '15 progress_gap capture'],
  ['frames are captured but not passed on', ['capture'], '15 progress_gap output'],
  ['frames stay in the client', ['capture', 'output'], '15 progress_gap uplink'],
  ['results are not taken up', without('applied', 'rendered'), '20 progress_gap applied'],
  ['text is not drawn', without('rendered'), '20 progress_gap rendered'],
] as [string, RealtimeStage[], string][])('%s', (_case, moving, expected) => {
  expect(run([{ moving, times: 6 }])).toEqual([expected])
  // The counter-check: with every stage moving for 50 s nothing may be reported.
  expect(run([{ moving: ALL, times: 10 }])).toEqual([])
})

// Rendering moves again from 25 s on, but the page is hidden until 35 s, so the end is reported by
// the first visible check, at 40 s.
test('a gap ends when its stage moves again, not when it can only no longer be seen', () => {
  const hidden = { ...LEGACY, pageVisible: false }
  expect(
    run([
      { moving: without('rendered'), times: 4 },
      { moving: ALL, times: 3, situation: hidden },
      { moving: ALL, times: 1 },
    ]),
  ).toEqual(['20 progress_gap rendered', '40 progress_resumed rendered'])
})

// Both runs last 45 s, three times the threshold, and nothing was received, so the display side
// has nothing outstanding either.
test('the worker watches its own capture side, and silence after a pause is no gap', () => {
  expect(run([{ moving: [], times: 9, situation: { ...LEGACY, pipelineOwner: 'stable_v1' } }])).toEqual([])
  expect(run([{ moving: [], times: 9, situation: { ...LEGACY, captureExpected: false } }])).toEqual([])
})
