// @vitest-environment node
import { describe, expect, it } from 'vitest'
import {
  computePcmVolumeLevel,
  decodeBase64Int16Pcm,
  floatToInt16Pcm,
  resampleInt16PcmLinear,
} from './samples'

// Each pair has the low byte first: 01 00 is 1, ff ff is -1 and 00 80 is -32768. Three bytes don't
// fill whole samples, so the array constructor throws.
it('reads little-endian samples, and refuses half a sample', () => {
  expect([...decodeBase64Int16Pcm(btoa('\x01\x00\xff\xff\x00\x80'))]).toEqual([1, -1, -32768])
  expect(() => decodeBase64Int16Pcm(btoa('\x01\x00\xff'))).toThrow()
})

describe('resampling to 16 kHz', () => {
  // At 48000 Hz three samples become one, and 1024 / 3 rounds to 341. An empty chunk still yields
  // one sample, the smallest length given.
  it.each([
    [48_000, 3072, 1024],
    [48_000, 1024, 341],
    [44_100, 441, 160],
    [8000, 100, 200],
    [48_000, 0, 1],
  ])('turns a chunk at %i Hz of %i samples into %i', (rate, before, after) => {
    expect(resampleInt16PcmLinear(new Int16Array(before), rate)).toHaveLength(after)
  })

  it('interpolates, and ends on the last sample', () => {
    // The positions advance by 0.5. The last, 2.5, has no right neighbour, so the final 200 is
    // repeated.
    expect([...resampleInt16PcmLinear(Int16Array.of(0, 100, 200), 8000)]).toEqual([0, 50, 100, 150, 200, 200])
  })

  // toBe asks for the very same array, not a copy; 16000.3 counts as 16000 after rounding.
  it.each([16_000, 16_000.3, 0, -1, Number.NaN])('leaves samples at a rate of %d as they are', (rate) => {
    const samples = Int16Array.of(1, 2, 3)
    expect(resampleInt16PcmLinear(samples, rate)).toBe(samples)
  })
})

// 109 / 32768 times 300 is about 0.998, which rounds to 1; full scale would give about 300 and is
// capped at 100.
it.each([
  ['nothing', [], 0],
  ['silence', [0, 0], 0],
  ['a three-hundredth of full scale', [109, -109], 1],
  ['full scale', [-32768, 32767], 100],
])('measures %s', (_name, samples, level) => {
  expect(computePcmVolumeLevel(Int16Array.from(samples))).toBe(level)
})

it('converts floats within the range of 16 bits, toward zero', () => {
  const floats = Float32Array.of(1, 1.5, -1, -2, 0.5, -0.5, 0.3, -0.00001, Number.NaN)
  expect([...floatToInt16Pcm(floats)]).toEqual([32767, 32767, -32768, -32768, 16383, -16384, 9830, 0, 0])
})
