const RATE = 8000

/** A tone as a WAV file in base64; browsers know audio by its content. */
export function toneClip(durationMs: number): string {
  const count = Math.round((RATE * durationMs) / 1000)
  const word = (value: number): string => String.fromCharCode(value & 255, (value >> 8) & 255)
  const long = (value: number): string => word(value) + word(value >> 16)
  const format = word(1) + word(1) + long(RATE) + long(RATE * 2) + word(2) + word(16)
  const samples = Array.from({ length: count }, (_, at) => word(Math.round(9000 * Math.sin(at / 3)))).join('')
  return btoa(
    `RIFF${long(36 + samples.length)}WAVEfmt ${long(16)}${format}data${long(samples.length)}${samples}`,
  )
}
