/*
 * Plays made-up streams of scroll frames through a detector and checks what reaches the `report`
 * spy. `play` creates a detector, then for each step records an action and samples `FRAME` with
 * that step's changes laid over it. The report budget is state of the imported module, so the
 * module is loaded anew before each test, and detectors have to be created through `module`.
 * Several plays within one test draw on the same budget, which the last test relies on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ScrollAnomalyReport, ScrollFrame } from './scrollAnomaly'

// Runs the callback directly, so whatever sampling throws fails the test.
vi.mock('@/core/diagnostics', () => ({ quietly: (run: () => unknown) => run() }))

const report = vi.fn<(details: ScrollAnomalyReport) => void>()
let module: typeof import('./scrollAnomaly')
beforeEach(async () => {
  // The budget belongs to one run of the client.
  vi.resetModules()
  report.mockClear()
  module = await import('./scrollAnomaly')
})

const FRAME: ScrollFrame = {
  time: 0,
  top: 4000,
  height: 5000,
  viewport: 1000,
  estimate: 5000,
  rows: 50,
  generation: 1,
  version: 1,
  reason: 'settle',
}
const STEP_MS = 100

function play(frameAt: (step: number) => Partial<ScrollFrame>, { steps = 25, follow = true, from = 0 } = {}) {
  const detector = module.createScrollAnomalyDetector(report)
  for (let step = 0; step < steps; step++) {
    const time = from + step * STEP_MS
    detector.record(time, module.ScrollAction.FOLLOW_SETTLE, step)
    detector.sample({ ...FRAME, ...frameAt(step), time }, follow, true)
  }
  return detector
}
/**
 * `FRAME` rests at the end of its text, 4000 - (5000 - 1000) = 0. Odd steps therefore stand at
 * -200, beyond the threshold of 150.
 */
const jumping = (step: number) => ({ top: 4000 - (step % 2) * 200 })

test('a view that keeps jumping is reported once, with a trace of its last frames', () => {
  play(jumping, { steps: 60 })
  expect(report).toHaveBeenCalledOnce()
  const details = report.mock.calls[0]![0]
  expect(details).toMatchObject({
    scroll_schema: 3,
    scroll_reason: 'repeated_reversal',
    budget_remaining: 2,
    last_input_ms: -1,
    reversal_threshold: 150,
  })
  expect(details.episode_ms).toBeGreaterThanOrEqual(1500)
  expect(String(details.frames).split(';')[0]!.split(',')).toHaveLength(15)
  expect(String(details.actions).length).toBeLessThanOrEqual(480)
})

test('heights that swing within one version are reported, over several versions they are live text', () => {
  const swinging = (step: number) => {
    const height = 5000 + (step % 2) * 400
    return { height, viewport: 600, top: height - 600 }
  }
  // The view stays at the end in each step, so the height alone could give a finding, and a new
  // version restarts its count each time.
  play((step) => ({ ...swinging(step), version: step }), { steps: 60 })
  expect(report).not.toHaveBeenCalled()
  play(swinging)
  expect(report.mock.calls[0]![0].scroll_reason).toBe('layout_height_reversal')
})

test('a reader is no anomaly, and after three reports nobody looks any more', () => {
  play(jumping, { follow: false, steps: 60 })
  const watched = module.createScrollAnomalyDetector(report)
  for (let step = 0; step < 60; step++) {
    const time = step * STEP_MS
    // Nine steps are 900 ms, so the next wheel comes before the 1000 ms of quiet are over.
    if (step % 9 === 0) watched.input(time, module.ScrollInput.WHEEL, 0)
    watched.sample({ ...FRAME, ...jumping(step), time }, true, true)
  }
  expect(report).not.toHaveBeenCalled()

  const detectors = [0, 1, 2, 3].map(() => play(jumping))
  expect(report).toHaveBeenCalledTimes(3)
  expect([detectors[3]!.enabled, detectors[3]!.shouldSample(1e6)]).toEqual([false, false])
})
