/** Sound that was captured while the connection was being replaced, kept until the task runs again. */
import { audioMs } from '../queue/pacing'

const DRAIN_AUDIO_BUFFER_LIMIT = 240
const DRAIN_AUDIO_BUFFER_WARN_INTERVAL_MS = 5000

export interface DrainAudioBuffer {
  bufferDrainAudioChunk(frame: ArrayBuffer): void
  /** Sends everything in order; what can't be sent stays for the next recovery. */
  flushDrainAudioBufferQueue(): void
  clearDrainAudioBufferQueue(): void
}

export function createDrainAudioBuffer(
  sendAudioBinary: (frame: ArrayBuffer) => boolean,
  onLost: (audioMs: number) => void,
  now = () => performance.now(),
): DrainAudioBuffer {
  let frames: ArrayBuffer[] = []
  /** Pushed out since the buffer was last emptied. */
  let lostBytes = 0
  let warnedAt = Number.NEGATIVE_INFINITY

  function bufferDrainAudioChunk(frame: ArrayBuffer): void {
    if (frames.length >= DRAIN_AUDIO_BUFFER_LIMIT) {
      lostBytes += frames.shift()?.byteLength ?? 0
      onLost(audioMs(lostBytes))
      if (now() - warnedAt >= DRAIN_AUDIO_BUFFER_WARN_INTERVAL_MS) {
        warnedAt = now()
        console.warn('[TransRecord] reconnecting takes long, the oldest sound is lost')
      }
    }
    frames.push(frame)
  }

  function flushDrainAudioBufferQueue(): void {
    if (frames.length === 0) return
    const refused = frames.findIndex((frame) => !sendAudioBinary(frame))
    const kept = refused < 0 ? [] : frames.slice(refused)
    console.debug(`[TransRecord] sent ${frames.length - kept.length} buffered frames, kept ${kept.length}`)
    frames = kept
    lostBytes = 0
  }

  return {
    bufferDrainAudioChunk,
    flushDrainAudioBufferQueue,
    clearDrainAudioBufferQueue: () => {
      if (frames.length > 0) onLost(audioMs(frames.reduce((bytes, frame) => bytes + frame.byteLength, 0)))
      frames = []
      lostBytes = 0
    },
  }
}
