/**
 * The plainest MP3 that still carries speech. It spends bits instead of choosing among code tables: a pair
 * of lines is either silent or written out in full, which takes two code words of one table.
 */
import { FRAME_SAMPLES, toSpectra } from './mp3Spectrum'

export const MP3_SAMPLE_RATE = 22_050

/** MPEG 2 layer 3, no checksum, 160 kbit/s, 22.05 kHz, mono. */
const HEADER = 0xff_f3_e0_c0
const FRAME_BYTES = 522
const SOUND_BITS = (FRAME_BYTES - 13) * 8

type Field = readonly [value: number, width: number]

const TABLE = 29
const SILENT_PAIR: Field = [0b1111, 4]
const FULL_PAIR: Field = [0b0011, 4]
/** A line that is written out is this much and a number of nine bits. */
const SMALLEST = 15
const LARGEST = SMALLEST + 2 ** 9 - 1
const UNIT_GAIN = 210

const widthOf = (fields: readonly Field[]): number => fields.reduce((sum, [, width]) => sum + width, 0)

function pack(fields: readonly Field[]): Buffer {
  const frame = Buffer.alloc(FRAME_BYTES)
  let at = 0
  for (const [value, width] of fields) {
    for (let bit = width - 1; bit >= 0; bit -= 1, at += 1)
      frame[at >> 3]! |= ((value >>> bit) & 1) << (7 - (at & 7))
  }
  return frame
}

function encodePair(pair: readonly number[], step: number): Field[] {
  const sizes = pair.map((line) => Math.min(LARGEST, Math.round(Math.abs(line / step) ** 0.75)))
  if (Math.max(...sizes) < SMALLEST * 0.75) return [SILENT_PAIR]
  const lines = pair.map((line, at): Field => [Math.max(0, sizes[at]! - SMALLEST) * 2 + Number(line < 0), 10])
  return [FULL_PAIR, ...lines]
}

function encodeFrame(lines: Float64Array): Buffer {
  const peak = lines.reduce((most, line) => Math.max(most, Math.abs(line)), 0)
  const gain = Math.max(0, UNIT_GAIN + Math.ceil(4 * Math.log2(peak / LARGEST ** (4 / 3))))
  const sound: Field[] = []
  let [pairs, bits] = [0, 0]
  // From the lowest line up, as far as the frame has room.
  for (; pairs < FRAME_SAMPLES / 2; pairs += 1) {
    const fields = encodePair([lines[2 * pairs]!, lines[2 * pairs + 1]!], 2 ** ((gain - UNIT_GAIN) / 4))
    if (bits + widthOf(fields) > SOUND_BITS) break
    sound.push(...fields)
    bits += widthOf(fields)
  }
  return pack([
    [HEADER, 32],
    // Nothing is borrowed from earlier frames.
    [0, 9],
    [bits, 12],
    [pairs, 9],
    [gain, 8],
    // No scale factors, long blocks only, and the same table in all three regions.
    [0, 10],
    [TABLE, 5],
    [TABLE, 5],
    [TABLE, 5],
    [0, 9],
    ...sound,
  ])
}

export const encodeMp3 = (samples: Int16Array): Buffer => Buffer.concat(toSpectra(samples).map(encodeFrame))
