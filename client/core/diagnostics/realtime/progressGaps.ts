/**
 * Counts what passes each stage of the realtime pipeline and finds the stage that stopped moving while
 * the one before it still did.
 */
import type { RealtimeStage } from '../types'

export const GAP_THRESHOLD_MS = 15_000

export interface PipelineSituation {
  captureExpected: boolean
  pipelineOwner: unknown
  pageVisible: boolean
}

export interface GapChange {
  event: 'progress_gap' | 'progress_resumed'
  boundary: RealtimeStage
}

export interface ProgressGaps {
  progress(stage: RealtimeStage): void
  check(nowMs: number, situation: PipelineSituation): GapChange | null
  counts(): Record<RealtimeStage, number>
}

/** Worker and phone extension watch their own capture side and report it as external progress. */
const SELF_WATCHING_OWNERS: readonly unknown[] = ['extension', 'stable_v1']

const isDisplayStage = (stage: RealtimeStage): boolean => stage === 'applied' || stage === 'rendered'

export function createProgressGaps(startedAt: number): ProgressGaps {
  const count: Record<RealtimeStage, number> = {
    capture: 0,
    output: 0,
    uplink: 0,
    received: 0,
    applied: 0,
    rendered: 0,
  }
  // The counts at the last check; a stage has moved when its count differs from the one here.
  const seen = { ...count }
  const movedAt: Partial<Record<RealtimeStage, number>> = {}
  // How much had been received when text was last applied, and in the next line how much applied
  // when it was last rendered. A higher count now means that something is still outstanding.
  let receivedWhenApplied = 0
  let appliedWhenRendered = 0
  let unappliedSince: number | null = null
  let unrenderedSince: number | null = null
  let gap: { stage: RealtimeStage; count: number } | null = null

  // `progress` knows no clock, so a movement gets the time of the check that discovers it. The
  // times are therefore as coarse as the interval between checks.
  function noteMovement(nowMs: number): void {
    for (const stage of Object.keys(count) as RealtimeStage[]) {
      if (count[stage] === seen[stage]) continue
      seen[stage] = count[stage]
      movedAt[stage] = nowMs
    }
  }

  // A stage that never moved is measured from the start of the attempt, which gives it the full 15
  // s to begin.
  const isStill = (stage: RealtimeStage, nowMs: number): boolean =>
    nowMs - (movedAt[stage] ?? startedAt) >= GAP_THRESHOLD_MS

  // Asked from the front of the pipeline: when capture stands still, the stages behind it soon do
  // too, and the first one is the cause worth naming.
  function findCaptureGap(nowMs: number): RealtimeStage | null {
    if (isStill('capture', nowMs)) return 'capture'
    if (movedAt.capture !== undefined && isStill('output', nowMs)) return 'output'
    if (movedAt.output !== undefined && isStill('uplink', nowMs)) return 'uplink'
    return null
  }

  // Silence alone is no gap here, since there may be nothing to show. The clock starts at the
  // first check that finds something outstanding: seen at 5 s, it is a gap at 20 s. While the page
  // is hidden the clock for rendering is cleared, so drawing gets a fresh 15 s afterwards; the one
  // for applying runs on.
  function findDisplayGap(nowMs: number, pageVisible: boolean): RealtimeStage | null {
    unappliedSince = count.received > receivedWhenApplied ? (unappliedSince ?? nowMs) : null
    unrenderedSince = pageVisible && count.applied > appliedWhenRendered ? (unrenderedSince ?? nowMs) : null
    if (!pageVisible) return null
    if (unappliedSince !== null && nowMs - unappliedSince >= GAP_THRESHOLD_MS) return 'applied'
    if (unrenderedSince !== null && nowMs - unrenderedSince >= GAP_THRESHOLD_MS) return 'rendered'
    return null
  }

  return {
    progress(stage) {
      count[stage] = Math.min(count[stage] + 1, Number.MAX_SAFE_INTEGER)
      // One application settles all that was received before it, so the two stages need not match
      // one to one.
      if (stage === 'applied') {
        receivedWhenApplied = count.received
        unappliedSince = null
      }
      if (stage === 'rendered') {
        appliedWhenRendered = count.applied
        unrenderedSince = null
      }
    },

    check(nowMs, { captureExpected, pipelineOwner, pageVisible }) {
      noteMovement(nowMs)
      const captureWatched = captureExpected && !SELF_WATCHING_OWNERS.includes(pipelineOwner)
      // Movement must be noted before this line, or stages would be judged by old times. A display
      // gap takes precedence over one on the capture side.
      const found = findDisplayGap(nowMs, pageVisible) ?? (captureWatched ? findCaptureGap(nowMs) : null)
      // Reports changes only: the same gap again, or still none, gives null. If another stage is
      // found instead, that is a new gap, and the former one gets no `progress_resumed`.
      if (found === (gap?.stage ?? null)) return null

      if (found) {
        // The count at discovery is kept so that the end can be proven by a higher one.
        gap = { stage: found, count: count[found] }
        return { event: 'progress_gap', boundary: found }
      }
      // A gap that merely can't be seen any more (page hidden, capture off) has not ended.
      const ended = gap!
      const watched = isDisplayStage(ended.stage) ? pageVisible : captureWatched
      if (!watched || count[ended.stage] <= ended.count) return null
      gap = null
      return { event: 'progress_resumed', boundary: ended.stage }
    },

    // A copy, so that a report already handed out does not change with later progress.
    counts: () => ({ ...count }),
  }
}
