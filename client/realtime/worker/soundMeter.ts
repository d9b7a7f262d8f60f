import type { RealtimePcmWorkletMessage } from '@/audio/pcm/workletMessages'
import { createAudioDiagnosticsReporter, createAudioObservation } from '../task/observation'
import type { AudioDiagnosticReport, AudioObservationReport } from '../task/observation'
import type { UplinkQueueOptions } from '../uplink'

export interface SoundMeterOptions {
  /** False when the report could not be sent. */
  sendReport: (report: AudioDiagnosticReport) => boolean
  reportObservation: (report: AudioObservationReport) => void
  bufferedAmount: () => number
  getCaptionLatency: () => object
}

/**
 * Measures the sound on its way through the worker, for the service and for monitoring. That takes
 * longer than sending, so a live frame leaves first and is measured afterwards.
 */
export function createSoundMeter(options: SoundMeterOptions) {
  const { bufferedAmount } = options
  const reporter = createAudioDiagnosticsReporter({
    now: () => performance.now(),
    sendReport: options.sendReport,
    getWebsocketBufferedBytes: bufferedAmount,
    getCaptionLatency: options.getCaptionLatency,
  })
  const observation = createAudioObservation({ report: options.reportObservation })
  /** What became of the frame that is just leaving. */
  let untold: (() => void)[] | null = null

  function tell(news: () => void): void {
    if (untold) untold.push(news)
    else news()
  }

  const queueEvents: Pick<UplinkQueueOptions, 'onEnqueue' | 'onSend' | 'onDrop'> = {
    onEnqueue: (step) =>
      tell(() => {
        observation.recordQueue(step.queuedAudioMs, bufferedAmount())
        reporter.recordQueueEnqueue(step)
      }),
    onSend: (step) =>
      tell(() => {
        observation.recordSent(step.data, step.queuedAudioMs, bufferedAmount())
        reporter.recordQueueSend(step)
      }),
    onDrop: (drop) =>
      tell(() => {
        observation.recordDrop(drop.droppedFrames)
        reporter.recordDrop(drop)
      }),
  }

  function recordCapture({ sequence, captureAudioTimeMs, pcm }: RealtimePcmWorkletMessage, at: number): void {
    const meta = {
      source: 'web_audio',
      captureMode: 'stable_v1',
      captureSequence: sequence,
      captureAudioTimeMs,
      callbackAtMs: at,
      audioContextState: 'running',
    }
    const samples = new Int16Array(pcm)
    reporter.recordCapture(samples, meta)
    reporter.recordOutput(samples, meta)
    observation.recordCapture(meta)
  }

  return {
    reporter,
    observation,
    queueEvents,
    recordTransportSend: (frame: ArrayBuffer, sent: boolean): void =>
      tell(() => reporter.recordTransportSend(frame, sent)),
    /** Passes a captured frame on, then notes its capture and what became of it, in this order. */
    measure(frame: RealtimePcmWorkletMessage, passOn: () => void): void {
      const capturedAt = performance.now()
      const news: (() => void)[] = []
      untold = news
      passOn()
      untold = null
      try {
        recordCapture(frame, capturedAt)
        for (const report of news) report()
      } catch (error) {
        console.debug('[AudioUplink] measuring failed:', error)
      }
    },
  }
}
