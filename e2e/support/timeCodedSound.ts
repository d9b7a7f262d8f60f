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
/** What the client sends at once, and what the browser's sound is made of. */
const FRAME = 2048
const BLOCK = 128
export const FRAME_SECONDS = FRAME / RATE
const SETTLING_FRAMES = 4
const BREAK = 0.3

export function writeTimeCodedSound(path: string, seconds: number, fromSecond = 0): void {
  const samples = new Int16Array(seconds * RATE)
  let phase = 0
  for (let index = 0; index < samples.length; index += 1) {
    phase += (2 * Math.PI * (LOWEST_HZ + RISE_HZ_PER_SECOND * (fromSecond + index / RATE))) / RATE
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

/** For each frame of a recording the second of the file that it plays; null where it is silent. */
export function readTimeCode(wav: Buffer): (number | null)[] {
  return framesOf(wav).map((frame) => {
    const hertz = pitch(frame)
    return hertz === null ? null : (hertz - LOWEST_HZ) / RISE_HZ_PER_SECOND
  })
}

function framesOf(wav: Buffer): Int16Array[] {
  const pcm = wav.subarray(44)
  const samples = new Int16Array(pcm.buffer.slice(pcm.byteOffset, pcm.byteOffset + pcm.length))
  return Array.from({ length: Math.floor(samples.length / FRAME) }, (_, index) =>
    samples.subarray(index * FRAME, (index + 1) * FRAME),
  )
}

/** A steady tone foretells its next sample from the last two; how far the real one is from that, 0 to 2. */
const surprise = (turn: number, level: number, before: number, last: number, next: number): number =>
  Math.abs(next - (2 * Math.cos(turn) * last - before)) / level

export interface SoundReport {
  /** Seconds by which the sound's own clock runs ahead of the recording: sound that is missing. */
  missingSeconds: number
  /** Places where one frame doesn't go on from the frame before it: lost, doubled or out of order. */
  brokenEdges: number
}

/**
 * Compares what arrived with the file. The client handles whole frames, so its faults show at their
 * edges; a machine that is too busy for its own sound breaks it anywhere, and that is not counted.
 */
export function compareSound(wav: Buffer): SoundReport {
  // The browser's sound processing needs a moment to settle.
  const frames = framesOf(wav).slice(SETTLING_FRAMES)
  const times = readTimeCode(wav).slice(SETTLING_FRAMES)
  let edges = 0
  let elsewhere = 0
  frames.forEach((frame, index) => {
    const time = times[index]
    const previous = frames[index - 1]
    if (time == null || !previous || times[index - 1] == null) return
    const turn = (2 * Math.PI * (LOWEST_HZ + RISE_HZ_PER_SECOND * time)) / RATE
    const level = frame.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
    const at = (position: number): number => (position < 0 ? previous[FRAME + position]! : frame[position]!)
    const isBroken = (position: number): boolean =>
      surprise(turn, level, at(position - 2), at(position - 1), at(position)) > BREAK
    if (isBroken(0) || isBroken(1)) edges += 1
    for (let position = BLOCK; position < FRAME; position += BLOCK) {
      if (isBroken(position) || isBroken(position + 1)) elsewhere += 1
    }
  })
  const heard = times.flatMap((time, index) => (time === null ? [] : [{ time, index }]))
  const first = heard[0]
  const last = heard.at(-1)
  const span = first && last ? last.time - first.time - (last.index - first.index) * FRAME_SECONDS : 0
  // One block in sixteen begins a frame: as many breaks of the machine fall on an edge by chance.
  const byChance = Math.ceil(elsewhere / (FRAME / BLOCK - 1))
  return { missingSeconds: span, brokenEdges: Math.max(0, edges - byChance) }
}
