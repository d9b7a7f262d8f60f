// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AUDIO_UPLINK_TRANSPORT_HIGH_WATER_BYTES, sendRate } from './pacing'
import { createRuntimeAudioUplinkQueue } from '../page/pageQueue'
import { createPacedQueue } from './queue'
import type { UplinkDrop, UplinkQueueOptions } from './queue'
import { plainTimers } from '@shared/util/timers'

/**
 * At 32 bytes a millisecond this is 128 ms of sound.
 */
const FRAME_BYTES = 4096
const FRAME_MS = 128

function setup(options: Partial<UplinkQueueOptions> = {}) {
  // The transport below reads this object on every call, so a test changes the line by assigning
  // to its fields.
  const line = { isConnected: true, buffered: 0, delayMs: 0, accepts: true }
  const sent: { mark: number; at: number }[] = []
  const drops: UplinkDrop[] = []
  const queue = createPacedQueue({
    timers: plainTimers,
    transport: {
      isConnected: () => line.isConnected,
      bufferedAmount: () => line.buffered,
      soundDelayMs: () => line.delayMs,
      sendBinary: (frame) => {
        if (line.accepts) sent.push({ mark: new Uint8Array(frame)[0]!, at: Date.now() })
        return line.accepts
      },
    },
    onDrop: (drop) => drops.push(drop),
    ...options,
  })
  let count = 0
  const speak = (frames = 1): void => {
    for (let i = 0; i < frames; i += 1) {
      count += 1
      // The queue keeps the buffer it gets, so each frame has its own. The fill wraps after 255,
      // so marks tell frames apart only in short tests.
      queue.enqueue(new Uint8Array(FRAME_BYTES).fill(count).buffer)
    }
  }
  const marks = (): number[] => sent.map(({ mark }) => mark)
  const gaps = (): number[] => sent.slice(1).map(({ at }, index) => at - sent[index]!.at)
  return { queue, line, sent, drops, speak, marks, gaps }
}

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('pace', () => {
  // 2750 ms is halfway between 500 and 5000, which gives 1.5; from 5000 on the rate is capped at
  // 2.
  it.each([
    [0, 1],
    [500, 1],
    [2750, 1.5],
    [5000, 2],
    [9000, 2],
  ])('works off %i ms of backlog at %f times real time', (backlog, rate) => {
    expect(sendRate(backlog)).toBeCloseTo(rate)
  })

  it('sends live speech as it comes', async () => {
    const { speak, marks, queue } = setup()
    // The first frame is given credit for its own length. Each 128 ms then earns 128 × 1.02 =
    // 130.56, enough for the next frame.
    for (let i = 0; i < 20; i += 1) {
      speak()
      await vi.advanceTimersByTimeAsync(FRAME_MS)
    }
    expect(marks()).toHaveLength(20)
    expect(queue.snapshot()).toEqual({
      queuedAudioMs: 0,
      totalSentFrames: 20,
      totalDroppedFrames: 0,
      lastSentSeq: 20,
    })
  })

  it('catches up in order after a gap: two frames at once, then at most twice real time', async () => {
    const { speak, marks, gaps, line, queue } = setup()
    line.isConnected = false
    // 60 frames are 7680 ms, too little for anything to be dropped. Credit grows even without a
    // connection, but only up to two frames, hence the two sent at once later.
    for (let i = 0; i < 60; i += 1) {
      speak()
      await vi.advanceTimersByTimeAsync(FRAME_MS)
    }
    expect(marks()).toEqual([])

    line.isConnected = true
    queue.notifyTransportAvailable()
    expect(marks()).toEqual([1, 2])
    await vi.advanceTimersByTimeAsync(FRAME_MS * 60)
    expect(marks()).toEqual(Array.from({ length: 60 }, (_, index) => index + 1))
    // The first gap, between the two frames sent together, is left out; at twice real time the
    // others can't be under 64 ms. The last is near 128 / 1.02, as the pace has fallen again.
    expect(Math.min(...gaps().slice(1))).toBeGreaterThanOrEqual(FRAME_MS / 2)
    expect(gaps().at(-1)).toBeGreaterThan(FRAME_MS * 0.95)
  })

  it('goes on when the clock of the machine is set back', async () => {
    const { speak, marks } = setup()
    speak()
    // Only the wall clock jumps. By default the queue paces on `performance.now()`, and a negative
    // step would count as no time elapsed.
    vi.setSystemTime(Date.now() - 3_600_000)
    for (let i = 0; i < 20; i += 1) {
      await vi.advanceTimersByTimeAsync(FRAME_MS)
      speak()
    }
    expect(marks()).toHaveLength(21)
  })

  it('does not stay late for good after a stall', async () => {
    const { speak, line, queue } = setup()
    for (let ms = 0; ms < 60_000; ms += FRAME_MS) {
      // Refusals in the first two seconds build a backlog. Up to 500 ms `sendRate` gives only 1,
      // so the last part is worked off by the 1.02 pace: 20 ms a second, or 25 seconds for 500 ms.
      line.accepts = ms > 2000
      await vi.advanceTimersByTimeAsync(FRAME_MS)
      speak()
    }
    expect(queue.snapshot().queuedAudioMs).toBe(0)
  })
})

describe('transport', () => {
  it('waits while the socket holds more than half a second of sound', async () => {
    const { speak, marks, line } = setup()
    line.buffered = AUDIO_UPLINK_TRANSPORT_HIGH_WATER_BYTES + 1
    speak()
    await vi.advanceTimersByTimeAsync(1000)
    expect(marks()).toEqual([])
    line.buffered = AUDIO_UPLINK_TRANSPORT_HIGH_WATER_BYTES
    // Exactly 16000 bytes is allowed, and the retry timer of 20 ms notices it without a new frame.
    await vi.advanceTimersByTimeAsync(20)
    expect(marks()).toEqual([1])
  })

  it('waits while sound would be late on the way', async () => {
    const { speak, marks, line } = setup()
    line.delayMs = 1501
    speak()
    await vi.advanceTimersByTimeAsync(1000)
    expect(marks()).toEqual([])
    line.delayMs = 1500
    await vi.advanceTimersByTimeAsync(20)
    expect(marks()).toEqual([1])
  })

  it('keeps a frame that the socket refuses and tries it again', async () => {
    const { speak, marks, line } = setup()
    line.accepts = false
    speak(2)
    await vi.advanceTimersByTimeAsync(500)
    line.accepts = true
    // A refused frame stays at the head and costs no credit, so both go out in order at the next
    // retry.
    await vi.advanceTimersByTimeAsync(FRAME_MS + 20)
    expect(marks()).toEqual([1, 2])
  })

  it('runs no timer while there is no connection', () => {
    const { speak, line } = setup()
    line.isConnected = false
    speak(3)
    // Without a connection the pump does not reschedule itself; the next frame or
    // `notifyTransportAvailable` starts it.
    expect(vi.getTimerCount()).toBe(0)
  })

  it('goes on when an observer fails', async () => {
    vi.spyOn(console, 'debug').mockImplementation(() => undefined)
    const { speak, marks } = setup({
      onSend: () => {
        throw new Error('observer')
      },
    })
    speak(2)
    await vi.advanceTimersByTimeAsync(FRAME_MS)
    expect(marks()).toEqual([1, 2])
  })
})

describe('backlog', () => {
  it('gives up all but the newest half second once more than ten seconds wait', () => {
    const { speak, drops, line, queue } = setup()
    line.isConnected = false
    // 78 frames are 9984 ms, still allowed; one more makes 10112. Four frames would be 512 ms,
    // over the 500 to keep, so three stay and 76 go.
    speak(78)
    expect(drops).toEqual([])
    speak()
    expect(drops).toEqual([
      {
        droppedFromSeq: 1,
        droppedToSeq: 76,
        droppedFrames: 76,
        droppedAudioMs: 76 * FRAME_MS,
        remainingQueueMs: 384,
      },
    ])
    expect(queue.snapshot()).toMatchObject({ queuedAudioMs: 384, totalDroppedFrames: 76 })
  })

  it('owns a copy of exactly the frame on the page, where buffers are used again', () => {
    const sent: ArrayBuffer[] = []
    let isConnected = false
    const queue = createRuntimeAudioUplinkQueue({
      transport: {
        isConnected: () => isConnected,
        bufferedAmount: () => 0,
        soundDelayMs: () => 0,
        sendBinary: (frame) => sent.push(frame) > 0,
      },
    })
    const shared = new Uint8Array(FRAME_BYTES * 2).fill(7)
    // This is a view of the second half only, overwritten right after; the sent frame must still
    // be 4096 bytes of 7.
    queue.enqueue(shared.subarray(FRAME_BYTES))
    shared.fill(0)
    isConnected = true
    queue.notifyTransportAvailable()
    expect(sent).toEqual([new Uint8Array(FRAME_BYTES).fill(7).buffer])
    expect(queue.enqueue(new ArrayBuffer(0))).toBe(false)
  })

  it('starts afresh after clear and takes nothing after dispose', async () => {
    const { queue, speak, marks, line } = setup()
    line.isConnected = false
    speak(5)
    queue.clear()
    line.isConnected = true
    speak()
    // The mark counts what the test has spoken, while the queue's own numbering starts at 1 again
    // after clear.
    expect(marks()).toEqual([6])
    expect(queue.snapshot().lastSentSeq).toBe(1)
    queue.dispose()
    expect(queue.enqueue(new ArrayBuffer(FRAME_BYTES))).toBe(false)
    expect(vi.getTimerCount()).toBe(0)
  })
})
