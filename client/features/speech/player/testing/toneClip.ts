import { buildWavHeader } from '@shared/util/wav'

const RATE = 8000

/** A tone as a WAV file in base64; browsers know audio by its content. */
export function toneClip(durationMs: number): string {
  const samples = Int16Array.from({ length: Math.round((RATE * durationMs) / 1000) }, (_, at) =>
    Math.round(9000 * Math.sin(at / 3)),
  )
  const bytes = [...buildWavHeader(samples.byteLength, RATE), ...new Uint8Array(samples.buffer)]
  return btoa(bytes.map((byte) => String.fromCharCode(byte)).join(''))
}
