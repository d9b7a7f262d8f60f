/** What the capture processor and its readers (page or worker) agree on. Free of page globals. */
export const PROCESSOR_NAME = 'rovuze-realtime-pcm-capture'

/** Frame length that the client asks for and accepts: 128 ms at 16000 Hz. */
export const REALTIME_PCM_FRAME_SAMPLES = 2048

const FRAME_BYTES = REALTIME_PCM_FRAME_SAMPLES * 2

export interface RealtimePcmWorkletMessage {
  type: 'pcm'
  sequence: number
  captureAudioTimeMs: number
  pcm: ArrayBuffer
}

export function isRealtimePcmWorkletMessage(message: unknown): message is RealtimePcmWorkletMessage {
  if (typeof message !== 'object' || message === null) return false
  const { type, sequence, captureAudioTimeMs, pcm } = message as Partial<RealtimePcmWorkletMessage>
  return (
    type === 'pcm' &&
    Number.isInteger(sequence) &&
    sequence! > 0 &&
    Number.isFinite(captureAudioTimeMs) &&
    captureAudioTimeMs! >= 0 &&
    pcm instanceof ArrayBuffer &&
    pcm.byteLength === FRAME_BYTES
  )
}
