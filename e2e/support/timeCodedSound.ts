import { writeFileSync } from 'node:fs'
import { wavFile } from '../../local/service/sound'

/**
 * A sound that carries its own clock: its pitch rises steadily, so every short piece tells which moment
 * of the file it is. Missing, doubled or misplaced sound shows as a jump of that clock.
 */
const RATE = 16_000
const LOWEST_HZ = 400
const RISE_HZ_PER_SECOND = 100
const LEVEL = 12_000
const WINDOW = 2048

export function writeTimeCodedSound(path: string, seconds: number): void {
  const samples = new Int16Array(seconds * RATE)
  let phase = 0
  for (let index = 0; index < samples.length; index += 1) {
    phase += (2 * Math.PI * (LOWEST_HZ + (RISE_HZ_PER_SECOND * index) / RATE)) / RATE
    samples[index] = Math.round(Math.sin(phase) * LEVEL)
  }
  writeFileSync(path, wavFile(Buffer.from(samples.buffer)))
}

/** The pitch of a piece, from the times at which it crosses zero upwards. */
function pitch(samples: Int16Array): number | null {
  let first = -1
  let last = -1
  let crossings = 0
  let loudest = 0
  for (let index = 1; index < samples.length; index += 1) {
    const [before, now] = [samples[index - 1]!, samples[index]!]
    loudest = Math.max(loudest, Math.abs(now))
    if (before >= 0 || now < 0) continue
    const at = index - 1 + -before / (now - before)
    if (first < 0) first = at
    else crossings += 1
    last = at
  }
  return loudest > LEVEL / 20 && crossings > 4 ? (crossings * RATE) / (last - first) : null
}

/** For each piece of a recording the second of the file that it plays; null where it is silent. */
export function readTimeCode(wav: Buffer): (number | null)[] {
  const pcm = wav.subarray(44)
  const samples = new Int16Array(pcm.buffer.slice(pcm.byteOffset, pcm.byteOffset + pcm.length))
  const times: (number | null)[] = []
  for (let start = 0; start + WINDOW <= samples.length; start += WINDOW) {
    const hertz = pitch(samples.subarray(start, start + WINDOW))
    times.push(hertz === null ? null : (hertz - LOWEST_HZ) / RISE_HZ_PER_SECOND)
  }
  return times
}

export const PIECE_SECONDS = WINDOW / RATE

const median = (values: number[]): number => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

/**
 * How far the sound's own clock runs ahead of the recording, at every stretch where that stays the same.
 * One value: nothing is missing, doubled or out of order. A pause adds a higher one. A crackle of the
 * machine's sound disturbs a piece or two, but never what follows.
 */
export function clockOffsets(wav: Buffer): number[] {
  const offsets = readTimeCode(wav).flatMap((time, index) =>
    time === null ? [] : [time - index * PIECE_SECONDS],
  )
  const steady = offsets.map((_, index) => median(offsets.slice(Math.max(0, index - 2), index + 3)))
  const stretches: number[] = []
  for (const offset of steady) {
    const last = stretches.at(-1)
    if (last === undefined || Math.abs(offset - last) > PIECE_SECONDS / 3) stretches.push(offset)
  }
  return stretches
}
