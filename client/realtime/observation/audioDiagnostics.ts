/**
 * Audio diagnostic reports to the interpretation service: counters of capture, output and uplink and
 * a running fingerprint of every byte sent, so that the service can tell where audio was lost.
 */
import {
  HASH_A_START,
  HASH_B_START,
  PCM_BYTES_PER_MS,
  mixBytes,
  randomSeed,
  type HashPair,
} from './fingerprint'
import {
  AudioFrameStats,
  emptyFrameStats,
  isBurst,
  mergeFrameStats,
  type ObservedFrameMeta,
} from './frameStats'
import { createPageActivity } from './pageActivity'

const SUPPORTED_VERSION = 1
/**
 * Counted in audio sent, not in wall-clock time: while nothing leaves, no snapshot falls due.
 */
const AUDIO_DIAGNOSTIC_SNAPSHOT_AUDIO_MS = 5000

export type AudioDiagnosticReport = Record<string, unknown>

/** Stages of the audio pipeline whose progress the shared realtime observer follows. */
export type AudioProgressStage = 'capture' | 'output' | 'uplink'

export interface AudioDiagnosticsSession {
  supportedVersion?: number
  pipeline?: string
  captureMode?: string
}

export interface AudioDiagnosticsOptions {
  now: () => number
  /**
   * False means the report was not taken; `sendReport` below then leaves its number and byte mark
   * where they were.
   */
  sendReport: (report: AudioDiagnosticReport) => boolean
  getWebsocketBufferedBytes: () => number
  getCaptionLatency?: () => object
  onProgress?: (stage: AudioProgressStage) => void
}

export interface AudioDiagnosticsReporter {
  begin(session: AudioDiagnosticsSession): boolean
  end(): void
  isEnabled(): boolean
  recordCapture(samples: Int16Array, meta?: ObservedFrameMeta | null): void
  recordOutput(samples: Int16Array, meta?: ObservedFrameMeta | null): void
  recordQueueEnqueue(step: { queuedAudioMs: number }): void
  recordQueueSend(step: { sequence: number; data: ArrayBufferLike; queuedAudioMs: number }): void
  recordTransportSend(data: ArrayBufferLike, sent: boolean): void
  recordDrop(drop: { droppedFrames: number; droppedAudioMs: number; remainingQueueMs: number }): void
}

/**
 * Everything except 'stable_v1', a missing value included, counts as 'legacy', and for the
 * pipeline that name decides in `recordTransportSend` who advances the send sequence.
 */
const knownPipeline = (value: string | undefined) => (value === 'stable_v1' ? 'stable_v1' : 'legacy')
/**
 * Ranges from 1 to 0xfffffffe. Zero cannot come out; XOR with it would leave the start values of
 * both hashes unchanged.
 */
const pseudoRandomSeed = () => Math.floor(Math.random() * 0xfffffffe) + 1

/**
 * All counters live in one object, so replacing it is the whole reset. `lastSequence` 0 and
 * `lastSendAt` null both mean that no send was counted yet. XOR yields a signed number in
 * JavaScript; `>>> 0` turns it back into the unsigned 32-bit value.
 */
function newSession(session: AudioDiagnosticsSession) {
  const seed = randomSeed(pseudoRandomSeed)
  return {
    pipeline: knownPipeline(session.pipeline),
    captureMode: knownPipeline(session.captureMode) as string,
    captureSource: null as string | null,
    audioContextState: null as string | null,
    reports: 0,
    seed,
    stream: { a: (HASH_A_START ^ seed) >>> 0, b: (HASH_B_START ^ seed) >>> 0 } as HashPair,
    capture: new Map<string, AudioFrameStats>(),
    output: new AudioFrameStats(),
    enqueuedFrames: 0,
    sentFrames: 0,
    sentBytes: 0,
    reportedBytes: 0,
    lastSequence: 0,
    sequenceGapFrames: 0,
    sequenceRegressions: 0,
    droppedFrames: 0,
    droppedAudioMs: 0,
    queuedAudioMs: 0,
    maxQueuedAudioMs: 0,
    bufferedBytes: 0,
    maxBufferedBytes: 0,
    sendFailures: 0,
    sendMaxGapMs: 0,
    sendBurstFrames: 0,
    lastSendAt: null as number | null,
    lastSendAudioMs: 0,
  }
}

export function createAudioDiagnosticsReporter(options: AudioDiagnosticsOptions): AudioDiagnosticsReporter {
  const { now } = options
  const page = createPageActivity(now)
  let enabled = false
  let state = newSession({})

  // The plain counters in `state` run from `begin`, and nothing here resets them, so the next
  // report also covers one that was refused. The number is the one this report will have if it is
  // taken. The seed travels with the 'start' report alone. Page and caption figures are spread
  // last and would replace a field of the same name.
  function buildReport(phase: string): AudioDiagnosticReport {
    const capture = [...state.capture.values()]
      .map((stats) => stats.snapshot())
      .reduce(mergeFrameStats, emptyFrameStats())
    const output = state.output.snapshot()
    return {
      schemaVersion: 1,
      phase,
      reportSequence: state.reports + 1,
      streamSeed: phase === 'start' ? state.seed : null,
      pipeline: state.pipeline,
      captureMode: state.captureMode,
      captureSource: state.captureSource,
      audioContextState: state.audioContextState,
      captureFrames: capture.frames,
      captureBytes: capture.bytes,
      captureNonSilentFrames: capture.nonSilentFrames,
      captureAdjacentDuplicateFrames: capture.adjacentDuplicateFrames,
      capturePeriod2DuplicateFrames: capture.period2DuplicateFrames,
      captureRecentDuplicateFrames: capture.recentDuplicateFrames,
      captureMaxRepeatLagFrames: capture.maxRepeatLagFrames,
      captureSequenceGapFrames: capture.sequenceGapFrames,
      captureSequenceRegressionCount: capture.sequenceRegressionCount,
      captureMaxCallbackGapMs: Math.round(capture.maxCallbackGapMs),
      captureMaxDeliveryDelayMs: Math.round(capture.maxDeliveryDelayMs),
      captureBurstFrames: capture.burstFrames,
      outputFrames: output.frames,
      outputBytes: output.bytes,
      outputNonSilentFrames: output.nonSilentFrames,
      outputAdjacentDuplicateFrames: output.adjacentDuplicateFrames,
      outputPeriod2DuplicateFrames: output.period2DuplicateFrames,
      outputRecentDuplicateFrames: output.recentDuplicateFrames,
      outputMaxRepeatLagFrames: output.maxRepeatLagFrames,
      uplinkEnqueuedFrames: state.enqueuedFrames,
      uplinkSentFrames: state.sentFrames,
      uplinkSentBytes: state.sentBytes,
      uplinkLastSequence: state.lastSequence,
      uplinkSequenceGapFrames: state.sequenceGapFrames,
      uplinkSequenceRegressionCount: state.sequenceRegressions,
      uplinkDroppedFrames: state.droppedFrames,
      uplinkDroppedAudioMs: Math.round(state.droppedAudioMs),
      queuedAudioMs: Math.round(state.queuedAudioMs),
      maxQueuedAudioMs: Math.round(state.maxQueuedAudioMs),
      websocketBufferedBytes: state.bufferedBytes,
      maxWebsocketBufferedBytes: state.maxBufferedBytes,
      sendFailureCount: state.sendFailures,
      sendMaxGapMs: Math.round(state.sendMaxGapMs),
      sendBurstFrames: state.sendBurstFrames,
      streamHashA: state.stream.a,
      streamHashB: state.stream.b,
      ...page.snapshot(),
      ...options.getCaptionLatency?.(),
    }
  }

  // Number and byte mark move only when the report was taken. A refused snapshot is therefore due
  // again at the next send, under the same number: with 3 taken, each try goes out as 4 until one
  // succeeds.
  function sendReport(phase: string): boolean {
    if (!options.sendReport(buildReport(phase))) return false
    state.reports += 1
    state.reportedBytes = state.sentBytes
    return true
  }

  function readBufferedBytes(): void {
    state.bufferedBytes = Math.max(0, options.getWebsocketBufferedBytes())
    state.maxBufferedBytes = Math.max(state.maxBufferedBytes, state.bufferedBytes)
  }

  function setQueueLevel(queuedAudioMs: number): void {
    state.queuedAudioMs = Math.max(0, queuedAudioMs)
    state.maxQueuedAudioMs = Math.max(state.maxQueuedAudioMs, state.queuedAudioMs)
    readBufferedBytes()
  }

  // Compares with the previous send. From 4 to 7 adds 2 missing frames; another 7 after that is
  // one regression. Nothing is judged while `lastSequence` is 0. A regression still moves
  // `lastSequence`, so counting goes on from the lower number.
  function countSend(sequence: number, bytes: number): void {
    const step = sequence - state.lastSequence
    if (state.lastSequence > 0 && step > 1) state.sequenceGapFrames += step - 1
    if (state.lastSequence > 0 && step <= 0) state.sequenceRegressions += 1
    state.lastSequence = sequence
    const at = now()
    if (state.lastSendAt !== null) {
      const gap = Math.max(0, at - state.lastSendAt)
      state.sendMaxGapMs = Math.max(state.sendMaxGapMs, gap)
      // The gap is held against the length of the previous send's audio, so `lastSendAudioMs` may
      // be replaced only after this test.
      if (isBurst(gap, state.lastSendAudioMs)) state.sendBurstFrames += 1
    }
    state.lastSendAt = at
    state.lastSendAudioMs = bytes / PCM_BYTES_PER_MS
  }

  function snapshotWhenDue(): void {
    // Measures from the last report taken. Only `recordTransportSend` raises `sentBytes`, so
    // frames that failed to leave do not bring a snapshot closer.
    const unreportedMs = (state.sentBytes - state.reportedBytes) / PCM_BYTES_PER_MS
    if (unreportedMs >= AUDIO_DIAGNOSTIC_SNAPSHOT_AUDIO_MS) sendReport('snapshot')
  }

  // Creates the entry on first use. Separate statistics keep the repeats and sequence numbers of
  // one source from being compared with those of another.
  function captureStats(source: string): AudioFrameStats {
    const known = state.capture.get(source) ?? new AudioFrameStats()
    state.capture.set(source, known)
    return known
  }

  return {
    begin(session) {
      // Page tracking of an earlier session stops first, and no 'end' report is sent for it. A
      // refused 'start' report turns the session off again: later reports carry no seed, so
      // without the first one their hashes could not be recomputed.
      page.detach()
      page.reset()
      state = newSession(session)
      enabled = session.supportedVersion === SUPPORTED_VERSION
      if (!enabled) return false
      page.attach()
      enabled = sendReport('start')
      if (!enabled) page.detach()
      return enabled
    },
    end() {
      // A session in which nothing was sent ends without a report. `enabled` goes false
      // afterwards, so a second call sends nothing.
      if (enabled && state.sentFrames > 0) sendReport('end')
      enabled = false
      page.detach()
    },
    isEnabled: () => enabled,
    recordCapture(samples, meta) {
      options.onProgress?.('capture')
      if (!enabled) return
      state.captureSource = meta?.source ?? state.captureSource
      // Taken as it comes, without the reduction to two names that `newSession` applies.
      state.captureMode = meta?.captureMode ?? state.captureMode
      state.audioContextState = meta?.audioContextState ?? state.audioContextState
      captureStats(meta?.source ?? 'unknown').record(samples, meta)
    },
    recordOutput(samples, meta) {
      options.onProgress?.('output')
      if (!enabled) return
      state.captureSource = meta?.source ?? state.captureSource
      state.audioContextState = meta?.audioContextState ?? state.audioContextState
      // Passed without metadata: the report takes only content figures from the output side, no
      // gap, delay or sequence number.
      state.output.record(samples)
    },
    recordQueueEnqueue({ queuedAudioMs }) {
      if (!enabled) return
      state.enqueuedFrames += 1
      setQueueLevel(queuedAudioMs)
    },
    recordQueueSend({ sequence, data, queuedAudioMs }) {
      if (!enabled) return
      countSend(sequence, data.byteLength)
      setQueueLevel(queuedAudioMs)
      snapshotWhenDue()
    },
    recordTransportSend(data, sent) {
      if (sent) options.onProgress?.('uplink')
      if (!enabled) return
      readBufferedBytes()
      if (!sent) {
        // A failed send enters neither the byte count nor the hash, so both describe exactly what
        // was recorded as sent.
        state.sendFailures += 1
        return
      }
      state.sentFrames += 1
      state.sentBytes += data.byteLength
      mixBytes(state.stream, new Uint8Array(data))
      // Without an uplink queue every successful send is its own queue step.
      if (state.pipeline === 'legacy') {
        state.enqueuedFrames += 1
        // Without queue steps the numbers are made here, 1, 2, 3 and so on, so no gap or
        // regression arises; the timing is still measured. `sentBytes` was raised first, so this
        // frame already counts towards the snapshot.
        countSend(state.lastSequence + 1, data.byteLength)
        snapshotWhenDue()
      }
    },
    recordDrop(drop) {
      if (!enabled) return
      state.droppedFrames += Math.max(0, drop.droppedFrames)
      state.droppedAudioMs += Math.max(0, drop.droppedAudioMs)
      setQueueLevel(drop.remainingQueueMs)
    },
  }
}
