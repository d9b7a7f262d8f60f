import type { NativePcmChunk } from '@shared/desktop/nativeSound'
import { computePcmVolumeLevel, decodeBase64Int16Pcm, resampleInt16PcmLinear } from '../pcm/samples'

export interface DecodedChunk {
  samples: Int16Array
  level: number
}

/** A helper's chunk as 16 kHz samples with their loudness. Its samples count as one channel. */
export function decodeNativeChunk({ pcmBase64, sampleRate }: NativePcmChunk): DecodedChunk {
  const samples = resampleInt16PcmLinear(decodeBase64Int16Pcm(pcmBase64), sampleRate)
  return { samples, level: computePcmVolumeLevel(samples) }
}

/** One console line for the first chunk of a start, and one when chunks come before recording. */
export function createChunkLog(source: string) {
  let seen = false
  let waiting = false
  return {
    reset(): void {
      seen = false
      waiting = false
    },
    first(facts: Record<string, unknown>): void {
      if (!seen) console.info('[AudioStream] first chunk of', source, facts)
      seen = true
    },
    beforeRecording(): void {
      if (!waiting) console.info('[AudioStream]', source, 'delivers, nobody records yet')
      waiting = true
    },
    get hasSeenAny(): boolean {
      return seen
    },
  }
}
