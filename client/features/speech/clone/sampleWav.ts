/** The one format in which the service takes a voice sample: WAV, 16-bit PCM, mono, 24 kHz. */
import { buildWavHeader, WAV_HEADER_BYTES } from '@shared/util/wav'
import { decodeAudioBlob } from './audioData'

export const VOICE_CLONE_SAMPLE_RATE = 24_000

export const encodePcm16Wav = (samples: Int16Array<ArrayBuffer>, sampleRate: number): Blob =>
  new Blob([buildWavHeader(samples.byteLength, sampleRate), samples], { type: 'audio/wav' })

/**
 * The two factors differ because the 16-bit range is lopsided: -1 becomes -32,768 and 1 becomes
 * 32,767. Fractions are cut off, so 0.5 gives 16,383.
 */
export function floatToPcm16(samples: Float32Array): Int16Array<ArrayBuffer> {
  const pcm = new Int16Array(samples.length)
  for (let index = 0; index < pcm.length; index++) {
    // Int16Array wraps values out of range: without the clamp, 1.5 would turn into -16,386, a loud
    // click.
    const sample = Math.max(-1, Math.min(1, samples[index]!))
    pcm[index] = sample * (sample < 0 ? 32_768 : 32_767)
  }
  return pcm
}

export async function renderMonoPcm(sound: AudioBuffer, sampleRate: number): Promise<Float32Array> {
  // Rounded up so that the end is not cut off: 96,000 frames at 48 kHz become 48,000 at 24 kHz.
  // The minimum of one is there because an offline context can't have zero frames.
  const frames = Math.max(1, Math.ceil((sound.length * sampleRate) / sound.sampleRate))
  // The single output channel makes the context mix stereo down, and its rate makes it resample.
  const context = new OfflineAudioContext(1, frames, sampleRate)
  const source = new AudioBufferSourceNode(context, { buffer: sound })
  source.connect(context.destination)
  source.start()
  return (await context.startRendering()).getChannelData(0)
}

/**
 * Builds the header that a fitting file of this size would have and compares it byte for byte. A
 * WAV with another rate or extra chunks therefore counts as not fitting and gets converted.
 */
async function hasSampleFormat(blob: Blob): Promise<boolean> {
  const dataBytes = blob.size - WAV_HEADER_BYTES
  // Too short for a header, or an odd byte count that can't consist of 16-bit samples.
  if (dataBytes < 0 || dataBytes % 2 !== 0) return false
  const header = new Uint8Array(await blob.slice(0, WAV_HEADER_BYTES).arrayBuffer())
  return buildWavHeader(dataBytes, VOICE_CLONE_SAMPLE_RATE).every((byte, at) => byte === header[at])
}

/** Whatever a recorder made. Fails when that can't be decoded. */
export async function normalizeVoiceCloneSampleWav(blob: Blob): Promise<Blob> {
  if (await hasSampleFormat(blob)) return blob
  const samples = await renderMonoPcm(await decodeAudioBlob(blob), VOICE_CLONE_SAMPLE_RATE)
  return encodePcm16Wav(floatToPcm16(samples), VOICE_CLONE_SAMPLE_RATE)
}
