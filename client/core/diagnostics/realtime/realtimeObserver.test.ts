/*
 * Drives the observer from outside as the client would: a test changes `given` or the clock, calls
 * the observer and looks at the context or at the records it emitted. `beforeEach` builds a new
 * observer for every test, with a clock that stands still until a test moves it. Since the context
 * is read anew on each call, a changed `given` takes effect with the next one. Together the tests
 * cover what may leave the client, the life of an attempt, the limits on attempts and events,
 * snapshots from the worker, and failing callbacks.
 */
import { beforeEach, expect, test } from 'vitest'
import { createObservationRateLimiter } from './observationLimiter'
import { createRealtimeDiagnostics } from './realtimeObserver'
import type { DiagnosticFields, ObservationContext, RealtimeObserver } from '../types'

let now = 0
let given: ObservationContext
let records: DiagnosticFields[]
let observer: RealtimeObserver

beforeEach(() => {
  now = 1_000_000_000
  records = []
  given = { owner: 'global/7/personal', region: 'global', task_status: 'starting', page_hidden: false }
  // Without a budget of its own each observer would draw on the shared one of the module, and
  // events of one test would use up the allowance of the next.
  observer = createRealtimeDiagnostics({ now: () => now, budget: createObservationRateLimiter() })
  observer.configure(
    () => given,
    (record) => records.push(record),
  )
})

test('the context carries plain words and flags only, and says whose connection it is', () => {
  Object.assign(given, {
    task_id: 12,
    audio_source: 'my desk microphone',
    web_build: 'x'.repeat(97),
    posthog_session_id: 'ph-1',
    client_connection_id: 'wsc_1',
  })
  // The device name has spaces and the build has 97 characters where 96 are allowed, so both are
  // dropped. The first connection id counts as generation 1, and asking again with the same id
  // does not raise it.
  const context = observer.context()
  expect(context).toMatchObject({ task_id: 12, posthog_session_id: 'ph-1', connection_generation: 1 })
  for (const dropped of ['owner', 'audio_source', 'web_build']) expect(context).not.toHaveProperty(dropped)
  expect(observer.context()).toMatchObject({ connection_generation: 1 })

  given = { ...given, region: 'cn', client_connection_id: 'wsc_2' }
  expect(observer.context()).toMatchObject({ connection_generation: 2 })
  expect(observer.context()).not.toHaveProperty('posthog_session_id')
})

test('an attempt reports its beginning, keeps a trail and ends with its owner', () => {
  given.task_id = 11
  const attempt = observer.begin('start')
  // Task 11 was current when the start began, so it is taken for the previous task and left out;
  // 12 is reported further down.
  expect(records[0]).toMatchObject({ event: 'attempt_begin', operation: 'start', attempt_id: attempt })
  expect(records[0]).not.toHaveProperty('task_id')

  now += 300
  observer.note('pause', 'begin')
  observer.note('Not a step', 'begin')
  given = { ...given, task_id: 12, task_status: 'running', page_hidden: true }
  // This call is also what enters the changes of visibility and task state into the trail, at 300
  // ms.
  expect(observer.context()).toMatchObject({ task_id: 12, attempt_id: attempt })
  observer.finish(attempt, 'success')
  // The attempt is closed by now, so this second outcome must leave no step in the trail.
  observer.finish(attempt, 'failed')

  // Every stage stood still for 15 s, which is worth a priority event.
  now += 15_000
  given = { ...given, capture_expected: true, pipeline_owner: 'legacy' }
  observer.tick()
  expect(records[1]).toMatchObject({
    event: 'progress_gap',
    boundary: 'capture',
    trail: [
      [0, 'start', 'begin', 'system'],
      [300, 'pause', 'begin', 'user'],
      [300, 'visibility', 'hidden', 'system'],
      [300, 'task_state', 'running', 'system'],
      [300, 'start', 'success', 'system'],
    ],
  })

  // Another owner ends the attempt as soon as the context is read again.
  given.owner = 'global/8/personal'
  expect(observer.context()).not.toHaveProperty('attempt_id')
})

test('a paused task gets one resume attempt, and a page at most a hundred', () => {
  expect(observer.ensureResumeAttempt()).toBeUndefined()
  Object.assign(given, { task_status: 'paused', task_id: 12 })
  const attempt = observer.ensureResumeAttempt()
  expect(attempt).toBeDefined()
  expect(observer.ensureResumeAttempt()).toBe(attempt)

  // The resume above was the first attempt, so this loop makes it a hundred and the next call is
  // the one refused.
  for (let count = 2; count <= 100; count += 1) expect(observer.begin('resume')).toBeDefined()
  expect(observer.begin('resume')).toBeUndefined()
  expect(observer.context()).toMatchObject({ observation_limited: true })
})

test('refused events are counted on the next one that goes out', () => {
  for (let count = 0; count < 3; count += 1) observer.begin('start')
  // Two ordinary events fit into a clock minute. The third is refused, and the minute added below
  // opens a new window.
  expect(records).toHaveLength(2)
  now += 60_000
  observer.begin('start')
  expect(records.at(-1)).toMatchObject({ suppressed: 1 })
})

test('progress of the worker counts for the open attempt only and names a recovery', () => {
  const attempt_id = observer.begin('start')
  const { runtime_id } = observer.context()
  const snapshot = { attempt_id, runtime_id, owner: 'worker', capture: 4, output: -1, age_ms: 20 }
  // Of the five snapshots two count: the gap and its recovery. The others name another attempt, an
  // unknown phase or nothing at all. The output of -1 is left out of the reported progress.
  observer.externalProgress({ ...snapshot, phase: 'uplink_gap' })
  observer.externalProgress({ ...snapshot, phase: 'uplink_observed' })
  observer.externalProgress({ ...snapshot, phase: 'uplink_gap', attempt_id: 'another' })
  observer.externalProgress({ ...snapshot, phase: 'unheard_of' })
  observer.externalProgress(null)
  expect(records.slice(1)).toEqual([
    expect.objectContaining({ phase: 'uplink_gap', progress: { capture: 4, age_ms: 20 } }),
    expect.objectContaining({ recovery_of: 'uplink_gap', input_boundary: 'worker_pcm_ingress' }),
  ])
})

test('nothing it meets reaches its caller', () => {
  observer.configure(
    () => {
      throw new Error('store is gone')
    },
    () => undefined,
  )
  expect(observer.context()).toEqual({})
  expect(observer.begin('start')).toBeUndefined()
  expect(() => observer.tick()).not.toThrow()
})
