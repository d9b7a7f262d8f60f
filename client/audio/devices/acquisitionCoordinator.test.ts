// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeStream } from '../testing/fakeStream'
import { createMicrophoneAcquisitionCoordinator } from './acquisitionCoordinator'

// The time limit and the age of a pending request both depend on the clock, which the tests move
// by hand.
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

it('hands over a stream, or says why there is none', async () => {
  const coordinator = createMicrophoneAcquisitionCoordinator()
  const stream = fakeStream()
  const report = vi.fn()
  expect(await coordinator.prepare(async () => stream, report)).toBe(stream)
  const refusal = new Error('no')
  expect(await coordinator.prepare(() => Promise.reject(refusal), report)).toBeNull()
  expect(report.mock.calls.map(([outcome, error]) => [outcome, error])).toEqual([
    ['acquired', undefined],
    ['rejected', refusal],
  ])
})

it('stops a stream that comes after the time limit, and is busy until then', async () => {
  const coordinator = createMicrophoneAcquisitionCoordinator()
  const late = fakeStream()
  // A placeholder until the request starts; the promise then puts its own resolve here, so the
  // test decides when the platform answers.
  let deliver = (_stream: MediaStream): void => {}
  const report = vi.fn()
  const first = coordinator.prepare(() => new Promise((resolve) => (deliver = resolve)), report, 4)
  // Exactly the time limit. The async form also runs microtasks, without which the request itself
  // would never start.
  await vi.advanceTimersByTimeAsync(5000)
  expect(await first).toBeNull()

  // The first caller already has its null, but the platform hasn't answered, so a second request
  // is still turned away.
  expect(await coordinator.prepare(async () => fakeStream(), report, 5)).toBeNull()
  deliver(late)
  await vi.advanceTimersByTimeAsync(0)
  expect(late.active).toBe(false)
  // The late stream adds no third report. The busy one carries the first request's operation 4,
  // not the refused request's 5.
  expect(report.mock.calls).toEqual([
    ['timeout', undefined, undefined],
    ['busy', undefined, undefined, { operation: 4, age: 5000, outcome: 'timeout' }],
  ])
  // The late answer has freed the coordinator, so a new request goes through.
  expect(await coordinator.prepare(async () => fakeStream())).not.toBeNull()
})

it('does not even ask when it is cancelled at once', async () => {
  const coordinator = createMicrophoneAcquisitionCoordinator()
  const acquire = vi.fn(async () => fakeStream())
  const report = vi.fn()
  const prepared = coordinator.prepare(acquire, report)
  // Called in the same turn as prepare, before the microtask that would ask for the microphone.
  coordinator.cancel('stop')
  expect(await prepared).toBeNull()
  expect(report).toHaveBeenCalledExactlyOnceWith('canceled', undefined, 'stop')
  expect(acquire).not.toHaveBeenCalled()
  expect(coordinator.generation).toBe(1)
})
