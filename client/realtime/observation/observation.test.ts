/*
 * Drives the fingerprints, the frame counters, the observation of a task and the reporter with
 * constant-valued frames and a clock that moves only by hand. The frame value decides both
 * loudness and identity: equal values are repeats, and values below 120 are silence. Reports are
 * collected in arrays, so the tests check which phases were reported, in what order and with which
 * numbers. Both the collecting arrays and the clock are set anew before each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createAudioDiagnosticsReporter, type AudioDiagnosticReport } from './audioDiagnostics'
import { createAudioObservation, type AudioObservationReport } from './audioObservation'
import { hashPcmFrame } from './fingerprint'
import { AudioFrameStats } from './frameStats'

/**
 * 2048 samples are 4096 bytes, or 128 ms at 32 bytes per millisecond. A constant frame has its own
 * value as its RMS.
 */
const frame = (value: number): Int16Array<ArrayBuffer> => new Int16Array(2048).fill(value)
const context = { taskId: 1, pipeline: 'stable_v1', model: '1.1', languagePairs: 'en-zh|zh-en' }

let now = 0
beforeEach(() => {
  now = 100_000
})
afterEach(() => {
  vi.useRealTimers()
})

describe('fingerprints', () => {
  it('are the two published hashes over the little-endian bytes', () => {
    // FNV-1a of "ab" is a known value; the bytes 0x61 0x62 are one sample.
    const { hashA, nonSilent } = hashPcmFrame(Int16Array.of(0x6261))
    expect(hashA).toBe(0x4d2505ca)
    expect(nonSilent).toBe(true)
    // An empty frame has energy 0 and a threshold of 0, so only the length check keeps it from
    // counting as sound.
    expect(hashPcmFrame(new Int16Array()).nonSilent).toBe(false)
    // The threshold is inclusive: 120 squared per sample just reaches it, 119 squared does not.
    expect([119, 120].map((value) => hashPcmFrame(frame(value)).nonSilent)).toEqual([false, true])
  })
})

describe('frame statistics', () => {
  it('count repeated speech, not repeated silence', () => {
    const stats = new AudioFrameStats()
    // These hundred frames are all equal, which would make 99 repeats if silence were counted.
    for (let i = 0; i < 100; i += 1) stats.record(frame(0))
    expect(stats.snapshot()).toMatchObject({ frames: 100, nonSilentFrames: 0, recentDuplicateFrames: 0 })
    // The second 500 repeats its neighbour at lag 1. The 600 is new, and the last 500 matches two
    // frames back, which gives two repeats in all and a longest lag of 2.
    for (const value of [500, 500, 600, 500]) stats.record(frame(value))
    expect(stats.snapshot()).toMatchObject({
      nonSilentFrames: 4,
      adjacentDuplicateFrames: 1,
      period2DuplicateFrames: 1,
      recentDuplicateFrames: 2,
      maxRepeatLagFrames: 2,
    })
  })

  it('see gaps, steps back, bunches and late delivery', () => {
    const stats = new AudioFrameStats()
    // Each row holds the sequence number, the arrival and the recording time, both times in
    // milliseconds.
    const deliveries = [
      [1, 0, 0],
      [2, 128, 128],
      [5, 3128, 512],
      [5, 3130, 640],
    ] as const
    for (const [captureSequence, callbackAtMs, captureAudioTimeMs] of deliveries) {
      stats.record(frame(1), { captureSequence, callbackAtMs, captureAudioTimeMs })
    }
    // From 2 to 5 two numbers are missing, and 5 after 5 is the regression. The third frame
    // arrives 3000 ms after the second with only 384 ms of new recording; the fourth follows after
    // 2 ms, below the 32 ms limit for a burst.
    expect(stats.snapshot()).toMatchObject({
      sequenceGapFrames: 2,
      sequenceRegressionCount: 1,
      maxCallbackGapMs: 3000,
      maxDeliveryDelayMs: 3000 - 384,
      burstFrames: 1,
    })
  })
})

describe('the observation of a task', () => {
  let reports: AudioObservationReport[]
  const observe = () =>
    createAudioObservation({
      now: () => now,
      report: (report) => reports.push(report),
      scheduleReporting: false,
    })
  const phases = () => reports.map((report) => `${report.observation_phase}:${report.observation_reason}`)

  beforeEach(() => {
    reports = []
  })

  it('reports an anomaly once in five seconds', () => {
    const observation = observe()
    observation.begin(context)
    // The jump to 5 leaves out two frames and is reported at once, which is why the report says 2.
    // The jump to 9 falls into the same five seconds and brings no second report.
    for (const captureSequence of [1, 2, 5, 9]) observation.recordCapture({ captureSequence })
    expect(phases()).toEqual(['start:task_started', 'anomaly:capture_sequence_gap'])
    expect(reports[1]).toMatchObject({ capture_gap_frames_5s: '2', capture_sequence_anomalies_5s: '1' })
    now += 5000
    observation.recordDrop(3)
    expect(phases().at(-1)).toBe('anomaly:audio_queue_drop')
  })

  it('keeps the last minute and says how much it left out', () => {
    const observation = observe()
    observation.begin(context)
    // Each second sends one frame with a value of its own, from 200 to 269, so none is silent and
    // none repeats. Seventy seconds fill 14 buckets of five; the last 12 stay and hold 60 frames.
    for (let second = 0; second < 70; second += 1) {
      observation.recordSent(frame(second + 200).buffer, 0, 0)
      now += 1000
    }
    observation.end('stop')
    expect(reports.at(-1)).toMatchObject({
      observation_phase: 'end',
      bucket_count: 12,
      omitted_bucket_count: 2,
      sent_frames: 60,
      sent_duplicate_ratio: 0,
    })
    // Sound that arrives after the end must not switch the observation on again.
    observation.recordSent(frame(1).buffer, 0, 0)
    expect(observation.isEnabled()).toBe(false)
  })

  it('notices speech that is sent again, also after others', () => {
    const observation = observe()
    observation.begin(context)
    // The third, fourth and fifth frames each equal the one two places before, never their
    // neighbour: three repeats of period 2 and no adjacent one. The clock stands still, so all
    // five fall into one window.
    for (const value of [500, 600, 500, 600, 500]) observation.recordSent(frame(value).buffer, 0, 0)
    expect(phases().at(-1)).toBe('anomaly:sent_pcm_duplicate')
    expect(reports.at(-1)).toMatchObject({
      sent_duplicate_frames_5s: '3',
      sent_period2_duplicate_frames_5s: '3',
      sent_adjacent_duplicate_frames_5s: '0',
      sent_max_repeat_lag_frames_5s: '2',
    })
  })

  it('never fails its caller, and replaces a running one', () => {
    const observation = createAudioObservation({
      scheduleReporting: false,
      report: () => {
        throw new Error('offline')
      },
    })
    vi.spyOn(console, 'debug').mockImplementation(() => {})
    expect(() => {
      observation.begin(context)
      // A second begin without an end between them is the replacement; it must not throw either.
      observation.begin(context)
      observation.recordSendFailure(1, 1)
      observation.end('stop')
    }).not.toThrow()
    expect(observation.isEnabled()).toBe(false)
  })
})

describe('reports to the service', () => {
  let reports: AudioDiagnosticReport[]
  let isAccepting: boolean
  const createReporter = (onProgress = vi.fn()) =>
    createAudioDiagnosticsReporter({
      now: () => now,
      // push answers the new length, so an accepted report gives true. A refused one gives false
      // and is not collected.
      sendReport: (report) => isAccepting && reports.push(report) > 0,
      getWebsocketBufferedBytes: () => 64,
      getCaptionLatency: () => ({ renderDelaySamples: 3 }),
      onProgress,
    })

  beforeEach(() => {
    reports = []
    isAccepting = true
  })

  it('follow every five seconds of sent sound, with a fingerprint of every byte', () => {
    const reporter = createReporter()
    expect(reporter.begin({ supportedVersion: 1, pipeline: 'stable_v1', captureMode: 'stable_v1' })).toBe(
      true,
    )
    const seed = Number(reports[0]?.streamSeed)
    // The seed from the start report is mixed into the starting value, so the expected hash can
    // only be worked out after begin.
    let hash = (2166136261 ^ seed) >>> 0
    // Forty frames of 128 ms make 5120 ms, while 39 make only 4992, so just one snapshot is due.
    // The clock never moves here: the amount of sent sound brings the report.
    for (let sequence = 1; sequence <= 40; sequence += 1) {
      const data = frame(sequence).buffer
      // This hash runs on across all frames, whereas hashPcmFrame starts afresh for each one.
      for (const byte of new Uint8Array(data)) hash = Math.imul(hash ^ byte, 16777619) >>> 0
      reporter.recordTransportSend(data, true)
      reporter.recordQueueSend({ sequence, data, queuedAudioMs: 0 })
    }
    expect(reports.map(({ phase, reportSequence }) => [phase, reportSequence])).toEqual([
      ['start', 1],
      ['snapshot', 2],
    ])
    expect(reports[1]).toMatchObject({
      streamSeed: null,
      streamHashA: hash,
      uplinkSentBytes: 40 * 4096,
      uplinkLastSequence: 40,
      websocketBufferedBytes: 64,
      renderDelaySamples: 3,
    })
    reporter.end()
    expect(reports.at(-1)).toMatchObject({ phase: 'end', reportSequence: 3 })
  })

  it.each([
    ['the service does not ask for them', undefined, true],
    ['the socket refuses the first', 1, false],
  ])('stay away when %s', (_name, supportedVersion, accepts) => {
    isAccepting = accepts
    const onProgress = vi.fn()
    const reporter = createReporter(onProgress)
    expect(reporter.begin({ supportedVersion })).toBe(false)
    // The socket would take reports again from here on, so the empty list below shows that a
    // refused start is final for this run.
    isAccepting = true
    reporter.recordCapture(frame(1))
    reporter.recordTransportSend(frame(1).buffer, true)
    reporter.end()
    expect(reports).toEqual([])
    // The pipeline's progress is followed all the same.
    expect(onProgress.mock.calls).toEqual([['capture'], ['uplink']])
  })

  // The start report alone does not call for an end; some sound must have gone out first.
  it('have no end when nothing was sent', () => {
    const reporter = createReporter()
    reporter.begin({ supportedVersion: 1 })
    reporter.end()
    expect(reports).toHaveLength(1)
  })
})
