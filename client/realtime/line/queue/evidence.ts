/*
 * Condenses a stream of queue samples into occasional records that tell how a backlog begins,
 * lasts, loses sound and ends. Between `begin` and `end`, each sample first updates the calm
 * period and the short history, and then leads to at most one record. One state object holds what
 * belongs to an epoch, and `begin` replaces it whole. Records of the same group are kept apart in
 * time, and those withheld are counted in the next one written.
 */
import type { UplinkEvidenceSample, UplinkGate } from './gauge'

export type UplinkEvidenceKind =
  | 'backlog'
  | 'recovered'
  | 'ongoing'
  | 'health'
  | 'drop_before_cleanup'
  | 'end'

/** A compact record of a stall or a backlog, for monitoring. */
export interface UplinkEvidence {
  schema: 1
  kind: UplinkEvidenceKind
  /** Counts the times evidence was begun. */
  epoch: number
  /** Counts the stalls within the epoch. */
  episode: number
  /**
   * Wall clock at the time of writing, whereas `at` in a sample is on the queue's clock.
   */
  at: number
  /** Records withheld since the last one because they came too close together. */
  suppressed: number
  /**
   * The sample that opened the latest episode; it stays after recovery, until another episode or
   * epoch begins.
   */
  origin: UplinkEvidenceSample | null
  firstDrop: UplinkEvidenceSample | null
  samples: UplinkEvidenceSample[]
}

const KEPT_SAMPLES = 8
const SAMPLE_SPACING_MS = 1000
const EPISODE_BACKLOG_MS = 1000
/**
 * Lower than the backlog that opens an episode, so a queue that hovers around 1000 ms does not end
 * and reopen it again and again.
 */
const HEALTHY_BACKLOG_MS = 750
const HEALTHY_HOLD_MS = 2000
const RECORD_SPACING_MS = 10000
const HEALTH_INTERVAL_MS = 60000
const FLOWING_GATES: ReadonlySet<UplinkGate> = new Set<UplinkGate>(['sent', 'pacing'])

type SpacingGroup = 'health' | 'drop' | 'recovered' | 'backlog'
const SPACING_GROUPS: Record<Exclude<UplinkEvidenceKind, 'end'>, SpacingGroup> = {
  health: 'health',
  drop_before_cleanup: 'drop',
  recovered: 'recovered',
  backlog: 'backlog',
  ongoing: 'backlog',
}

/** Everything that `begin` forgets. */
function freshEpoch() {
  return {
    episode: 0,
    isStalled: false,
    origin: null as UplinkEvidenceSample | null,
    firstDrop: null as UplinkEvidenceSample | null,
    samples: [] as UplinkEvidenceSample[],
    healthy: null as { since: number; sent: number } | null,
    suppressed: 0,
    writtenAt: {} as Partial<Record<SpacingGroup, number>>,
  }
}

/** Turns pictures of the queue into few records: when a stall begins, lasts, loses sound and ends. */
export function createUplinkEvidence(onRecord: (evidence: UplinkEvidence) => void) {
  let isEnabled = false
  let epoch = 0
  let state = freshEpoch()

  function sinceWritten(group: SpacingGroup, at: number): number {
    return at - (state.writtenAt[group] ?? Number.NEGATIVE_INFINITY)
  }

  function write(kind: UplinkEvidenceKind, sample: UplinkEvidenceSample): void {
    if (kind !== 'end') {
      const group = SPACING_GROUPS[kind]
      // Health has its own, longer interval, which the caller checks. A withheld record leaves
      // `writtenAt` alone, so the ten seconds run from the last one written.
      if (kind !== 'health' && sinceWritten(group, sample.at) < RECORD_SPACING_MS) {
        state.suppressed += 1
        return
      }
      state.writtenAt[group] = sample.at
    }
    const { episode, suppressed, origin, firstDrop } = state
    // The sample may already be in the history, or may have come too soon to be kept; either way
    // it appears once, as the last of eight at most.
    const samples = [...state.samples.filter((kept) => kept !== sample), sample].slice(-KEPT_SAMPLES)
    state.suppressed = 0
    try {
      onRecord({ schema: 1, kind, epoch, episode, at: Date.now(), suppressed, origin, firstDrop, samples })
    } catch (error) {
      console.debug('[AudioUplink] evidence listener failed:', error)
    }
  }

  function openEpisode(sample: UplinkEvidenceSample): void {
    state.isStalled = true
    state.episode += 1
    state.origin = sample
    state.firstDrop = null
  }

  function noteHealth(sample: UplinkEvidenceSample): void {
    if (sample.queue > HEALTHY_BACKLOG_MS || !FLOWING_GATES.has(sample.gate)) state.healthy = null
    else state.healthy ??= { since: sample.at, sent: sample.sent }
  }

  function keep(sample: UplinkEvidenceSample, dropped: boolean): void {
    const last = state.samples.at(-1)
    if (last && !dropped && sample.at - last.at < SAMPLE_SPACING_MS) return
    state.samples.push(sample)
    if (state.samples.length > KEPT_SAMPLES) state.samples.shift()
  }

  function hasRecovered(sample: UplinkEvidenceSample): boolean {
    const { healthy } = state
    // Time alone is not enough: audio must have left since the calm began.
    return healthy !== null && sample.at - healthy.since >= HEALTHY_HOLD_MS && sample.sent > healthy.sent
  }

  function sample(current: UplinkEvidenceSample, dropped = false): void {
    if (!isEnabled) return
    noteHealth(current)
    keep(current, dropped)
    if (dropped) {
      if (!state.isStalled) openEpisode(current)
      state.firstDrop ??= current
      write('drop_before_cleanup', current)
    } else if (!state.isStalled && current.queue >= EPISODE_BACKLOG_MS) {
      openEpisode(current)
      write('backlog', current)
    } else if (state.isStalled && hasRecovered(current)) {
      // The episode closes even if its record is withheld.
      state.isStalled = false
      write('recovered', current)
    } else if (state.isStalled && sinceWritten('backlog', current.at) >= RECORD_SPACING_MS) {
      // This can be the first record of an episode: with a backlog written at 0, a stall that
      // opens at 4000 is withheld and shows up here from 10000 on.
      write('ongoing', current)
    } else if (!state.isStalled && sinceWritten('health', current.at) >= HEALTH_INTERVAL_MS) {
      write('health', current)
    }
  }

  return {
    isEnabled: (): boolean => isEnabled,
    begin(): void {
      isEnabled = true
      epoch += 1
      state = freshEpoch()
    },
    sample,
    end(last: UplinkEvidenceSample): void {
      if (!isEnabled) return
      write('end', last)
      isEnabled = false
      state.samples = []
    },
  }
}
