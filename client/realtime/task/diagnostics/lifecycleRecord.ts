/*
 * Builds the record of one start or stop from its stage times, a filtered context and extra
 * fields. A timeline begins in 'preflight' and has one current stage: `enter` charges the time
 * passed to the stage being left, and `finish` charges the rest to the last one. `finish` then
 * merges context, fixed fields, stage times and extras in that order, so a later group wins over
 * an earlier one. The caller passes in every clock reading, and all must come from the same clock.
 */
import type { DiagnosticFields } from '@/core/diagnostics'

/**
 * Gives both the type and the list that the observer checks at run time. Each name also becomes
 * part of a field name, so renaming one renames a reported field.
 */
export const TASK_LIFECYCLE_STAGES = [
  'preflight',
  'ios_reconcile',
  'device_prepare',
  'ios_broadcast',
  'audio_validate',
  'catalog_refresh',
  'launch_resolve',
  'feature_flags',
  'ws_connect',
  'start_response',
  'audio_capture',
  'speaker_edits',
  'stop_response',
  'ws_close',
  'rest_stop',
  'local_cleanup',
] as const
export type TaskLifecycleStage = (typeof TASK_LIFECYCLE_STAGES)[number]

export type TaskLifecycleOperation = 'start' | 'stop'
export type TaskLifecycleOutcome = 'success' | 'failed' | 'timeout' | 'not_started' | 'abandoned'

/**
 * A context value under a key that is not listed here never reaches the record.
 */
export const TASK_LIFECYCLE_CONTEXT_KEYS = [
  'attempt_id',
  'runtime_id',
  'product_version',
  'web_build',
  'native_build',
  'arms_session_id',
  'posthog_session_id',
  'diagnostic_version',
  'observation_limited',
  'connection_generation',
  'region',
  'platform',
  'app_version',
  'app_version_code',
  'web_build_version',
  'web_version',
  'requested_model',
  'resolved_model',
  'audio_source',
  'audio_pipeline',
  'mode',
  'account_type',
  'task_id',
  'client_connection_id',
  'page_hidden',
  'is_online',
] as const

export const OBSERVATION_TIMEOUT_MS = 60000
const MAX_CONTEXT_TEXT = 96

/**
 * Undefined, objects, NaN and infinities fail. `Number.isFinite` does not convert its argument, so
 * only real numbers pass it.
 */
function isReportable(value: unknown): boolean {
  return value === null || typeof value === 'boolean' || typeof value === 'string' || Number.isFinite(value)
}

/** The part of the store's context that a record may carry. */
function pickContext(context: DiagnosticFields): DiagnosticFields {
  const picked: DiagnosticFields = {}
  for (const key of TASK_LIFECYCLE_CONTEXT_KEYS) {
    const value = context[key]
    // A skipped key is absent from the result, so it cannot overwrite an earlier reading.
    if (!isReportable(value)) continue
    picked[key] = typeof value === 'string' ? value.slice(0, MAX_CONTEXT_TEXT) : value
  }
  return picked
}

/** One start or stop on its way, with the time that it spent in each stage. */
export function createLifecycleTimeline(operation: TaskLifecycleOperation, index: number, startedAt: number) {
  // Only dates the record. Durations come from the readings passed in, so a change of the system
  // clock does not distort them.
  const wallClockStart = Date.now()
  const stageTimes = new Map<TaskLifecycleStage, number>()
  const extras: DiagnosticFields = {}
  let context: DiagnosticFields = {}
  let stage: TaskLifecycleStage = 'preflight'
  let stageSince = startedAt

  function closeStage(now: number): void {
    // A stage that is entered again adds up: 100 ms and later 50 ms give 150.
    stageTimes.set(stage, (stageTimes.get(stage) ?? 0) + now - stageSince)
    stageSince = now
  }

  return {
    enter(next: TaskLifecycleStage, now: number): void {
      // Repeating the current stage neither splits nor resets its time.
      if (next === stage) return
      closeStage(now)
      stage = next
    },
    /** Later readings fill in what was missing; another attempt's are not ours. */
    refreshContext(latest: DiagnosticFields): void {
      // The reading is refused only when both sides name an attempt and the names differ; a
      // missing id on either side lets it through.
      if (context.attempt_id && latest.attempt_id && latest.attempt_id !== context.attempt_id) return
      for (const [key, value] of Object.entries(pickContext(latest))) {
        // The requested model is fixed once it has a non-empty value. For the other keys the
        // latest value wins, except that null never replaces what is there.
        const isFixed = key === 'requested_model' && context[key]
        if (isFixed || (value === null && key in context)) continue
        context[key] = value
      }
    },
    add(fields: DiagnosticFields | undefined): void {
      Object.assign(extras, fields)
    },
    finish(outcome: TaskLifecycleOutcome, runtimeId: string, now: number): DiagnosticFields {
      closeStage(now)
      // Each stage is rounded by itself, so the sum can differ slightly from `duration_ms`: two
      // stages of 10.5 ms give 11 and 11, but 21 in total.
      const times = [...stageTimes].map(([name, ms]) => [`stage_${name}_ms`, Math.round(ms)])
      return {
        ...context,
        lifecycle_schema_version: 1,
        operation,
        operation_id: `${runtimeId}-${operation}-${index}`,
        operation_index: index,
        operation_started_at_ms: wallClockStart,
        outcome,
        duration_ms: Math.round(now - startedAt),
        terminal_stage: stage,
        rest_fallback: stageTimes.has('rest_stop'),
        observation_timeout_ms: OBSERVATION_TIMEOUT_MS,
        ...Object.fromEntries(times),
        ...extras,
      }
    },
  }
}

export type LifecycleTimeline = ReturnType<typeof createLifecycleTimeline>
