/*
 * Follows at most one start and one stop at a time and turns each into a diagnostic record.
 * `observe` opens an observation around the running operation, `stage` and `recordError` add to
 * it, and the first ending wins: a status change, a timeout, the operation's own result or error,
 * or an abandon. These endings all go through `end`, which takes the observation out of the shared
 * map, so a later one finds nothing. Finished records wait in a short queue that is emptied on a
 * later timer turn, or at once on an abandon.
 */
import { fieldsOf } from '@shared/util/record'
import { IosAppAudioBroadcastCancelledError, phoneAudioPort } from '@/audio'
import { describeNativeBackgroundDenial, quietly } from '@/core/diagnostics'
import type { DiagnosticFields } from '@/core/diagnostics'
import { TransErrorType } from '../../notices/transError'
import type { TaskStatus } from '../status'
import { steadyTimers } from '@/core/timers'
import { OBSERVATION_TIMEOUT_MS, TASK_LIFECYCLE_STAGES, createLifecycleTimeline } from './lifecycleRecord'
import type {
  LifecycleTimeline,
  TaskLifecycleOperation,
  TaskLifecycleOutcome,
  TaskLifecycleStage,
} from './lifecycleRecord'

/**
 * Counted per operation over the life of one observer; after that, operations still run but are no
 * longer observed.
 */
const MAX_OBSERVATIONS_PER_OPERATION = 100
/**
 * Records beyond these are dropped, not delayed.
 */
const MAX_QUEUED_RECORDS = 8
const MAX_START_WAIT_NOTES = 3
const MAX_START_WAIT_LENGTH = 1000

export interface TaskLifecycleOptions {
  getStatus: () => TaskStatus
  getContext: () => DiagnosticFields
  report: (record: DiagnosticFields) => void
  /** What a start is still waiting for; only Android can tell. */
  getStartWaitDiagnostic?: () => string | null | undefined
  /** Monotonic clock in ms. */
  now?: () => number
  onBegin?: (operation: TaskLifecycleOperation) => void
  /**
   * Called for each ended observation, even when the full queue then drops its record.
   */
  onFinish?: (operation: TaskLifecycleOperation, outcome: TaskLifecycleOutcome) => void
}

interface Observation {
  timeline: LifecycleTimeline
  cancelTimeout: () => void
}

/** From these states an operation really begins; anything else is refused by the store. */
const STATUS_BEFORE: Record<TaskLifecycleOperation, readonly TaskStatus[]> = {
  start: ['idle'],
  stop: ['running', 'paused'],
}

/**
 * Only a type from this list is reported as `errorType`; whatever other errors carry in `type` is
 * left out.
 */
const ERROR_TYPES: readonly unknown[] = Object.values(TransErrorType)

function createRuntimeId(): string {
  return Array.from({ length: 10 }, () => Math.floor(Math.random() * 36).toString(36)).join('')
}

/**
 * Spreading `false` or undefined adds nothing, so each line contributes fields only when its
 * condition holds. The Android snapshot is taken for a start only.
 */
function describeError(operation: TaskLifecycleOperation, error: unknown): DiagnosticFields {
  const type = fieldsOf(error).type ?? null
  return {
    ...(ERROR_TYPES.includes(type) && { errorType: type }),
    ...(error instanceof IosAppAudioBroadcastCancelledError && { error: 'user_cancelled' }),
    ...describeNativeBackgroundDenial(error),
    ...(operation === 'start' && phoneAudioPort.takeAndroidStartFailureSnapshot(error)),
  }
}

/** Times the starts and stops of tasks by stage and reports each once, when its outcome is known. */
export function createTaskLifecycleObserver(options: TaskLifecycleOptions) {
  const { now = () => performance.now() } = options
  const runtimeId = createRuntimeId()
  const open = new Map<TaskLifecycleOperation, Observation>()
  const observed: Record<TaskLifecycleOperation, number> = { start: 0, stop: 0 }
  let queued: DiagnosticFields[] = []
  let startWaitNotes = 0
  let isDisposed = false

  // The queue is swapped before reporting, so a record that arrives while `report` runs gets a
  // turn of its own and none is sent twice.
  function sendQueued(): void {
    const records = queued
    queued = []
    for (const record of records) options.report(record)
  }

  // A text that is too long is left out whole, and it does not use up one of the three notes.
  function describeStartWait(): DiagnosticFields | undefined {
    if (startWaitNotes >= MAX_START_WAIT_NOTES) return undefined
    const text = options.getStartWaitDiagnostic?.()
    if (!text || text.length > MAX_START_WAIT_LENGTH) return undefined
    startWaitNotes += 1
    return { android_start_wait: text }
  }

  function queueRecord(
    operation: TaskLifecycleOperation,
    outcome: TaskLifecycleOutcome,
    timeline: LifecycleTimeline,
  ): void {
    // A last reading, so that what became known only with the ending, such as the task id, still
    // gets into the record.
    timeline.refreshContext(options.getContext())
    if (operation === 'start' && outcome === 'timeout') timeline.add(describeStartWait())
    const record = timeline.finish(outcome, runtimeId, now())
    options.onFinish?.(operation, outcome)
    if (queued.length >= MAX_QUEUED_RECORDS) return
    queued.push(record)
    // On a later turn: reporting must not run inside a change of the task's status.
    if (queued.length === 1) setTimeout(() => quietly(sendQueued, undefined), 0)
  }

  function end(operation: TaskLifecycleOperation, outcome: TaskLifecycleOutcome): void {
    const observation = open.get(operation)
    if (!observation) return
    // Deleted before anything else happens, so a call back into `end` from `onFinish` cannot
    // report the same operation twice.
    open.delete(operation)
    observation.cancelTimeout()
    quietly(() => queueRecord(operation, outcome, observation.timeline), undefined)
  }

  // Has to run before the operation changes the status, since the status decides whether it
  // counts. Null means that the operation goes unobserved: wrong status, disposed, one already
  // open, or the limit reached.
  function begin(operation: TaskLifecycleOperation): Observation | null {
    const isExpected = STATUS_BEFORE[operation].includes(options.getStatus())
    if (isDisposed || !isExpected || open.has(operation)) return null
    if (observed[operation] >= MAX_OBSERVATIONS_PER_OPERATION) return null
    // Raised before the timeline is made, so the first start has index 1.
    observed[operation] += 1
    const observation = {
      timeline: createLifecycleTimeline(operation, observed[operation], now()),
      cancelTimeout: steadyTimers.after(OBSERVATION_TIMEOUT_MS, () => end(operation, 'timeout')),
    }
    open.set(operation, observation)
    quietly(() => {
      options.onBegin?.(operation)
      observation.timeline.refreshContext(options.getContext())
    }, undefined)
    return observation
  }

  function recordError(operation: TaskLifecycleOperation, error: unknown): void {
    quietly(() => open.get(operation)?.timeline.add(describeError(operation, error)), undefined)
  }

  // The result or error of `run` reaches the caller unchanged, whether or not it is observed.
  async function observe<Result>(
    operation: TaskLifecycleOperation,
    run: () => Promise<Result>,
  ): Promise<Result> {
    const observation = begin(operation)
    // Compares the observation itself, not just its presence: when `run` settles, this one may
    // have ended and a newer one of the same operation may be open, which must not be ended here.
    const isOpen = (): boolean => observation !== null && open.get(operation) === observation
    try {
      const result = await run()
      // A start may resolve while the service's answer is still due; then `statusChanged` or the
      // timeout ends it. Any other observation still open at this point never came to an outcome.
      const isStillStarting = operation === 'start' && options.getStatus() === 'starting'
      if (isOpen() && !isStillStarting) end(operation, 'not_started')
      return result
    } catch (error) {
      if (isOpen()) {
        recordError(operation, error)
        end(operation, 'failed')
      }
      throw error
    }
  }

  function stage(operation: TaskLifecycleOperation, name: TaskLifecycleStage): void {
    const timeline = open.get(operation)?.timeline
    // Callers may pass names as plain strings, so an unknown one is ignored here and the time
    // stays with the current stage.
    if (!timeline || !TASK_LIFECYCLE_STAGES.includes(name)) return
    quietly(() => timeline.refreshContext(options.getContext()), undefined)
    timeline.enter(name, now())
  }

  // Leaving 'starting' for anything but 'running' is a failed start, and a stop succeeds only by
  // reaching 'idle'. A 'running' that follows a pause does no harm, because no start is open then.
  function statusChanged(status: TaskStatus, oldStatus: TaskStatus): void {
    if (status === 'running') end('start', 'success')
    else if (oldStatus === 'starting') end('start', 'failed')
    if (oldStatus === 'stopping') end('stop', status === 'idle' ? 'success' : 'failed')
  }

  // The keys are copied because `end` deletes from the map. The queue is sent at once instead of
  // waiting for its timer, which will then find it empty.
  function abandon(): void {
    for (const operation of Array.from(open.keys())) end(operation, 'abandoned')
    quietly(sendQueued, undefined)
  }

  return {
    observe,
    stage,
    statusChanged,
    recordError,
    /** The page is going away. */
    abandon,
    dispose(): void {
      abandon()
      isDisposed = true
    },
    /** The records belong to someone who has left. */
    discard(): void {
      // Bypasses `end`, so no record arises and `onFinish` is not called. The counts stay, and
      // later operations can still be observed.
      for (const { cancelTimeout } of open.values()) cancelTimeout()
      open.clear()
      queued = []
    },
  }
}

export type TaskLifecycleObserver = ReturnType<typeof createTaskLifecycleObserver>
