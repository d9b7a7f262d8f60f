/*
 * Turns three running counts into a phase and hands out a snapshot when that phase is new. An
 * attempt starts with begin, frames are reported through count, and sample has to be called
 * regularly, because gaps are noticed only there.
 */
import { fieldsOf } from '@shared/util/record'
import type { ProgressPhase, WorkerProgressSnapshot } from './workerMessages'

const GAP_MS = 15000
const MAX_SNAPSHOTS = 20

type Stage = 'capture' | 'output' | 'uplink'
const STAGES: readonly Stage[] = ['capture', 'output', 'uplink']

const zero = (): Record<Stage, number> => ({ capture: 0, output: 0, uplink: 0 })
const textOf = (value: unknown): string | null => (typeof value === 'string' && value ? value : null)

/** Counts frames through the worker and says so, briefly, when a stage stops or moves again. */
export function createWorkerProgressSampler() {
  let attemptId: string | null = null
  let runtimeId: string | null = null
  let counts = zero()
  let seen = zero()
  let movedAt = zero()
  let begunAt = 0
  let lastPhase: ProgressPhase | null = null
  let produced = 0

  function phaseAt(now: number, isActive: boolean): ProgressPhase {
    const stands = (stage: Stage): boolean => now - movedAt[stage] >= GAP_MS
    if (!isActive) return 'inactive'
    // The earliest standing stage is named, since later ones may stand only for want of input. For
    // the same reason output and uplink gaps need a count in the stage before them.
    if (stands('capture')) return 'capture_gap'
    if (counts.capture > 0 && stands('output')) return 'output_gap'
    if (counts.output > 0 && stands('uplink')) return 'uplink_gap'
    return counts.uplink > 0 ? 'uplink_observed' : 'waiting'
  }

  return {
    begin(context: unknown, now: number): void {
      const ids = fieldsOf(context)
      attemptId = textOf(ids.attempt_id)
      runtimeId = textOf(ids.runtime_id)
      counts = zero()
      seen = zero()
      movedAt = { capture: now, output: now, uplink: now }
      begunAt = now
      // The number of snapshots produced is not reset, so the limit of 20 spans all attempts of
      // one sampler.
      lastPhase = null
    },
    count(stage: Stage): void {
      counts[stage] += 1
    },
    /** A snapshot when the phase has changed since the last one. */
    sample(now: number, isActive: boolean): WorkerProgressSnapshot | null {
      // Without both ids, as before begin, there is nothing to attribute a snapshot to.
      if (!attemptId || !runtimeId || produced >= MAX_SNAPSHOTS) return null
      // A stage counts as moved at the sample that sees its new count, not at the frame itself.
      for (const stage of STAGES) if (counts[stage] !== seen[stage]) movedAt[stage] = now
      seen = { ...counts }
      const phase = phaseAt(now, isActive)
      if (phase === lastPhase) return null
      lastPhase = phase
      produced += 1
      return {
        attempt_id: attemptId,
        runtime_id: runtimeId,
        owner: 'worker',
        phase,
        ...counts,
        age_ms: Math.max(0, now - begunAt),
      }
    },
  }
}
