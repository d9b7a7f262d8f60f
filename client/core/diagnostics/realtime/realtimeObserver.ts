/**
 * Follows each start or resume of a live task through the stages of the pipeline and reports, rarely,
 * where sound or text stopped moving.
 */
import { fieldsOf } from '@shared/util/record'
import { describeContextChanges, filterObservationContext } from './observationContext'
import { type ObservationRateLimiter, realtimeObservationBudget } from './observationLimiter'
import { randomBase36 } from '../page'
import { createProgressGaps, GAP_THRESHOLD_MS, type ProgressGaps } from './progressGaps'
import { quietly } from '../quietly'
import type { DiagnosticFields, ObservationCause, ObservationContext, RealtimeObserver } from '../types'

const MAX_ATTEMPTS = 100
/**
 * The trail keeps the last 12 steps, and an event carries the last 8 of them.
 */
const TRAIL_LENGTH = 12
const REPORTED_TRAIL_LENGTH = 8
const DIAGNOSTIC_VERSION = 3
const STEP_WORD = /^[a-z_]{1,48}$/
const STATE_WORD = /^[a-z_]{1,32}$/
const CAUSES: readonly unknown[] = ['user', 'system', 'automatic']

/**
 * Doubles as the list of accepted sources: a snapshot whose owner has no entry here is dropped.
 */
const EXTERNAL_INPUTS: Record<string, string> = {
  worker: 'worker_pcm_ingress',
  extension: 'extension_capture',
}
const EXTERNAL_PHASES: readonly unknown[] = [
  'waiting',
  'inactive',
  'capture_gap',
  'output_gap',
  'uplink_gap',
  'uplink_observed',
]
const EXTERNAL_COUNTS = ['capture', 'output', 'uplink', 'age_ms']

interface Attempt {
  id: string
  operation: string
  startedAt: number
  open: boolean
  gaps: ProgressGaps
  trail: [number, string, string, ObservationCause][]
  /**
   * The last gap phase an outside source reported and has not yet recovered from; null when there
   * is none.
   */
  externalGap: string | null
}

export interface RealtimeObserverOptions {
  now?: () => number
  random?: () => number
  budget?: ObservationRateLimiter
}

export function createRealtimeDiagnostics(options: RealtimeObserverOptions = {}): RealtimeObserver {
  const { now = Date.now, random = Math.random, budget = realtimeObservationBudget } = options
  const runtimeId = `rt_${now().toString(36)}_${randomBase36(10, random)}`
  let readContext = (): ObservationContext => ({})
  let emitRecord = (_record: DiagnosticFields): void => {}
  let owner: string | undefined
  let attempt: Attempt | null = null
  // Counts refused attempts too, and `reset` leaves it alone, so the limit holds for the life of
  // the observer and not per owner.
  let attemptCount = 0
  let remembered: DiagnosticFields = {}
  let connectionGeneration = 0
  let staleTaskId: unknown

  function reset(): void {
    attempt = null
    remembered = {}
    staleTaskId = undefined
  }

  function addStep(step: string, state: string, cause: ObservationCause): void {
    if (!attempt) return
    // The clock may be set back during an attempt; the offset then stays at 0 instead of turning
    // negative.
    attempt.trail.push([Math.max(0, now() - attempt.startedAt), step, state, cause])
    if (attempt.trail.length > TRAIL_LENGTH) attempt.trail.shift()
  }

  // Must run before `remembered` takes over the fresh facts, as it compares the two. When the
  // pipeline changes hands the old id is forgotten, so even the same connection id counts as a new
  // generation: `wsc_1` under `legacy` and then under `stable_v1` gives 1 and 2.
  function followConnection(fresh: DiagnosticFields): void {
    if (remembered.pipeline_owner && fresh.pipeline_owner !== remembered.pipeline_owner) {
      delete remembered.client_connection_id
    }
    const id = fresh.client_connection_id
    if (id !== undefined && id !== remembered.client_connection_id) connectionGeneration += 1
  }

  function refreshContext(): DiagnosticFields {
    const given = readContext()
    // Comes before the filtering, because attempt, remembered facts and stale task all belong to
    // the former owner and must not colour the context of the new one.
    if (given.owner !== owner) {
      reset()
      owner = given.owner
    }
    const fresh = filterObservationContext(given, staleTaskId)
    followConnection(fresh)
    // During an attempt a fact that is missing this time keeps its last value, and changes go into
    // the trail before they are merged, while the difference can still be seen. Without an attempt
    // the fresh facts simply replace the old ones.
    if (attempt) {
      for (const [step, state] of describeContextChanges(remembered, fresh)) addStep(step, state, 'system')
      remembered = { ...remembered, ...fresh }
    } else {
      remembered = fresh
    }
    return {
      ...remembered,
      runtime_id: runtimeId,
      diagnostic_version: DIAGNOSTIC_VERSION,
      observation_limited: attemptCount > MAX_ATTEMPTS,
      connection_generation: connectionGeneration,
      ...(attempt ? { attempt_id: attempt.id, occurred_at_ms: attempt.startedAt } : {}),
    }
  }

  function emit(event: string, fields: DiagnosticFields, priority = false): void {
    const context = refreshContext()
    // Reading the context may have ended the attempt through a change of owner, so this is asked
    // afterwards. The budget comes last: `take` counts what it grants, and an event without an
    // attempt should use up nothing.
    if (!attempt || !budget.take(priority, now())) return
    emitRecord({
      schema: 1,
      ...context,
      event,
      at_ms: now(),
      ...fields,
      trail: attempt.trail.slice(-REPORTED_TRAIL_LENGTH),
      suppressed: budget.suppressed,
    })
  }

  function begin(operation: string, attemptId?: string): string | undefined {
    attemptCount += 1
    // Dropped before the refresh, so that the facts are replaced instead of merged and the old
    // attempt's trail gets no more steps. An attempt that is still open is given up without an
    // outcome.
    attempt = null
    refreshContext()
    if (attemptCount > MAX_ATTEMPTS) return undefined
    if (operation === 'start') {
      // The store still names the previous task until the service has named the new one.
      staleTaskId = readContext().task_id ?? undefined
      // The filter merely leaves the stale number out of the fresh facts. Merging would keep the
      // one remembered from before, so it has to go here.
      delete remembered.task_id
    }
    const id = attemptId ?? `${runtimeId}-${attemptCount}`
    const startedAt = now()
    const gaps = createProgressGaps(startedAt)
    attempt = { id, operation, startedAt, open: true, gaps, trail: [], externalGap: null }
    addStep(operation, 'begin', 'system')
    // Guarded on its own: if reading or emitting fails here, the attempt exists all the same and
    // the caller still gets its id.
    quietly(() => emit('attempt_begin', { operation }), undefined)
    return id
  }

  function tick(): void {
    if (!attempt) return
    // May end the attempt when the owner has changed, which is why `attempt` is tested again
    // below.
    const context = refreshContext()
    const change = attempt?.gaps.check(now(), {
      captureExpected: context.capture_expected === true,
      pipelineOwner: context.pipeline_owner,
      pageVisible: context.page_hidden !== true,
    })
    if (!attempt || !change) return
    const progress = attempt.gaps.counts()
    const { event, boundary } = change
    emit(event, { boundary, scope: 'observed_progress', progress, gap_threshold_ms: GAP_THRESHOLD_MS }, true)
  }

  function externalProgress(snapshot: unknown): void {
    const { attempt_id, runtime_id, owner: source, phase, ...rest } = fieldsOf(snapshot)
    // Snapshots arrive from outside and may be late. Both ids must match, so that progress of an
    // earlier attempt or of another observer is not credited to this one.
    if (!attempt || attempt_id !== attempt.id || runtime_id !== runtimeId) return
    if (typeof source !== 'string' || !Object.hasOwn(EXTERNAL_INPUTS, source)) return
    if (typeof phase !== 'string' || !EXTERNAL_PHASES.includes(phase)) return

    const isGap = phase.endsWith('_gap')
    // `uplink_observed` is a recovery only if a gap was noted before. After `uplink_gap` it is
    // reported with `recovery_of: 'uplink_gap'` as a priority event; a second one in a row is an
    // ordinary event without that field.
    const recoveryOf = phase === 'uplink_observed' ? attempt.externalGap : null
    if (isGap) attempt.externalGap = phase
    if (recoveryOf) attempt.externalGap = null
    // Counts that are negative, fractional or missing are left out rather than reported as 0:
    // capture 4 with output -1 gives `capture` alone.
    const progress = Object.fromEntries(
      EXTERNAL_COUNTS.map((name) => [name, rest[name]]).filter(
        ([, count]) => Number.isSafeInteger(count) && Number(count) >= 0,
      ),
    )
    emit(
      'pipeline_progress',
      {
        owner: source,
        phase,
        progress,
        input_boundary: EXTERNAL_INPUTS[source],
        ...(recoveryOf ? { recovery_of: recoveryOf } : {}),
      },
      isGap || recoveryOf !== null,
    )
  }

  return {
    configure(provider, emitter) {
      readContext = provider
      emitRecord = emitter
    },
    context: () => quietly(refreshContext, {}),
    begin: (operation, attemptId) => quietly(() => begin(operation, attemptId), undefined),
    finish(attemptId, outcome) {
      if (!attempt?.open || attempt.id !== attemptId) return
      // Closed but not discarded: until another attempt begins or the owner changes, `tick` goes
      // on looking for gaps and steps are still added.
      attempt.open = false
      addStep(attempt.operation, outcome, 'system')
    },
    ensureResumeAttempt: () =>
      quietly(() => {
        // Read first, since this may discard an attempt of another owner that would otherwise be
        // returned as the open one.
        const { task_status, task_id } = refreshContext()
        if (attempt?.open) return attempt.id
        return task_status === 'paused' && task_id !== undefined ? begin('resume') : undefined
      }, undefined),
    note(step, state, cause = 'user') {
      // Keeps free text out of the trail: a step or state that is not made of lower-case letters
      // and underscores is ignored.
      if (!STEP_WORD.test(step) || !STATE_WORD.test(state)) return
      addStep(step, state, CAUSES.includes(cause) ? cause : 'system')
    },
    progress(stage) {
      // Just raises a counter; whether anything stands still is worked out in `tick`.
      attempt?.gaps.progress(stage)
    },
    tick: () => quietly(tick, undefined),
    externalProgress: (snapshot) => quietly(() => externalProgress(snapshot), undefined),
    reset,
  }
}

/** The one observer of the page; worker and phone extension reach it through their snapshots. */
export const realtimeObservation = createRealtimeDiagnostics()
