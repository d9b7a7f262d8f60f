// @vitest-environment node
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { isRealtimePcmWorkletMessage, type RealtimePcmWorkletMessage } from './workletMessages'

const registerProcessor = vi.fn()
let script: typeof import('./realtimePcmCaptureProcessor')
let posted: RealtimePcmWorkletMessage[]

/**
 * Keeps the posted messages as they are. It ignores the transfer list, so their buffers stay
 * readable for the tests.
 */
class FakePort {
  onmessage: ((event: { data: unknown }) => void) | null = null
  postMessage = (message: RealtimePcmWorkletMessage): void => void posted.push(message)
}

// The script extends AudioWorkletProcessor and calls registerProcessor while it loads. The globals
// must therefore stand before the import, which is why it is a dynamic one.
beforeAll(async () => {
  vi.stubGlobal(
    'AudioWorkletProcessor',
    class {
      port = new FakePort()
    },
  )
  vi.stubGlobal('registerProcessor', registerProcessor)
  // In seconds; the messages give the time in milliseconds, hence the 1500 expected below.
  vi.stubGlobal('currentTime', 1.5)
  script = await import('./realtimePcmCaptureProcessor')
})

beforeEach(() => {
  posted = []
})

const createProcessor = (outputFrameSamples?: unknown) =>
  new script.RealtimePcmCaptureProcessor({ processorOptions: { outputFrameSamples } })
/**
 * One input with one channel, in the nested form that process receives.
 */
const block = (value: number, length = 128): Float32Array[][] => [[new Float32Array(length).fill(value)]]
const samplesOf = (message: RealtimePcmWorkletMessage): Int16Array => new Int16Array(message.pcm)

it('registers under the name by which nodes are made', () => {
  expect(registerProcessor).toHaveBeenCalledWith(
    'rovuze-realtime-pcm-capture',
    script.RealtimePcmCaptureProcessor,
  )
})

// Covers both limits, the cut of a fraction, and the default for what is not a number.
it.each([
  [100, 128],
  [99_999, 16_384],
  [2048.7, 2048],
  ['long', 2048],
  [undefined, 2048],
])('takes a frame length of %s as %i', (wanted, length) => {
  expect(script.normalizeOutputFrameSamples(wanted)).toBe(length)
})

describe('a processor', () => {
  it('posts a frame that the page accepts after every 16 blocks', () => {
    const processor = createProcessor(2048)
    // 16 blocks of 128 samples make 2048. Of 33 blocks, 32 fill two frames and the last stays
    // pending, so only two messages are expected.
    for (let i = 0; i < 33; i++) processor.process(block(i < 16 ? 0.5 : -1), [])
    expect(posted.map(({ sequence }) => sequence)).toEqual([1, 2])
    expect(posted.every(isRealtimePcmWorkletMessage)).toBe(true)
    expect(posted[0]).toMatchObject({ captureAudioTimeMs: 1500 })
    // 0.5 times 32767 is 16383.5, which the 16-bit array cuts to 16383; negative samples are
    // scaled by 32768, so -1 reaches the lowest value.
    expect(new Set(samplesOf(posted[0]!))).toEqual(new Set([16_383]))
    expect(new Set(samplesOf(posted[1]!))).toEqual(new Set([-32_768]))
  })

  it('carries what is over into the next frame', () => {
    const processor = createProcessor(200)
    processor.process(block(0.1), [])
    processor.process(block(0.2), [])
    processor.process(block(0.3, 144), [])
    const [first, second] = posted.map(samplesOf)
    // The first frame holds 128 samples of 0.1 and 72 of 0.2. The other 56 of 0.2 open the second,
    // and 144 of 0.3 complete it to 200, so 9830 first appears at index 56.
    expect([first!.indexOf(6553), second!.indexOf(9830)]).toEqual([128, 56])
  })

  it('is silent, lives without input, and ends with a stop message', () => {
    const processor = createProcessor(128)
    const output = [[Float32Array.of(1, 1)]]
    expect(processor.process([[]], output)).toBe(true)
    expect([...output[0]![0]!]).toEqual([0, 0])

    // These 100 samples wait for 28 more. The next block would complete the frame, so an empty
    // list shows that the stop has dropped them and ended the work.
    processor.process(block(0.1, 100), [])
    processor.port.onmessage?.({ data: { type: 'stop' } } as MessageEvent)
    expect(processor.process(block(0.1), [])).toBe(false)
    expect(posted).toEqual([])
  })
})

// Each row spoils one field of a valid message. The sizes lie one sample to either side of 4096
// bytes, and the Uint8Array has the right length but is no ArrayBuffer.
it.each([
  { sequence: 0 },
  { sequence: 1.5 },
  { captureAudioTimeMs: -1 },
  { captureAudioTimeMs: Number.NaN },
  { pcm: new ArrayBuffer(4094) },
  { pcm: new ArrayBuffer(4098) },
  { pcm: new Uint8Array(4096) },
  { type: 'stop' },
])('does not accept a message with %o', (wrong) => {
  const message = { type: 'pcm', sequence: 1, captureAudioTimeMs: 0, pcm: new ArrayBuffer(4096) }
  expect(isRealtimePcmWorkletMessage(message)).toBe(true)
  expect(isRealtimePcmWorkletMessage({ ...message, ...wrong })).toBe(false)
})
