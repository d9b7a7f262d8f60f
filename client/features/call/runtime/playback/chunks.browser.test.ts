import { expect, it } from 'vitest'
import { createCallPlaybackDiagnostics } from '../diagnostics'
import { createChunkPlayer } from './chunks'

const RATE = 24_000
const LEAD_FRAMES = 720
/** In bytes, over and over. Most end in the middle of a sample, and one holds none. */
const ODD_CUTS = [3, 4, 5, 1, 4801, 257, 2, 999]

/** Noise, in which a sample that is doubled, lost or smeared can't hide. */
const speech = Int16Array.from({ length: 20_000 }, (_, at) => Math.imul(at + 1, 2_654_435_761) >> 16)

async function render(cuts: readonly number[], sampleRate: number): Promise<Float32Array> {
  const context = new OfflineAudioContext(1, 2 * RATE, RATE)
  const volume = context.createGain()
  volume.connect(context.destination)
  const player = createChunkPlayer({
    runningGraph: () => ({ volume }),
    playClip: () => expect.unreachable('nothing falls back to a file'),
    onActivity: () => {},
    diagnostics: createCallPlaybackDiagnostics(),
  })
  const bytes = new Uint8Array(speech.buffer)
  for (let at = 0, cut = 0; at < bytes.length; cut += 1) {
    const piece = bytes.subarray(at, (at += cuts[cut % cuts.length]!))
    player.add({ audio: btoa(String.fromCharCode(...piece)), sampleRate, seq: 1, final: at >= bytes.length })
  }
  return (await context.startRendering()).getChannelData(0)
}

/** Less than a tenth of the smallest step of a sample passes for rounding. */
const firstDifference = (heard: Float32Array, wanted: Float32Array): number =>
  heard.findIndex((sample, at) => Math.abs(sample - wanted[at]!) > 0.1 / 32_768)

it('plays chunks of odd lengths as the very samples of the clip, after the lead', async () => {
  const wanted = new Float32Array(2 * RATE)
  wanted.set(
    Float32Array.from(speech, (sample) => sample / 32_768),
    LEAD_FRAMES,
  )
  expect(firstDifference(await render(ODD_CUTS, RATE), wanted)).toBe(-1)
})

it.each([16_000, 22_050, 48_000])('has no seams at %i Hz either, and keeps the length', async (rate) => {
  const whole = await render([speech.byteLength], rate)
  expect(firstDifference(await render(ODD_CUTS, rate), whole)).toBe(-1)
  const frames = whole.findLastIndex((sample) => sample !== 0) + 1 - LEAD_FRAMES
  expect(Math.abs(frames - (speech.length * RATE) / rate)).toBeLessThan(2)
})
