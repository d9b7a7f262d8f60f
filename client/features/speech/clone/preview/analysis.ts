/** The outline and the length of a synthesised preview. */
import { phoneAudioPort } from '@/audio'
import { base64ToBlob, decodeAudioBlob } from '../audioData'
import { barHeight, flatBars, VOICE_CLONE_BAR_COUNT } from '../bars'

const LOWEST_LEVEL = 0.18
const PEAK_GAIN = 1.8

/** A reported length may be in seconds or in milliseconds; no preview lasts a thousand seconds. */
export function toMilliseconds(length: number | undefined): number {
  // Covers NaN and Infinity as well; 0 means that the length is unknown.
  if (!length || !Number.isFinite(length) || length < 0) return 0
  return Math.round(length > 1000 ? length : length * 1000)
}

/**
 * Silence is raised to 0.18 and drawn 11 px high, so it differs from an unmeasured bar of 8. A
 * peak of 0.5 becomes 0.9, which gives 23 px.
 */
const heightOf = (peak: number): number => barHeight(Math.min(1, Math.max(LOWEST_LEVEL, peak * PEAK_GAIN)))

function peaksOf(samples: Float32Array): number[] {
  // Up to 31 samples at the end are left out by the rounding. With fewer than 32 samples the size
  // is 1, and the blocks past the end are empty with peak 0.
  const size = Math.max(1, Math.floor(samples.length / VOICE_CLONE_BAR_COUNT))
  return Array.from({ length: VOICE_CLONE_BAR_COUNT }, (_, block) =>
    samples
      .subarray(block * size, (block + 1) * size)
      .reduce((peak, one) => Math.max(peak, Math.abs(one)), 0),
  )
}

export async function analyzeClonePreviewAudio(
  base64: string,
): Promise<{ bars: number[]; lengthMs: number }> {
  const phone = phoneAudioPort.getMobileAudioSession()
  if (phone) {
    const { peaks, durationSeconds } = await (await phone.session()).inspectAudio(base64)
    return {
      bars: peaks?.length ? peaks.map(heightOf) : flatBars(),
      lengthMs: toMilliseconds(durationSeconds),
    }
  }
  try {
    const sound = await decodeAudioBlob(base64ToBlob(base64, 'audio/mpeg'))
    return { bars: peaksOf(sound.getChannelData(0)).map(heightOf), lengthMs: toMilliseconds(sound.duration) }
  } catch (error) {
    // A sound that can't be decoded costs only its outline: the clip may still play, and length 0
    // lets another source supply the duration.
    console.warn('[VoiceCloneFlow] ready preview waveform decode failed:', error)
    return { bars: flatBars(), lengthMs: 0 }
  }
}
