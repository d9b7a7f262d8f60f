/**
 * Frames of the phone's microphone as binary messages. All numbers are little-endian: magic, sequence
 * of the last frame, time of the first, rate, channels, level, length of the capture's id, the id, and
 * from the next multiple of 8 on the samples of one or two frames.
 */
import { PCM_SAMPLE_RATE } from '@/audio/pcm/samples'
import type { MobileAudioCaptureFrame } from '../../types'

export const FRAME_SAMPLES = 2048
const FRAME_BYTES = FRAME_SAMPLES * 2

const MAGIC = 0x50434d31
const HEADER_BYTES = 40
const MAX_ID_BYTES = 256
const MAX_MESSAGE_BYTES = 8496

export interface BinaryFrame {
  frame: MobileAudioCaptureFrame
  samples: Int16Array
  /** Every frame that the message holds, to be acknowledged. */
  sequences: number[]
}

function readId(message: ArrayBuffer, length: number): string | null {
  try {
    const bytes = new Uint8Array(message, HEADER_BYTES, length)
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
  } catch {
    return null // not a text, so not one of our messages
  }
}

/** Null for anything that is not a well-formed message. */
export function parseMobileAudioBinaryFrame(message: unknown): BinaryFrame | null {
  if (!(message instanceof ArrayBuffer)) return null
  if (message.byteLength < HEADER_BYTES || message.byteLength > MAX_MESSAGE_BYTES) return null
  const header = new DataView(message, 0, HEADER_BYTES)
  const idLength = header.getInt32(36, true)
  if (header.getInt32(0, true) !== MAGIC || idLength < 1 || idLength > MAX_ID_BYTES) return null
  const start = Math.ceil((HEADER_BYTES + idLength) / 8) * 8
  const frames = (message.byteLength - start) / FRAME_BYTES
  if (frames !== 1 && frames !== 2) return null

  const sequence = Number(header.getBigInt64(4, true))
  const capturedAt = Number(header.getBigInt64(12, true))
  const sampleRate = header.getInt32(20, true)
  const channels = header.getInt32(24, true)
  const level = header.getFloat64(28, true)
  const isCounted = Number.isSafeInteger(sequence) && sequence >= frames - 1
  const isTimed = Number.isSafeInteger(capturedAt) && capturedAt >= 0
  if (!isCounted || !isTimed || sampleRate !== PCM_SAMPLE_RATE || channels !== 1) return null
  if (!(level >= 0 && level <= 100)) return null
  const captureId = readId(message, idLength)
  if (captureId === null) return null

  return {
    frame: { captureId, sequence, capturedAt, sampleRate, channels, level, pcmBase64: '' },
    samples: new Int16Array(message.slice(start)),
    sequences: frames === 2 ? [sequence - 1, sequence] : [sequence],
  }
}
