/** The spectrum as MP3 stores it: 32 bands by a filter bank, each cut into 18 lines by a cosine transform. */

export const FRAME_SAMPLES = 576
const BANDS = 32
const LINES = 18
const TAPS = 512

const table = (rows: number, columns: number, at: (row: number, column: number) => number) =>
  Array.from({ length: rows }, (_, row) =>
    Float64Array.from({ length: columns }, (_v, column) => at(row, column)),
  )

function dot(one: ArrayLike<number>, other: ArrayLike<number>): number {
  let sum = 0
  for (let index = 0; index < one.length; index += 1) sum += one[index]! * other[index]!
  return sum
}

function bessel(x: number): number {
  let [sum, term] = [1, 1]
  for (let k = 1; k < 30; k += 1) sum += term *= (x / 2 / k) ** 2
  return sum
}

/** A sinc under a Kaiser window that has fallen to half its power at a band's edge, as the decoder's has. */
const KAISER_BETA = 10.7
const CUTOFF = (1.142 * Math.PI) / (2 * BANDS)
const LOW_PASS = Float64Array.from({ length: TAPS }, (_, tap) => {
  const x = tap - TAPS / 2
  const sinc = x === 0 ? CUTOFF / Math.PI : Math.sin(CUTOFF * x) / (Math.PI * x)
  const window = bessel(KAISER_BETA * Math.sqrt(1 - (x / (TAPS / 2)) ** 2)) / bessel(KAISER_BETA)
  // The bands' cosines change their sign every 64 taps.
  return 2 * sinc * window * (-1) ** Math.floor(tap / 64)
})

const BAND_COSINES = table(BANDS, 64, (band, tap) => Math.cos(((2 * band + 1) * (tap - 16) * Math.PI) / 64))
const LINE_COSINES = table(
  LINES,
  2 * LINES,
  (line, at) =>
    (Math.sin(((at + 0.5) * Math.PI) / 36) * Math.cos(((2 * at + 19) * (2 * line + 1) * Math.PI) / 72)) / 9,
)
const ALIAS_SLOPES = [-0.6, -0.535, -0.33, -0.185, -0.095, -0.041, -0.0142, -0.0037]

/** Each band's samples, behind one frame of silence for the first transform to overlap with. */
function splitIntoBands(samples: Int16Array, frames: number): Float64Array[] {
  const bands = table(BANDS, (frames + 1) * LINES, () => 0)
  for (let step = 0; step < frames * LINES; step += 1) {
    const folded = new Float64Array(64)
    const newest = (step + 1) * BANDS - 1
    for (let tap = Math.max(0, newest - samples.length + 1); tap < TAPS && tap <= newest; tap += 1) {
      folded[tap % 64]! += (LOW_PASS[tap]! * samples[newest - tap]!) / 32_768
    }
    // Odd bands come out mirrored, which a change of sign at every second step undoes.
    for (const [band, values] of bands.entries()) {
      values[LINES + step] = dot(BAND_COSINES[band]!, folded) * (band & step & 1 ? -1 : 1)
    }
  }
  return bands
}

/** The decoder turns the lines at each band's edge against each other; here they are turned the other way. */
function reduceAliasing(lines: Float64Array): Float64Array {
  for (let edge = LINES; edge < FRAME_SAMPLES; edge += LINES) {
    for (const [distance, slope] of ALIAS_SLOPES.entries()) {
      const [below, above] = [lines[edge - 1 - distance]!, lines[edge + distance]!]
      lines[edge - 1 - distance] = (below + above * slope) / Math.hypot(1, slope)
      lines[edge + distance] = (above - below * slope) / Math.hypot(1, slope)
    }
  }
  return lines
}

/** The lines of each frame. Two frames more carry what is still inside the filters at the end. */
export function toSpectra(samples: Int16Array): Float64Array[] {
  const frames = Math.ceil(samples.length / FRAME_SAMPLES) + 2
  const bands = splitIntoBands(samples, frames)
  return table(frames, FRAME_SAMPLES, (frame, line) => {
    const overlapped = bands[Math.floor(line / LINES)]!.subarray(frame * LINES, (frame + 2) * LINES)
    return dot(LINE_COSINES[line % LINES]!, overlapped)
  }).map(reduceAliasing)
}
