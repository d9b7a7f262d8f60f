import { PCM_SAMPLE_RATE } from './samples'

export type RateConverter = (block: Float32Array, takeFrame: (samples: Float32Array) => void) => void

/**
 * Brings blocks of another rate to the pipeline's and cuts them into frames; what is left over waits for
 * the next block. The caller has removed what the lower rate can't hold, and copies the frames.
 */
export function createRateConverter(sampleRate: number, frameSamples: number): RateConverter {
  const step = sampleRate / PCM_SAMPLE_RATE
  const frame = new Float32Array(frameSamples)
  let length = 0
  /** Where the next sample lies, counted from the start of the block; -1 is the last one before it. */
  let position = 0
  let last = 0

  return function convert(block, takeFrame) {
    for (; position <= block.length - 1; position += step) {
      const before = Math.floor(position)
      const from = before < 0 ? last : block[before]!
      const to = block[before + 1] ?? from
      frame[length] = from + (to - from) * (position - before)
      length += 1
      if (length < frameSamples) continue
      takeFrame(frame)
      length = 0
    }
    position -= block.length
    last = block.at(-1) ?? last
  }
}
