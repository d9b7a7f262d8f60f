/** Fingerprints of PCM frames: two cheap 32-bit hashes that tell repeated audio from new audio. */

export const PCM_BYTES_PER_MS = 32
export const HASH_A_START = 2166136261
export const HASH_B_START = 2654435769
const HASH_A_FACTOR = 16777619
const HASH_B_FACTOR = 2246822507
export const NON_SILENT_RMS = 120

export interface FrameFingerprint {
  hashA: number
  hashB: number
  nonSilent: boolean
}

/** One running pair of hashes; positions count from 0 in every `mix` call. */
export interface HashPair {
  a: number
  b: number
}

export function mixBytes(pair: HashPair, bytes: Uint8Array): void {
  let { a, b } = pair
  for (let i = 0; i < bytes.length; i += 1) {
    const byte = bytes[i]!
    a = Math.imul(a ^ byte, HASH_A_FACTOR)
    b = Math.imul(b ^ (byte + i), HASH_B_FACTOR)
  }
  pair.a = a >>> 0
  pair.b = b >>> 0
}

/** As `mixBytes`, a whole sample at a time; answers the sum of the squared samples on the way. */
export function mixSamples(pair: HashPair, samples: Int16Array): number {
  let { a, b } = pair
  let energy = 0
  for (let i = 0; i < samples.length; i += 1) {
    const sample = samples[i]!
    const unsigned = sample & 0xffff
    a = Math.imul(a ^ unsigned, HASH_A_FACTOR)
    b = Math.imul(b ^ (unsigned + i), HASH_B_FACTOR)
    energy += sample * sample
  }
  pair.a = a >>> 0
  pair.b = b >>> 0
  return energy
}

export function hashPcmFrame(samples: Int16Array): FrameFingerprint {
  const pair: HashPair = { a: HASH_A_START, b: HASH_B_START }
  mixBytes(pair, new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength))
  let energy = 0
  for (let i = 0; i < samples.length; i += 1) energy += samples[i]! * samples[i]!
  const nonSilent = samples.length > 0 && energy >= NON_SILENT_RMS * NON_SILENT_RMS * samples.length
  return { hashA: pair.a, hashB: pair.b, nonSilent }
}

/** A random 32-bit number that is never 0; `fallback` where the platform has no secure source. */
export function randomSeed(fallback: () => number): number {
  const source = globalThis.crypto
  const drawn =
    typeof source?.getRandomValues === 'function' ? source.getRandomValues(new Uint32Array(1))[0] : 0
  return drawn || fallback()
}
