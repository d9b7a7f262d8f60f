/*
 * Checks the WAV helpers on generated tones, going through actual decoding and resampling instead
 * of mocks. It covers the untouched pass-through, the conversion, undecodable input and the
 * clamping of samples.
 */
import { expect, it } from 'vitest'
import { encodePcm16Wav, floatToPcm16, normalizeVoiceCloneSampleWav } from './sampleWav'

/**
 * A 440 Hz sine with a peak of 16,000, about half the 16-bit range, so it does not clip.
 */
const tone = (seconds: number, rate: number) =>
  Int16Array.from({ length: seconds * rate }, (_, at) => 16_000 * Math.sin((2 * Math.PI * 440 * at) / rate))

it('passes a file that has the format, and brings any other to 24 kHz at the same pitch', async () => {
  const fitting = encodePcm16Wav(tone(1, 24_000), 24_000)
  // Compares identity: a fitting file is returned as the same blob.
  expect(await normalizeVoiceCloneSampleWav(fitting)).toBe(fitting)

  const converted = await normalizeVoiceCloneSampleWav(encodePcm16Wav(tone(2, 48_000), 48_000))
  const bytes = await converted.arrayBuffer()
  const samples = new Int16Array(bytes, 44)
  expect(new DataView(bytes).getUint32(24, true)).toBe(24_000)
  expect(samples.length).toBe(48_000)
  // This sample lies near a zero crossing, where a shift by one sample changes the value by about
  // 1,800, more than the tolerance.
  expect(Math.abs(samples[10_010]! - tone(2, 24_000)[10_010]!)).toBeLessThan(1000)
})

it('fails on what is no sound', async () => {
  await expect(normalizeVoiceCloneSampleWav(new Blob(['x'.repeat(100)]))).rejects.toThrow(/decode/)
})

it('clamps samples, so that a loud one does not wrap around', () => {
  expect([...floatToPcm16(Float32Array.of(1, -1, 0.5, 1.5, -2))]).toEqual([
    32_767, -32_768, 16_383, 32_767, -32_768,
  ])
})
