/**
 * Follows every audio operation of a phone from its beginning to its end, with the native calls made for
 * it, and reports it once. Nothing leaves the phone that the filters don't list.
 */
import { fieldsOf } from '@shared/util/record'
import {
  type ObservationRateLimiter,
  quietly,
  realtimeObservation,
  realtimeObservationBudget,
} from '@/core/diagnostics'
import type { AudioOperationRecord, AudioOperationRecorder, NativeCallOutcome } from '../../types'
import { type Fields } from '../fields'
import { describeAudioOperationError } from './errorCode'
import { packOperationReport } from './report'
import { count, sanitizeAudioObservationState } from './snapshotFilters'
import { AUDIO_OPERATION_NAMES, NATIVE_AUDIO_METHODS, TASK_ERROR_TYPES } from './vocabulary'

/**
 * At this many waiting operations `begin` gives out no more records, which bounds the memory and
 * timers held for operations that never finish.
 */
const MAX_PENDING = 16
const PENDING_REPORT_MS = 10_000
const TRAIL_LENGTH = 12
const REPORTED_TRAIL_LENGTH = 8
const MAX_NATIVE_CALLS = 3
const MAX_LISTED_PENDING = 3
/**
 * Stages of system events that get priority although nothing failed, on recorders that retain
 * recovery.
 */
const USER_DECISIONS: readonly unknown[] = ['permission', 'notification_resume']

const isOperation = (name: string): boolean => (AUDIO_OPERATION_NAMES as readonly string[]).includes(name)
const isFollowed = (method: string): boolean => (NATIVE_AUDIO_METHODS as readonly string[]).includes(method)

interface Operation extends AudioOperationRecord {
  readonly startedAt: number
  readonly before: Fields
  /** What the realtime observer knew when it began. */
  readonly context: Fields
  readonly timer: ReturnType<typeof setTimeout>
  native: Fields[]
  /**
   * The native call under way: `phase` sets it, and the call's outcome sets it back to null.
   */
  pending: { method: string; phase: string; at: number } | null
}

interface Tally {
  begun: number
  ok: number
  failed: number
  cancelled: number
}

export interface AudioOperationRecorderOptions {
  /** Hands the packed report to the monitoring service. */
  send(report: Fields): void
  filterSnapshot(snapshot: unknown): Fields
  /** The first success after a failure is worth a report of its own. */
  retainsRecovery?: boolean
  budget?: ObservationRateLimiter
  readContext?: () => Fields
}

/** The first call, the first failed one and the last one are kept. */
function keepTelling(calls: readonly Fields[], latest: Fields): Fields[] {
  // Until three calls are kept, none is given up. After that the last place belongs to the newest
  // call, and the middle one to the first failure if there is one.
  if (calls.length < MAX_NATIVE_CALLS) return [...calls, latest]
  const [first, second, third] = calls as [Fields, Fields, Fields]
  if (first.ok === false || second.ok === false) return [first, second, latest]
  if (third.ok === false) return [first, third, latest]
  // A failure that is both first and newest fills two places on purpose: the next call overwrites
  // the last place only, and the failure stays in the middle. From [a, b, c] a failing d gives [a,
  // d, d], and e after it gives [a, d, e].
  return latest.ok === false ? [first, latest, latest] : [first, second, latest]
}

/**
 * All state lives in this closure, so two recorders share nothing but the default budget and
 * context. An operation is in `pending` from `begin` until `finish` or a reset, and the other
 * methods find it there by its id.
 */
export function createAudioOperationRecorder(options: AudioOperationRecorderOptions): AudioOperationRecorder {
  const { send, filterSnapshot, retainsRecovery = false } = options
  const { budget = realtimeObservationBudget, readContext = realtimeObservation.context } = options
  const pending = new Map<number, Operation>()
  const tallies = new Map<string, Tally>()
  let trail: [number, string, string][] = []
  let lastId = 0
  // Running total of reports that weren't sent and operations that weren't followed. Neither a
  // sent report nor a reset sets it back.
  let suppressed = 0
  // True from a failure until a later success has been reported; it stays false unless
  // `retainsRecovery` is set.
  let isRecovering = false

  const find = (record: AudioOperationRecord | undefined): Operation | undefined =>
    record && pending.get(record.id)

  function addStep({ id, action }: AudioOperationRecord, step: 'begin' | 'ok' | 'failed'): void {
    trail = [...trail, [id, action, step] as [number, string, string]].slice(-TRAIL_LENGTH)
  }

  function tally(action: string, outcome: keyof Tally): void {
    const counted = tallies.get(action) ?? { begun: 0, ok: 0, failed: 0, cancelled: 0 }
    counted[outcome] += 1
    tallies.set(action, counted)
  }

  // A report about one action lists that action's tally only; one without an action lists them
  // all.
  const listTallies = (action: unknown): unknown[] =>
    [...tallies]
      .filter(([name]) => action === undefined || name === action)
      .map(([name, { begun, ok, failed, cancelled }]) => [name, begun, ok, failed, cancelled])

  // Answers whether the report was handed over. A refusal by the budget, a report too long to pack
  // and a throwing `send` all end the same way: false, and one more suppressed.
  function report(payload: Fields, isPriority: boolean): boolean {
    const at = Date.now()
    const current = readContext()
    // An operation may outlast the attempt it began in. Its own context then stands alone, since
    // mixing in the current one would add facts of another attempt.
    const isSameAttempt = payload.attempt_id === undefined || payload.attempt_id === current.attempt_id
    // The budget is asked first, which spares the packing of refused reports; a report that then
    // proves too long has used its share all the same.
    const packed =
      budget.take(isPriority, at) &&
      packOperationReport({
        v: 2,
        ...(isSameAttempt && current),
        ...payload,
        at,
        trail: trail.slice(-REPORTED_TRAIL_LENGTH),
        counts: listTallies(payload.action),
        suppressed,
      })
    const isSent = packed ? quietly(() => (send(packed), true), false) : false
    if (!isSent) suppressed += 1
    return isSent
  }

  // Runs once per operation, from its timer. The operation stays pending, so its end is still
  // reported separately.
  function reportPending(id: number): void {
    const operation = pending.get(id)
    if (!operation) return
    const { action, startedAt, before, context, native } = operation
    const ms = count(Date.now() - startedAt)
    report({ ...context, kind: 'pending', id, action, ms, before, pending: operation.pending, native }, true)
  }

  function begin(name: string, state: unknown): Operation | undefined {
    if (!isOperation(name)) return undefined
    // Counted before the limit is checked, so `begun` also includes operations that got no record.
    tally(name, 'begun')
    if (pending.size >= MAX_PENDING) {
      suppressed += 1
      return undefined
    }
    const id = ++lastId
    const operation: Operation = {
      id,
      action: name,
      startedAt: Date.now(),
      before: sanitizeAudioObservationState(state),
      context: readContext(),
      timer: setTimeout(() => quietly(() => reportPending(id), undefined), PENDING_REPORT_MS),
      native: [],
      pending: null,
    }
    pending.set(id, operation)
    addStep(operation, 'begin')
    return operation
  }

  // Adds a call to its operation, to be reported with it. A call without a record is reported by
  // itself, and only if it failed.
  function native(record: AudioOperationRecord | undefined, call: NativeCallOutcome): void {
    const { method, queueMs, runMs, answer, failed } = call
    const operation = find(record)
    // A record that is no longer pending means its report has gone or was reset; such a late call
    // is dropped rather than reported as one without an operation.
    if (!isFollowed(method) || (record && !operation)) return
    if (retainsRecovery && failed) isRecovering = true
    // The shell's snapshot is looked for on the answer itself, then in its `data`; errors and
    // results are read alike.
    const { audioDiagnostic, data } = fieldsOf(answer)
    const entry = {
      method,
      queue: count(queueMs),
      ms: count(runMs),
      ok: !failed,
      ...(failed && { error: describeAudioOperationError(answer) }),
      ...filterSnapshot(audioDiagnostic ?? fieldsOf(data).audioDiagnostic),
    }
    if (operation) {
      operation.pending = null
      operation.native = keepTelling(operation.native, entry)
    } else if (failed) {
      report({ kind: 'native_operation', ...entry }, true)
    }
  }

  function finish(record: AudioOperationRecord | undefined, state: unknown, failure: unknown): void {
    const operation = find(record)
    if (!operation) return
    // Removed before anything is reported, so a second finish of the same record does nothing.
    pending.delete(operation.id)
    clearTimeout(operation.timer)

    const hasFailed = failure !== undefined && failure !== null
    const error = hasFailed ? describeAudioOperationError(failure) : undefined
    const isCancelled = error === 'user_cancelled'
    const { type } = fieldsOf(failure)
    // A cancelled operation has a tally of its own, but its trail step is 'failed' and its report
    // says ok: false.
    tally(operation.action, isCancelled ? 'cancelled' : hasFailed ? 'failed' : 'ok')
    addStep(operation, hasFailed ? 'failed' : 'ok')
    const isRecovery = isRecovering && !hasFailed
    if (retainsRecovery && hasFailed) isRecovering = true

    // An operation can succeed although one of its calls failed, and is then worth priority too.
    // The first failure always survives in the kept calls, so looking at those is enough.
    const hasNativeFailure = operation.native.some(({ ok }) => ok === false)
    const isSent = report(
      {
        kind: 'action',
        id: operation.id,
        action: operation.action,
        ...operation.context,
        ms: count(Date.now() - operation.startedAt),
        before: operation.before,
        after: sanitizeAudioObservationState(state),
        ok: !hasFailed,
        scope: 'command_return',
        ...(hasFailed && { error }),
        ...(hasFailed && TASK_ERROR_TYPES.includes(type as string) && { errorType: type }),
        native: operation.native,
      },
      isRecovery || (hasFailed && !isCancelled) || hasNativeFailure,
    )
    // Cleared only once the report is out; otherwise the next success tries again.
    if (isRecovery && isSent) isRecovering = false
  }

  // The shell's trail, time, suppressed count and pending value get names of their own, because
  // the report fills `trail`, `at`, `suppressed` and `pending` with the page's.
  function system(event: unknown): void {
    const {
      trail: nativeTrail,
      at: nativeAt,
      suppressed: nativeSuppressed,
      pending: nativePending,
      ...state
    } = filterSnapshot(event)
    const hasFailed = state.failed === true
    if (retainsRecovery && hasFailed) isRecovering = true
    const waiting = [...pending.values()].slice(0, MAX_LISTED_PENDING)
    report(
      {
        kind: 'native_state',
        ...state,
        nativeTrail,
        nativeAt,
        nativeSuppressed,
        nativePending,
        pending: waiting.map((operation) => ({
          id: operation.id,
          action: operation.action,
          pending: operation.pending,
        })),
        pendingCount: pending.size,
      },
      hasFailed || (retainsRecovery && USER_DECISIONS.includes(state.stage)),
    )
  }

  // Recording must not disturb the audio it watches, so errors end in `quietly`. If `begin` fails,
  // the caller gets undefined, which the other methods accept as a record.
  return {
    begin: (name, state) => quietly(() => begin(name, state), undefined),
    phase(record, method, phase) {
      const operation = find(record)
      if (operation && isFollowed(method)) operation.pending = { method, phase, at: Date.now() }
    },
    native: (record, call) => quietly(() => native(record, call), undefined),
    finish: (record, state, failure) => quietly(() => finish(record, state, failure), undefined),
    system: (event) => quietly(() => system(event), undefined),
    // `lastId` is kept on purpose. Records are found by id alone, so starting again at 1 would let
    // an old record finish a new operation.
    resetObservation() {
      for (const { timer } of pending.values()) clearTimeout(timer)
      pending.clear()
      tallies.clear()
      trail = []
      isRecovering = false
    },
  }
}
