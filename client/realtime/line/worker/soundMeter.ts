/*
 * Collects figures about captured, queued, sent and dropped sound and feeds them to two consumers,
 * the diagnostics reporter and the observation. Each event passes through note, which reads clock
 * and buffer at once and leaves the arithmetic to the deferred queue. While that work runs, the
 * shared moment makes the reporter see the time of the event instead of the present.
 */
import type { RealtimePcmWorkletMessage } from '@/audio/pcm/workletMessages'
import {
  createAudioDiagnosticsReporter,
  type AudioDiagnosticReport,
} from '../../observation/audioDiagnostics'
import { createAudioObservation, type AudioObservationReport } from '../../observation/audioObservation'
import type { UplinkQueueOptions } from '../queue/queue'
import type { DeferredQueue } from './deferredQueue'

export interface SoundMeterOptions {
  afterwards: DeferredQueue
  /** False when the report could not be sent. */
  sendReport: (report: AudioDiagnosticReport) => boolean
  reportObservation: (report: AudioObservationReport) => void
  bufferedAmount: () => number
  getCaptionLatency: () => object
}

/**
 * Measures the sound on its way through the worker, for the service and for monitoring. That takes
 * longer than sending it, so everything is noted at its moment and worked out afterwards.
 */
export function createSoundMeter(options: SoundMeterOptions) {
  const readMoment = () => ({ at: performance.now(), buffered: options.bufferedAmount() })
  /** When the thing happened that is being worked out. */
  let moment: ReturnType<typeof readMoment> | null = null

  const reporter = createAudioDiagnosticsReporter({
    // Calls from outside deferred work find no moment and get a live reading.
    now: () => (moment ?? readMoment()).at,
    sendReport: options.sendReport,
    getWebsocketBufferedBytes: () => (moment ?? readMoment()).buffered,
    getCaptionLatency: options.getCaptionLatency,
  })
  const observation = createAudioObservation({ report: options.reportObservation })

  function note(workOut: (buffered: number) => void): void {
    // Read before queueing: by the time the work runs, at least 20 ms may have passed and the
    // buffer may have drained.
    const then = readMoment()
    options.afterwards.add(() => {
      // One shared variable is enough because the queue runs its work synchronously, one piece
      // after another.
      moment = then
      workOut(then.buffered)
      moment = null
    })
  }

  const queueEvents: Required<Pick<UplinkQueueOptions, 'onEnqueue' | 'onSend' | 'onDrop'>> = {
    onEnqueue: (step) =>
      note((buffered) => {
        observation.recordQueue(step.queuedAudioMs, buffered)
        reporter.recordQueueEnqueue(step)
      }),
    onSend: (step) =>
      note((buffered) => {
        observation.recordSent(step.data, step.queuedAudioMs, buffered)
        reporter.recordQueueSend(step)
      }),
    onDrop: (drop) =>
      note(() => {
        observation.recordDrop(drop.droppedFrames)
        reporter.recordDrop(drop)
      }),
  }

  return {
    reporter,
    observation,
    queueEvents,
    recordCapture({ sequence, captureAudioTimeMs, pcm }: RealtimePcmWorkletMessage): void {
      // Built outside the deferred work, so that callbackAtMs is the time of the capture.
      const meta = {
        source: 'web_audio',
        captureMode: 'stable_v1',
        captureSequence: sequence,
        captureAudioTimeMs,
        callbackAtMs: performance.now(),
        audioContextState: 'running',
      }
      note(() => {
        // The samples are viewed only now, so the buffer must stay attached and unchanged until
        // the queue has run.
        const samples = new Int16Array(pcm)
        reporter.recordCapture(samples, meta)
        reporter.recordOutput(samples, meta)
        observation.recordCapture(meta)
      })
    },
    recordTransportSend: (frame: ArrayBuffer, sent: boolean): void =>
      note(() => reporter.recordTransportSend(frame, sent)),
  }
}
