/** The little that the service needs to know about sound: how loud it is, and a file to put it in. */
import { buildWavHeader } from '../../src/shared/util/wav'

const RATE = 16_000

/** Mono PCM, as it arrived, with the header that makes it a file. */
export const wavFile = (pcm: Buffer, rate = RATE): Buffer =>
  Buffer.concat([buildWavHeader(pcm.length, rate), pcm])

/** Root mean square of 16-bit samples. */
export function loudness(pcm: Buffer): number {
  const samples = Math.floor(pcm.length / 2)
  if (samples === 0) return 0
  let sum = 0
  for (let index = 0; index < samples; index += 1) sum += pcm.readInt16LE(index * 2) ** 2
  return Math.sqrt(sum / samples)
}

/** Loudness above which a piece counts as speech. */
export const SPEECH_LEVEL = 200
