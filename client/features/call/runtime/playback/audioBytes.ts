/** Speech as it arrives: base64 of files, and of bare samples. */
import { buildWavHeader, WAV_HEADER_BYTES } from '@shared/util/wav'

export type Bytes = Uint8Array<ArrayBuffer>

/** Throws for a text that is no base64. */
export function decodeBase64(base64: string): Bytes {
  const text = atob(base64)
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < text.length; at += 1) bytes[at] = text.charCodeAt(at)
  return bytes
}

export function detectCallAudioMime(clip: Uint8Array): 'audio/wav' | 'audio/mpeg' {
  const word = (at: number): string => String.fromCharCode(...clip.subarray(at, at + 4))
  return word(0) === 'RIFF' && word(8) === 'WAVE' ? 'audio/wav' : 'audio/mpeg'
}

/** Pieces of 16-bit mono samples as one file. */
export function toWav(parts: readonly Bytes[], sampleRate: number): Bytes {
  const dataBytes = parts.reduce((sum, part) => sum + part.length, 0)
  const file = new Uint8Array(WAV_HEADER_BYTES + dataBytes)
  file.set(buildWavHeader(dataBytes, sampleRate))
  let at = WAV_HEADER_BYTES
  for (const part of parts) {
    file.set(part, at)
    at += part.length
  }
  return file
}

/** Reads the pieces of one clip as samples. A piece may end in the middle of a sample. */
export function createSampleReader(): (piece: Bytes) => Float32Array<ArrayBuffer> {
  let carried: Bytes = new Uint8Array()
  return (piece) => {
    const bytes = new Uint8Array(carried.length + piece.length)
    bytes.set(carried)
    bytes.set(piece, carried.length)
    const view = new DataView(bytes.buffer)
    const samples = new Float32Array(bytes.length >> 1)
    for (let at = 0; at < samples.length; at += 1) samples[at] = view.getInt16(at * 2, true) / 32_768
    carried = bytes.slice(samples.length * 2)
    return samples
  }
}

/**
 * Brings the pieces of one clip to another rate. The platform would resample each piece by itself,
 * without knowing its neighbours, and leave a click at every edge.
 */
export function createResampler(fromRate: number, toRate: number) {
  let read = 0
  let written = 0
  let last = 0
  return (piece: Float32Array<ArrayBuffer>): Float32Array<ArrayBuffer> => {
    if (fromRate === toRate || piece.length === 0) return piece
    const reach = Math.floor(((read + piece.length - 1) * toRate) / fromRate) + 1
    const samples = new Float32Array(reach - written)
    for (let at = 0; at < samples.length; at += 1) {
      const position = ((written + at) * fromRate) / toRate
      const before = Math.floor(position)
      const from = piece[before - read] ?? last
      samples[at] = from + ((piece[before + 1 - read] ?? from) - from) * (position - before)
    }
    read += piece.length
    written = reach
    last = piece.at(-1)!
    return samples
  }
}
