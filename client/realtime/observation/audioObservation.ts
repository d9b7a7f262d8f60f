/**
 * The per-task audio observation: what capture delivered and what left for the service, in buckets
 * of five seconds. It reports at the start, every few minutes, at an anomaly and at the end.
 */
import {
  HASH_A_START,
  HASH_B_START,
  NON_SILENT_RMS,
  PCM_BYTES_PER_MS,
  mixSamples,
  randomSeed,
} from './fingerprint'
import { deliveryDelay, type ObservedFrameMeta } from './frameStats'

const OBSERVATION_BUCKET_MS = 5000
/**
 * At most 12 buckets of 5 s, 60 s of measured time, are kept, while periodic reports come every
 * 300 s; buckets pushed out in between are only counted, in `omitted`.
 */
const OBSERVATION_MAX_BUCKETS = 12
const OBSERVATION_INTERVAL_MS = 300_000
const OBSERVATION_ANOMALY_MIN_INTERVAL_MS = 5000
const OBSERVATION_KEY_RING_SIZE = 256
const DELIVERY_DELAY_ANOMALY_MS = 2000
const BACKLOG_ANOMALY_MS = 2000
const DUPLICATE_ANOMALY_FRAMES = 3

export interface AudioObservationContext {
  taskId: number | string
  pipeline: string
  model: string
  languagePairs: string
}

export type AudioObservationReport = Record<string, string | number>

export interface AudioObservation {
  begin(context: AudioObservationContext): void
  end(reason: string): void
  recordCapture(meta?: ObservedFrameMeta | null): void
  recordQueue(queuedAudioMs: number, bufferedBytes: number): void
  recordSent(frame: ArrayBufferLike, queuedAudioMs: number, bufferedBytes: number): void
  recordSendFailure(queuedAudioMs: number, bufferedBytes: number): void
  recordDrop(droppedFrames: number): void
  flushForTest(reason?: string): void
  isEnabled(): boolean
}

export interface AudioObservationOptions {
  now?: () => number
  report: (properties: AudioObservationReport) => void
  scheduleReporting?: boolean
}

/** AudioObservationBucket fields and the names under which the monitoring service knows them, in report order. */
const BUCKET_FIELDS = {
  captureFrames: 'capture_frames_5s',
  captureMetadataFrames: 'capture_metadata_frames_5s',
  captureGapFrames: 'capture_gap_frames_5s',
  captureSequenceAnomalies: 'capture_sequence_anomalies_5s',
  captureMaxDeliveryDelayMs: 'capture_max_delivery_delay_ms_5s',
  sentFrames: 'sent_frames_5s',
  sentAudioMs: 'sent_audio_ms_5s',
  sentNonSilentFrames: 'sent_non_silent_frames_5s',
  sentDuplicateFrames: 'sent_duplicate_frames_5s',
  sentAdjacentDuplicateFrames: 'sent_adjacent_duplicate_frames_5s',
  sentPeriod2DuplicateFrames: 'sent_period2_duplicate_frames_5s',
  sentMaxRepeatLagFrames: 'sent_max_repeat_lag_frames_5s',
  maxQueuedAudioMs: 'max_queue_ms_5s',
  maxWebsocketBufferedBytes: 'max_ws_buffered_bytes_5s',
  droppedFrames: 'dropped_frames_5s',
  sendFailures: 'send_failures_5s',
} as const

type BucketField = keyof typeof BUCKET_FIELDS
type AudioObservationBucket = Record<BucketField, number> & { startMs: number }
const FIELD_NAMES = Object.keys(BUCKET_FIELDS) as BucketField[]

const newBucket = (startMs: number): AudioObservationBucket =>
  Object.assign(
    { startMs },
    Object.fromEntries(FIELD_NAMES.map((name) => [name, 0])),
  ) as AudioObservationBucket

/**
 * The two seeds stay fixed for the whole session: equal samples must yield equal keys for a repeat
 * to be found.
 */
function newSession(now: number) {
  return {
    startedAt: now,
    lastIntervalAt: now,
    lastAnomalyAt: 0,
    hasUnreported: false,
    omitted: 0,
    buckets: [] as AudioObservationBucket[],
    lastMeta: null as ObservedFrameMeta | null,
    sentCount: 0,
    lastKeys: ['', ''] as [string, string],
    ring: [] as { key: string; count: number }[],
    lastSeen: new Map<string, number>(),
    seedA: randomSeed(() => HASH_A_START),
    seedB: randomSeed(() => HASH_B_START),
  }
}

export function createAudioObservation(options: AudioObservationOptions): AudioObservation {
  const now = options.now ?? Date.now
  let context: AudioObservationContext | null = null
  let session = newSession(0)
  let timer: ReturnType<typeof setInterval> | undefined

  // Totals cover the kept buckets only, not the omitted ones.
  const sum = (field: BucketField) => session.buckets.reduce((total, bucket) => total + bucket[field], 0)

  // Buckets survive a report, so successive reports can repeat the same ones and must not be added
  // up. Each field becomes a list with one rounded entry per bucket: buckets at 10000 and 20000
  // with 3 and 5 sent frames give '10000,20000', '3,5' and `sent_frames` 8. The position in the
  // list ties a value to its bucket.
  function report(phase: string, reason: string): void {
    if (!context) return
    const { buckets } = session
    const perBucket = (field: BucketField) => buckets.map((bucket) => Math.round(bucket[field])).join(',')
    const nonSilent = sum('sentNonSilentFrames')
    const duplicates = sum('sentDuplicateFrames')
    options.report({
      observation_schema_version: 1,
      observation_phase: phase,
      observation_reason: reason,
      task_id: context.taskId,
      audio_pipeline: context.pipeline,
      model: context.model,
      language_pairs: context.languagePairs,
      observation_started_at_ms: session.startedAt,
      observation_reported_at_ms: now(),
      bucket_ms: OBSERVATION_BUCKET_MS,
      bucket_count: buckets.length,
      omitted_bucket_count: session.omitted,
      bucket_start_ms: buckets.map((bucket) => bucket.startMs).join(','),
      ...Object.fromEntries(FIELD_NAMES.map((field) => [BUCKET_FIELDS[field], perBucket(field)])),
      sent_frames: sum('sentFrames'),
      sent_non_silent_frames: nonSilent,
      sent_duplicate_frames: duplicates,
      sent_duplicate_ratio: nonSilent === 0 ? 0 : duplicates / nonSilent,
    })
  }

  // The timer and several recording methods call this; whichever comes first moves
  // `lastIntervalAt`, which keeps the other from reporting again. It moves even when there is
  // nothing to report. Anomaly reports leave `omitted` alone, so it counts the buckets lost since
  // the last periodic report.
  function checkInterval(): void {
    const at = now()
    if (at - session.lastIntervalAt < OBSERVATION_INTERVAL_MS) return
    session.lastIntervalAt = at
    if (!session.hasUnreported) return
    report('periodic', 'interval')
    session.hasUnreported = false
    session.omitted = 0
  }

  // All reasons share one limit. After a backlog reported at 20000, a drop at 23000 sends nothing,
  // though its frames are in the bucket for a later report. Callers count first and then come
  // here, because the report reads the buckets.
  function anomaly(reason: string): void {
    const at = now()
    if (at - session.lastAnomalyAt < OBSERVATION_ANOMALY_MIN_INTERVAL_MS) return
    session.lastAnomalyAt = at
    report('anomaly', reason)
  }

  function currentBucket(): AudioObservationBucket {
    // Buckets align to the clock, not to the task: 12345 falls into 10000. One is made only when
    // something is recorded, so quiet stretches leave no zero bucket and neighbouring starts may
    // lie further apart than 5000.
    const startMs = Math.floor(now() / OBSERVATION_BUCKET_MS) * OBSERVATION_BUCKET_MS
    const { buckets } = session
    session.hasUnreported = true
    const newest = buckets.at(-1)
    if (newest?.startMs === startMs) return newest
    const bucket = newBucket(startMs)
    buckets.push(bucket)
    if (buckets.length > OBSERVATION_MAX_BUCKETS) {
      buckets.shift()
      session.omitted += 1
    }
    return bucket
  }

  function raise(bucket: AudioObservationBucket, field: BucketField, value: number): void {
    bucket[field] = Math.max(bucket[field], value)
  }

  function raiseLevels(bucket: AudioObservationBucket, queuedAudioMs: number, bufferedBytes: number): void {
    raise(bucket, 'maxQueuedAudioMs', queuedAudioMs)
    raise(bucket, 'maxWebsocketBufferedBytes', bufferedBytes)
  }

  // Needs `lastMeta` still to hold the previous frame. From 7 to 10 counts 2 missing frames and 1
  // anomaly; from 10 to 10, or back to 8, counts 1 anomaly and no gap.
  function checkSequence(bucket: AudioObservationBucket, meta: ObservedFrameMeta): void {
    const previous = session.lastMeta?.captureSequence
    if (previous === undefined || meta.captureSequence === undefined) return
    const step = meta.captureSequence - previous
    if (step === 1) return
    if (step > 1) bucket.captureGapFrames += step - 1
    bucket.captureSequenceAnomalies += 1
    anomaly(step > 1 ? 'capture_sequence_gap' : 'capture_sequence_regression')
  }

  function checkDelivery(bucket: AudioObservationBucket, meta: ObservedFrameMeta): void {
    const last = session.lastMeta
    if (last?.callbackAtMs === undefined || meta.callbackAtMs === undefined) return
    const gap = Math.max(0, meta.callbackAtMs - last.callbackAtMs)
    const delay = deliveryDelay(gap, last.captureAudioTimeMs, meta.captureAudioTimeMs)
    if (delay === null) return
    raise(bucket, 'captureMaxDeliveryDelayMs', delay)
    if (delay >= DELIVERY_DELAY_ANOMALY_MS) anomaly('capture_delivery_delay')
  }

  // Must run after `sentCount` was raised and before `remember`, or the frame would meet itself.
  // For keys A, B, A the third frame matches the key two back, and its lag is 3 - 1 = 2. The
  // anomaly needs a third repeat within one bucket; fewer are only counted.
  function countDuplicates(bucket: AudioObservationBucket, key: string): void {
    bucket.sentNonSilentFrames += 1
    if (key === session.lastKeys[0]) bucket.sentAdjacentDuplicateFrames += 1
    if (key === session.lastKeys[1]) bucket.sentPeriod2DuplicateFrames += 1
    const seenAt = session.lastSeen.get(key)
    if (seenAt === undefined) return
    bucket.sentDuplicateFrames += 1
    raise(bucket, 'sentMaxRepeatLagFrames', session.sentCount - seenAt)
    if (bucket.sentDuplicateFrames >= DUPLICATE_ANOMALY_FRAMES) anomaly('sent_pcm_duplicate')
  }

  // Keeps the last 256 frames, silent ones too. Frame 257 takes the slot of frame 1. The old key
  // leaves `lastSeen` only if the map still points to frame 1: had the same key come again as
  // frame 100, that later sighting must stay. Without the removal the map would grow for as long
  // as new audio is sent.
  function remember(key: string): void {
    const { ring, lastSeen, sentCount } = session
    const slot = (sentCount - 1) % OBSERVATION_KEY_RING_SIZE
    const overwritten = ring[slot]
    if (overwritten && lastSeen.get(overwritten.key) === overwritten.count) lastSeen.delete(overwritten.key)
    ring[slot] = { key, count: sentCount }
    lastSeen.set(key, sentCount)
    session.lastKeys = [key, session.lastKeys[0]]
  }

  /** A measurement must never stop the audio that it measures. */
  function guarded(action: () => void): void {
    try {
      action()
    } catch (error) {
      console.debug('[SonioxAudioObservation]', error)
    }
  }

  const whileEnabled = (action: () => void) => guarded(() => context && action())

  function stop(reason: string): void {
    if (!context) return
    clearInterval(timer)
    // The state is cleared even if the final report throws; `guarded` around the callers catches
    // the error.
    try {
      report('end', reason)
    } finally {
      context = null
      session = newSession(0)
    }
  }

  return {
    begin: (next) =>
      guarded(() => {
        // Guarded by itself, so that a failing last report of the old task cannot keep the new one
        // from starting.
        guarded(() => stop('replaced'))
        session = newSession(now())
        // Must be set before the 'start' report, which would otherwise return at once.
        context = { ...next }
        if (options.scheduleReporting !== false) {
          timer = setInterval(() => whileEnabled(checkInterval), OBSERVATION_INTERVAL_MS)
        }
        report('start', 'task_started')
      }),
    end: (reason) => guarded(() => stop(reason)),
    recordCapture: (meta) =>
      whileEnabled(() => {
        const bucket = currentBucket()
        bucket.captureFrames += 1
        if (meta) {
          bucket.captureMetadataFrames += 1
          checkSequence(bucket, meta)
          checkDelivery(bucket, meta)
          // Replaced only after both checks have compared with the old one. Frames without
          // metadata leave it alone, so the next comparison reaches back over them.
          session.lastMeta = { ...meta }
        }
        checkInterval()
      }),
    recordQueue: (queuedAudioMs, bufferedBytes) =>
      whileEnabled(() => {
        raiseLevels(currentBucket(), queuedAudioMs, bufferedBytes)
        if (queuedAudioMs >= BACKLOG_ANOMALY_MS) anomaly('audio_queue_backlog')
        checkInterval()
      }),
    recordSent: (frame, queuedAudioMs, bufferedBytes) =>
      whileEnabled(() => {
        // Throws on an odd byte length; `guarded` logs that, and the frame enters no count.
        const samples = new Int16Array(frame)
        // A new pair each time, so the key depends on this frame alone and not on those before it;
        // `mixSamples` changes the pair in place.
        const pair = { a: session.seedA, b: session.seedB }
        const energy = mixSamples(pair, samples)
        const key = `${samples.length}:${pair.a}:${pair.b}`
        const bucket = currentBucket()
        session.sentCount += 1
        bucket.sentFrames += 1
        bucket.sentAudioMs += frame.byteLength / PCM_BYTES_PER_MS
        raiseLevels(bucket, queuedAudioMs, bufferedBytes)
        // Compares sums of squares, which spares the division and the root: were the threshold 10,
        // 4 samples would have to reach 400. Silent frames are not checked for repeats, since
        // silence resembles itself, but `remember` still takes them.
        if (energy >= NON_SILENT_RMS * NON_SILENT_RMS * samples.length) countDuplicates(bucket, key)
        remember(key)
        checkInterval()
      }),
    recordSendFailure: (queuedAudioMs, bufferedBytes) =>
      whileEnabled(() => {
        const bucket = currentBucket()
        bucket.sendFailures += 1
        raiseLevels(bucket, queuedAudioMs, bufferedBytes)
        anomaly('websocket_send_failure')
      }),
    recordDrop: (droppedFrames) =>
      whileEnabled(() => {
        currentBucket().droppedFrames += Math.max(0, droppedFrames)
        anomaly('audio_queue_drop')
      }),
    flushForTest: (reason = 'manual') => whileEnabled(() => report('periodic', reason)),
    isEnabled: () => context !== null,
  }
}
