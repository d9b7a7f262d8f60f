/*
 * Measures a stream through an analyser that is connected to no output. Release disconnects that
 * analyser alone from the source node.
 */
import { sourceOf } from '../graph/captureContext'
import { PCM_SAMPLE_RATE } from '../pcm/samples'

const TRANSFORM_SIZE = 2048
const MAX_MAGNITUDE = 255

/** Listens to a stream without being heard. */
export interface LevelTap {
  /** Mean magnitude over the frequencies that are captured, 0 to 100. */
  read(): number
  release(): void
}

export function tapLevel(context: AudioContext, stream: MediaStream): LevelTap {
  const analyser = context.createAnalyser()
  analyser.fftSize = TRANSFORM_SIZE
  const source = sourceOf(context, stream)
  source.connect(analyser)
  // The array is shorter than the 1024 bins, and the analyser drops what doesn't fit, so the
  // lowest frequencies remain. A ratio of one third keeps 341 bins.
  const captured = Math.min(1, PCM_SAMPLE_RATE / context.sampleRate)
  const magnitudes = new Uint8Array(Math.round(analyser.frequencyBinCount * captured))

  return {
    read() {
      analyser.getByteFrequencyData(magnitudes)
      let sum = 0
      for (const magnitude of magnitudes) sum += magnitude
      return Math.min(100, Math.round((sum / magnitudes.length / MAX_MAGNITUDE) * 100))
    },
    release() {
      source.disconnect(analyser)
    },
  }
}
