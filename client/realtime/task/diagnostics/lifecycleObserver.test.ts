import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TransError, TransErrorType } from '../../notices/transError'
import type { TaskStatus } from '../status'
import { createTaskLifecycleObserver } from './lifecycleObserver'
import type { TaskLifecycleObserver } from './lifecycleObserver'

vi.mock('@/kit/toast', () => ({ toast: {} }))

let status: TaskStatus
let context: Record<string, unknown>
let records: Record<string, unknown>[]
let observer: TaskLifecycleObserver

/**
 * The status is set before the observer hears of it, so a reading through `getStatus` agrees with
 * the change being told.
 */
function become(next: TaskStatus): void {
  const old = status
  status = next
  observer.statusChanged(next, old)
}
/**
 * One millisecond is enough to run the zero-delay timer that empties the queue.
 */
const send = (): Promise<unknown> => vi.advanceTimersByTimeAsync(1)

beforeEach(() => {
  vi.useFakeTimers()
  status = 'idle'
  // `secret` is not among the listed context keys and the region exceeds the 96 characters that a
  // record keeps, so this context tests both the filter and the cut.
  context = { task_id: null, requested_model: '1.1', secret: 'x', region: 'r'.repeat(200) }
  records = []
  observer = createTaskLifecycleObserver({
    getStatus: () => status,
    getContext: () => context,
    report: (record) => records.push(record),
  })
})
afterEach(() => {
  vi.useRealTimers()
})

it('times a start by stage, until the task runs', async () => {
  await observer.observe('start', async () => {
    become('starting')
    await vi.advanceTimersByTimeAsync(100)
    observer.stage('start', 'ws_connect')
    await vi.advanceTimersByTimeAsync(300)
    observer.stage('start', 'start_response')
  })
  // The operation has returned while the status is still 'starting', so the observation stays
  // open. These 50 ms go to 'start_response': 100 + 300 + 50 make the expected 450.
  await vi.advanceTimersByTimeAsync(50)
  // The task id replaces a null, the requested model keeps its first value, and the null region
  // does not erase the known one.
  context = { task_id: 1001, requested_model: '1.0', region: null }
  become('running')
  expect(records).toEqual([])
  await send()
  expect(records).toHaveLength(1)
  expect(records[0]).toMatchObject({
    operation: 'start',
    operation_index: 1,
    outcome: 'success',
    duration_ms: 450,
    terminal_stage: 'start_response',
    rest_fallback: false,
    stage_preflight_ms: 100,
    stage_ws_connect_ms: 300,
    stage_start_response_ms: 50,
    task_id: 1001,
    requested_model: '1.1',
    region: 'r'.repeat(96),
  })
  expect(records[0]).not.toHaveProperty('secret')
})

it.each([
  ['not_started', async () => undefined],
  [
    'failed',
    async () => {
      become('starting')
      become('idle')
    },
  ],
  [
    'timeout',
    async () => {
      become('starting')
      // The whole observation time passes first, so the timeout ends the start and the late
      // 'running' finds nothing left to end.
      await vi.advanceTimersByTimeAsync(60000)
      become('running')
    },
  ],
  [
    'abandoned',
    async () => {
      become('starting')
      observer.abandon()
    },
  ],
])('ends a start as %s', async (outcome, run) => {
  await observer.observe('start', run)
  await send()
  expect(records.map((record) => record.outcome)).toEqual([outcome])
})

it('passes a failure on and notes its kind', async () => {
  const error = new TransError(TransErrorType.NETWORK_ERROR, 'No connection')
  const failing = observer.observe('start', () => Promise.reject(error))
  await expect(failing).rejects.toBe(error)
  await send()
  expect(records).toMatchObject([{ outcome: 'failed', errorType: 'NETWORK_ERROR' }])
})

it('ends a stop with the status, and tells nothing about someone who has left', async () => {
  status = 'paused'
  await observer.observe('stop', async () => {
    become('stopping')
    observer.stage('stop', 'rest_stop')
    become('idle')
  })
  await send()
  expect(records).toMatchObject([{ operation: 'stop', outcome: 'success', rest_fallback: true }])

  // This start is still open when `discard` runs, so the 'running' after it must not add a second
  // record.
  await observer.observe('start', async () => become('starting'))
  observer.discard()
  become('running')
  await send()
  expect(records).toHaveLength(1)
})
