/** The pipeline's one format: signed 16-bit samples, mono, at this rate. */
export const PCM_SAMPLE_RATE = 16_000

const FULL_SCALE = 32_768
const LEVEL_GAIN = 300
const MAX_LEVEL = 100

/** Samples of a native chunk. An odd byte count is an error. */
export function decodeBase64Int16Pcm(base64: string): Int16Array {
  const text = atob(base64)
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
  return new Int16Array(bytes.buffer)
}

/** Brings samples of any rate to 16000 Hz; the same array when there is nothing to do. */
export function resampleInt16PcmLinear(samples: Int16Array, sampleRate: number): Int16Array {
  if (!Number.isFinite(sampleRate) || sampleRate <= 0 || Math.round(sampleRate) === PCM_SAMPLE_RATE) {
    return samples
  }
  const ratio = sampleRate / PCM_SAMPLE_RATE
  const result = new Int16Array(Math.max(1, Math.round(samples.length / ratio)))
  for (let i = 0; i < result.length; i++) {
    const position = i * ratio
    const before = Math.floor(position)
    const from = samples[before] ?? 0
    const to = samples[Math.min(samples.length - 1, before + 1)] ?? from
    result[i] = Math.round(from + (to - from) * (position - before))
  }
  return result
}

/** Loudness of samples on the meters' scale of 0 to 100. */
export function computePcmVolumeLevel(samples: Int16Array): number {
  if (samples.length === 0) return 0
  let sum = 0
  for (const sample of samples) sum += (sample / FULL_SCALE) ** 2
  return Math.min(MAX_LEVEL, Math.round(Math.sqrt(sum / samples.length) * LEVEL_GAIN))
}

export function floatToInt16Pcm(samples: Float32Array): Int16Array {
  const result = new Int16Array(samples.length)
  for (let i = 0; i < samples.length; i++) {
    const raw = samples[i]!
    const sample = raw > 1 ? 1 : raw < -1 ? -1 : raw
    // Times 32767 above zero and 32768 below, without a branch on a sign that no processor can foretell.
    result[i] = sample * 32_767.5 - Math.abs(sample) * 0.5
  }
  return result
}
