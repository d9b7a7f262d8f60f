// @vitest-environment node
import { expect, it } from 'vitest'
import { encodeBinaryMessage } from '../../../../../local/phone/binaryChannel'
import { parseMobileAudioBinaryFrame } from './binaryFrame'

const silence = new Int16Array(2048)
/**
 * Each sample differs from the others, so a shifted or swapped frame would show.
 */
const counting = Int16Array.from({ length: 2048 }, (_, index) => index - 1000)
const message = { captureId: 'a:capture:1', sequence: 9, capturedAt: 1280, level: 40, frames: [silence] }

it('reads one or two frames behind an id of any length', () => {
  // The short id takes 5 bytes, so the samples begin at 48 after padding. 128 times "ü" is 256
  // bytes in UTF-8, the longest id allowed, and ends at 296, which needs no padding.
  for (const captureId of ['short', 'ü'.repeat(128)]) {
    const parsed = parseMobileAudioBinaryFrame(
      encodeBinaryMessage({ ...message, captureId, frames: [counting] }),
    )
    expect(parsed).toMatchObject({
      frame: { captureId, sequence: 9, capturedAt: 1280, level: 40, sampleRate: 16_000, channels: 1 },
      sequences: [9],
    })
    expect(parsed?.samples).toEqual(counting)
  }
  const two = parseMobileAudioBinaryFrame(encodeBinaryMessage({ ...message, frames: [silence, counting] }))
  // The sequence 9 names the last frame, so the pair is 8 and 9. Sample 2049 is the second of the
  // counting frame: 1 - 1000 = -999.
  expect([two?.sequences, two?.samples.length, two?.samples[2049]]).toEqual([[8, 9], 4096, -999])
})

/**
 * Changes a well-formed message in place, at fixed offsets: the sequence at 4, the id's length at
 * 36, the id itself from 40.
 */
function damaged(change: (view: DataView) => void): ArrayBuffer {
  const buffer = encodeBinaryMessage(message)
  change(new DataView(buffer))
  return buffer
}

// Each row spoils one thing about a message. Half a frame leaves 0.5 as the frame count, 0xff
// can't occur in UTF-8, and 2 ** 60 lies beyond the integers that a number holds exactly. A pair
// with sequence 0 would have to begin at -1.
it.each<[string, unknown]>([
  ['a text', 'bound'],
  ['less than a header', new ArrayBuffer(39)],
  ['another magic', encodeBinaryMessage({ ...message, magic: 1 })],
  ['half a frame', encodeBinaryMessage(message).slice(0, -2048)],
  ['no frame', encodeBinaryMessage({ ...message, frames: [] })],
  ['three frames', encodeBinaryMessage({ ...message, frames: [silence, silence, silence] })],
  ['no id', encodeBinaryMessage({ ...message, captureId: '' })],
  ['an id that is too long', encodeBinaryMessage({ ...message, captureId: 'x'.repeat(257) })],
  ['an id beyond the end', damaged((view) => view.setInt32(36, 2_000_000_000, true))],
  ['an id that is no text', damaged((view) => view.setUint8(40, 0xff))],
  ['a negative sequence', encodeBinaryMessage({ ...message, sequence: -1 })],
  [
    'a pair that would begin before 0',
    encodeBinaryMessage({ ...message, sequence: 0, frames: [silence, silence] }),
  ],
  ['a sequence beyond exact numbers', damaged((view) => view.setBigInt64(4, 2n ** 60n, true))],
  ['a negative time', encodeBinaryMessage({ ...message, capturedAt: -1 })],
  ['another rate', encodeBinaryMessage({ ...message, sampleRate: 24_000 })],
  ['stereo', encodeBinaryMessage({ ...message, channels: 2 })],
  ['a level beyond 100', encodeBinaryMessage({ ...message, level: 101 })],
  ['no level', encodeBinaryMessage({ ...message, level: Number.NaN })],
])('refuses %s', (_what, data) => {
  // Refusal is a null and not an exception, even for an id that can't be decoded.
  expect(parseMobileAudioBinaryFrame(data)).toBeNull()
})
