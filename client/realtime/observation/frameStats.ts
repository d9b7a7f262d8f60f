/** Counters over the frames of one source: how many, how many repeated, how late and how bunched. */
import { PCM_BYTES_PER_MS, hashPcmFrame, type FrameFingerprint } from './fingerprint'

/**
 * Only the last 256 fingerprints are kept, so sound that repeats from further back counts as new.
 * With frames of 2048 samples (4096 bytes, 128 ms) that reaches back about 33 seconds.
 */
const AUDIO_FRAME_STATS_RECENT = 256

/** The part of a captured frame's metadata that the measurements read. */
export interface ObservedFrameMeta {
  source?: string
  captureMode?: string
  captureSequence?: number
  captureAudioTimeMs?: number | null
  callbackAtMs?: number
  audioContextState?: string | null
}

export interface AudioFrameStatsSnapshot {
  frames: number
  bytes: number
  nonSilentFrames: number
  adjacentDuplicateFrames: number
  period2DuplicateFrames: number
  recentDuplicateFrames: number
  maxRepeatLagFrames: number
  sequenceGapFrames: number
  sequenceRegressionCount: number
  maxCallbackGapMs: number
  maxDeliveryDelayMs: number
  burstFrames: number
}

/**
 * Maxima cannot be added: sources with gaps of 20 and 50 ms had a longest gap of 50, not 70.
 */
const LARGEST_WINS = ['maxRepeatLagFrames', 'maxCallbackGapMs', 'maxDeliveryDelayMs'] as const

export function emptyFrameStats(): AudioFrameStatsSnapshot {
  return {
    frames: 0,
    bytes: 0,
    nonSilentFrames: 0,
    adjacentDuplicateFrames: 0,
    period2DuplicateFrames: 0,
    recentDuplicateFrames: 0,
    maxRepeatLagFrames: 0,
    sequenceGapFrames: 0,
    sequenceRegressionCount: 0,
    maxCallbackGapMs: 0,
    maxDeliveryDelayMs: 0,
    burstFrames: 0,
  }
}

export function mergeFrameStats(
  one: AudioFrameStatsSnapshot,
  other: AudioFrameStatsSnapshot,
): AudioFrameStatsSnapshot {
  const merged = { ...one }
  // Adds up every field first, the maxima included; the next loop overwrites those from the two
  // inputs. A new counter is therefore summed unless it is listed in LARGEST_WINS.
  for (const key of Object.keys(other) as (keyof AudioFrameStatsSnapshot)[]) merged[key] += other[key]
  for (const key of LARGEST_WINS) merged[key] = Math.max(one[key], other[key])
  return merged
}

/** Whether a frame came so soon after the one before that the two were delivered in one bunch. */
export function isBurst(gapMs: number, previousAudioMs: number): boolean {
  // After a frame of 128 ms, a gap below 32 ms is a burst. The floor of 1 ms lets a gap of 0 count
  // even when the frame before was empty.
  return gapMs < Math.max(1, previousAudioMs / 4)
}

/** How much longer than the recording itself the way to the page took; null without both clocks. */
export function deliveryDelay(
  callbackGapMs: number,
  previousAudioTime: number | null | undefined,
  audioTime: number | null | undefined,
): number | null {
  if (previousAudioTime == null || audioTime == null) return null
  // A gap of 3000 ms in which the recording moved on by 384 ms gives 2616. A recording clock that
  // steps back counts as no progress, so it cannot inflate the delay.
  return Math.max(0, callbackGapMs - Math.max(0, audioTime - previousAudioTime))
}

const sameAudio = (one: FrameFingerprint | undefined, other: FrameFingerprint): boolean =>
  one !== undefined && one.hashA === other.hashA && one.hashB === other.hashB

export class AudioFrameStats {
  private readonly stats = emptyFrameStats()
  private readonly recent: FrameFingerprint[] = []
  private lastMeta: ObservedFrameMeta | null = null
  private lastAudioMs = 0

  record(samples: Int16Array, meta?: ObservedFrameMeta | null): void {
    const fingerprint = hashPcmFrame(samples)
    this.stats.frames += 1
    this.stats.bytes += samples.byteLength
    // Must run before the push below, or each frame would find itself as its own repeat. Silent
    // frames skip the counting but still enter the history, so they lengthen the lag between two
    // equal sounds.
    if (fingerprint.nonSilent) this.countRepeats(fingerprint)
    if (meta) this.countDelivery(meta, samples.byteLength / PCM_BYTES_PER_MS)
    this.recent.push(fingerprint)
    if (this.recent.length > AUDIO_FRAME_STATS_RECENT) this.recent.shift()
  }

  snapshot(): AudioFrameStatsSnapshot {
    return { ...this.stats }
  }

  private countRepeats(fingerprint: FrameFingerprint): void {
    const { stats, recent } = this
    stats.nonSilentFrames += 1
    if (sameAudio(recent.at(-1), fingerprint)) stats.adjacentDuplicateFrames += 1
    if (sameAudio(recent.at(-2), fingerprint)) stats.period2DuplicateFrames += 1
    // The nearest match decides the lag: with 500, 500, 600 in the history, a new 500 matches
    // position 1 and gives 3 - 1 = 2.
    const position = recent.findLastIndex((known) => sameAudio(known, fingerprint))
    if (position < 0) return
    stats.recentDuplicateFrames += 1
    stats.maxRepeatLagFrames = Math.max(stats.maxRepeatLagFrames, recent.length - position)
  }

  private countDelivery(meta: ObservedFrameMeta, audioMs: number): void {
    const { stats, lastMeta: last } = this
    if (last?.captureSequence !== undefined && meta.captureSequence !== undefined) {
      const step = meta.captureSequence - last.captureSequence
      // From 2 to 5 the step is 3, so two frames are missing. A repeated number is a step of 0 and
      // counts as a regression below.
      if (step > 1) stats.sequenceGapFrames += step - 1
      if (step <= 0) stats.sequenceRegressionCount += 1
    }
    if (last?.callbackAtMs !== undefined && meta.callbackAtMs !== undefined) {
      const gap = Math.max(0, meta.callbackAtMs - last.callbackAtMs)
      stats.maxCallbackGapMs = Math.max(stats.maxCallbackGapMs, gap)
      // The frame before sets the measure, so lastAudioMs may change only after this comparison.
      if (isBurst(gap, this.lastAudioMs)) stats.burstFrames += 1
      const delay = deliveryDelay(gap, last.captureAudioTimeMs, meta.captureAudioTimeMs) ?? 0
      stats.maxDeliveryDelayMs = Math.max(stats.maxDeliveryDelayMs, delay)
    }
    // A copy, so a caller that reuses its object cannot change the values the next frame is
    // compared with. Frames recorded without metadata leave it as it was.
    this.lastMeta = { ...meta }
    this.lastAudioMs = audioMs
  }
}
