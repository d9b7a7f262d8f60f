/** A call on a bad line, judged by what the service hears of it and by what its user hears. */
import { expect, it, onTestFinished, vi } from 'vitest'
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { installFakeDevices } from '../testing/fakeDevices'
import { createCallLinkRuntime } from './runtime'

/**
 * The lanes move on once per step, eight times in the length of a frame, so ages and arrivals are
 * no finer than 16 ms.
 */
const STEP_MS = 16
const FRAME_MS = 128
const FRAME_BYTES_PER_SECOND = 32_000
const SPEECH_RATE = 3000
const PIECE_SECONDS = 0.5
/** In base64. */
const SPEECH_BYTES_PER_SECOND = 8000

const now = (): number => Math.round(performance.now())
/**
 * Milliseconds to seconds with one decimal: 2176 becomes 2.2.
 */
const seconds = (ms: number): number => Math.round(ms / 100) / 10

/** One direction. Like the buffers on the way, it takes everything at once and passes it on at its own pace. */
function createLane() {
  let waiting: { bytes: number; arrive(): void; owner: object }[] = []
  // Bytes that the lane may still let through: the budget grows with every step and shrinks by
  // what has passed.
  let passable = 0
  return {
    bytesPerSecond: 10 * FRAME_BYTES_PER_SECOND,
    take: (owner: object, bytes: number, arrive: () => void): void =>
      void waiting.push({ owner, bytes, arrive }),
    // `take` and `forget` know a message by its socket, so one that closes takes back its own
    // messages and leaves those of its successor.
    forget: (left: object): void => void (waiting = waiting.filter(({ owner }) => owner !== left)),
    pass(): void {
      // An idle lane saves up nothing, or the first burst after a pause would pass at once. While
      // something waits, the budget adds up over the steps. At a rate of 0.75 the way down gains
      // 96 bytes a step, so a piece of 4000 characters needs 42 steps, about 670 ms for half a
      // second of speech.
      passable = waiting.length > 0 ? passable + (this.bytesPerSecond * STEP_MS) / 1000 : 0
      while (waiting[0] && waiting[0].bytes <= passable) {
        // Taken out before `arrive` runs, because that may add messages or have the list replaced
        // by `forget`. The loop therefore reads `waiting` afresh each time.
        const { bytes, arrive } = waiting.shift()!
        passable -= bytes
        arrive()
      }
    },
  }
}

/** Every piece of speech is marked with the tenth of a second in which it was said. */
function markedPiece(): string {
  const mark = Math.round(now() / 100)
  // The mark fills the piece as 16-bit samples, low byte first. At 4000 ms it is 40, so the bytes
  // are 40 and 0, and `copyToChannel` below gets 40 / 32 768 back as 4000 ms. 1500 samples are
  // 3000 bytes, or 4000 characters in base64, which gives the 8000 per second above.
  return btoa(String.fromCharCode(mark & 255, mark >> 8).repeat(SPEECH_RATE * PIECE_SECONDS))
}

/** Notes when each piece sounds, on a context whose clock runs. */
function listen(context: object) {
  const heard: { saidAt: number; at: number }[] = []
  const startedAt = now()
  // Starts at 0 here and follows the fake clock. `start` adds the same `startedAt` to turn a time
  // of the context back into one of the test.
  Object.defineProperty(context, 'currentTime', { get: () => (now() - startedAt) / 1000 })
  Object.assign(context, {
    createBuffer: (_channels: number, length: number) => ({
      length,
      copyToChannel(samples: Float32Array) {
        Object.assign(this, { saidAt: Math.round(samples[0]! * 32_768) * 100 })
      },
      getChannelData: () => new Float32Array(),
    }),
    createBufferSource() {
      const timers: ReturnType<typeof setTimeout>[] = []
      const source = new EventTarget()
      return Object.assign(source, {
        buffer: { length: 0, saidAt: 0 },
        connect() {},
        start(when: number) {
          const { saidAt, length } = this.buffer
          const at = startedAt + when * 1000
          // 24 samples last a millisecond at 24 000 per second, so a buffer of 12 000 ends 500 ms
          // after it began.
          timers.push(
            setTimeout(() => heard.push({ saidAt, at }), at - now()),
            setTimeout(() => source.dispatchEvent(new Event('ended')), at - now() + length / 24),
          )
        },
        // With both timers gone, a piece that is stopped before its start doesn't count as heard.
        stop: () => timers.forEach(clearTimeout),
      })
    },
  })
  return heard
}

/**
 * Sets up a running call whose sockets talk to a simulated service over two lanes. The fake clock
 * comes first, since all that follows reads it or sets timers on it.
 */
async function openCall() {
  vi.useFakeTimers()
  const devices = installFakeDevices()
  const [up, down] = [createLane(), createLane()]
  /** The age of each frame that has arrived. */
  const frameAges: number[] = []
  class LineSocket extends FakeSocket {
    constructor(url: string) {
      super(url)
      // Opening costs a trip up and a trip down, so on a dead line a socket stays unopened. It may
      // have been closed meanwhile, hence the look at its state on arrival.
      up.take(this, 100, () => down.take(this, 100, () => this.readyState === 0 && this.arrive()))
    }
    private arrive(): void {
      this.opens()
      this.hears({ action: 'start_response' })
    }
    /**
     * The state is checked when the message arrives and not when it is sent, as the socket may
     * close in between.
     */
    hears(message: object): void {
      const text = JSON.stringify(message)
      down.take(this, text.length, () => this.readyState === FakeSocket.OPEN && this.says(text))
    }
    /** What it has sent still arrives. */
    override close(): void {
      super.close()
      down.forget(this)
    }
    /**
     * The service answers every text message with a pong. Binary data are the microphone's frames,
     * whose age is taken on arrival, even if the socket has closed by then.
     */
    override send(data: string | ArrayBuffer): void {
      const sentAt = now()
      if (typeof data === 'string') up.take(this, data.length, () => this.hears({ action: 'pong' }))
      else up.take(this, data.byteLength, () => frameAges.push(now() - sentAt))
    }
  }
  vi.stubGlobal('WebSocket', LineSocket)
  FakeSocket.all = []

  const call = createCallLinkRuntime({ onDeviceError: () => {} })
  const connect = (): unknown => call.connect('wss://service.test/')
  // Plays the part of the caller that reconnects: a new attempt starts one second after a socket
  // has closed.
  call.setOnSocketClosed(() => setTimeout(connect, 1000))
  // The clock has to move while the preparation is awaited: a fake timer in it would otherwise
  // never fire.
  await Promise.all([call.prepareMicrophone(null), vi.advanceTimersByTimeAsync(50)])
  // The playback context exists by now, and it gets its clock before the connection can bring any
  // speech to schedule on it.
  const heard = listen(devices.openContexts(24_000)[0]!)
  void connect()
  const timers = [
    setInterval(() => [up, down].forEach((lane) => lane.pass()), STEP_MS),
    setInterval(devices.capture, FRAME_MS),
  ]
  // Enough for the handshake. The way up passes before the way down, and a fresh lane lets 5120
  // bytes through per step, so a waiting socket can open within one step.
  await vi.advanceTimersByTimeAsync(100)
  // The intervals are fake ones, so they are cleared and the call is disposed of before the real
  // timers return.
  onTestFinished(() => {
    timers.forEach(clearInterval)
    call.dispose()
    vi.useRealTimers()
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  })

  const isOpen = (socket: FakeSocket): boolean => socket.readyState === FakeSocket.OPEN
  let clips = 0
  return {
    call,
    heard,
    frameAges,
    // 1 is just what each direction needs. 0.75 gives 24 000 bytes per second up and 6000 down.
    setRate(ofNeeded: number): void {
      up.bytesPerSecond = ofNeeded * FRAME_BYTES_PER_SECOND
      down.bytesPerSecond = ofNeeded * SPEECH_BYTES_PER_SECOND
    },
    /** The other side says one sentence, whose translation comes at the pace of speech or at once. */
    async speak(length: number, atOnce = false): Promise<void> {
      const seq = (clips += 1)
      // Four seconds make eight pieces, and the one at 3.5 is final.
      for (let at = 0; at < length; at += PIECE_SECONDS) {
        const final = at + PIECE_SECONDS >= length
        const data = { audio: markedPiece(), sampleRate: SPEECH_RATE, seq, final }
        // Goes to the newest open socket. Without one the piece is lost, but its time passes all
        // the same, as it does for somebody who talks on.
        const served = FakeSocket.all.findLast(isOpen) as LineSocket | undefined
        served?.hears({ action: 'tts_audio_chunk', data })
        if (!atOnce) await vi.advanceTimersByTimeAsync(PIECE_SECONDS * 1000)
      }
    },
  }
}

it('says within ten seconds that the line is dead, and carries nothing old once it is back', async () => {
  const { call, heard, frameAges, setRate, speak } = await openCall()
  for (let sentence = 0; sentence < 3; sentence += 1) await speak(4)
  setRate(0)
  // Four seconds without an answer are not yet taken for a dead line, ten are.
  await speak(4)
  expect([call.localConnectionState, call.inputLevel]).toEqual(['connected', 100])
  await speak(6)
  expect([call.localConnectionState, call.inputLevel]).toEqual(['reconnecting', 0])
  for (let sentence = 0; sentence < 15; sentence += 1) await speak(4)
  // Or the next line, a good one, would begin with the warning of a slow one.
  expect(call.isLosingSpeech).toBe(false)
  const isBackAt = now()
  setRate(10)
  for (let sentence = 0; sentence < 8; sentence += 1) await speak(4)

  expect(call.localConnectionState).toBe('connected')
  expect(Math.max(...heard.map(({ saidAt, at }) => at - saidAt))).toBeLessThan(3000)
  // A piece from before the loss would give a negative number here, but the limit above catches it
  // if it is too old. The test also fails if nothing sounds after the return.
  expect(seconds(heard.find(({ at }) => at > isBackAt)!.saidAt - isBackAt)).toBeLessThan(15)
  // What the platform had taken before anyone could know comes in the end.
  const late = frameAges.filter((age) => age > 1000)
  // Allows 16 frames, which are 2048 ms. With a 17th it would be 2.2 seconds.
  expect(seconds(late.length * FRAME_MS)).toBeLessThanOrEqual(2.1)
})

it('stays close to what is said on a line that is too thin for it', async () => {
  const { call, heard, frameAges, setRate, speak } = await openCall()
  setRate(0.75)
  for (let sentence = 0; sentence < 18; sentence += 1) await speak(4)
  const isGoodAt = now()
  setRate(10)
  for (let sentence = 0; sentence < 3; sentence += 1) await speak(4)

  expect(call.started).toBe(true)
  expect(Math.max(...frameAges)).toBeLessThan(4000)
  expect(Math.max(...heard.map(({ saidAt, at }) => at - saidAt))).toBeLessThan(4000)
  const heardMeanwhile = heard.filter(({ saidAt }) => saidAt < isGoodAt).length
  // 18 sentences of eight pieces are 144, of which at least 44 have to be heard. Staying close may
  // cost words, but not nearly all of them.
  expect(heardMeanwhile / (18 * 8)).toBeGreaterThan(0.3)
  expect(heard.length - heardMeanwhile).toBeGreaterThan(12)
})

it.each([0.9, 0.75, 0.5, 0.25])(
  'says for as long as it holds that a line carries only %s of what is said',
  async (rate) => {
    const { call, setRate } = await openCall()
    /** When it began to be said, and when it ceased. */
    const changes: number[] = []
    async function talk(length: number): Promise<void> {
      // An odd number of changes means that the loss is being shown. A time is noted when the flag
      // differs from that, looked up every 100 ms.
      for (const endsAt = now() + length * 1000; now() < endsAt; await vi.advanceTimersByTimeAsync(100))
        if (call.isLosingSpeech !== (changes.length % 2 === 1)) changes.push(seconds(now()))
    }
    await talk(10)
    // A pause of the line that costs no more than a syllable.
    setRate(0)
    await talk(1.2)
    setRate(10)
    await talk(10)
    expect(changes).toEqual([])

    const isThinAt = seconds(now())
    setRate(rate)
    await talk(120)
    const isGoodAt = seconds(now())
    setRate(10)
    await talk(20)
    // Exactly two: the warning comes once and goes once, without flickering through the 120
    // seconds.
    expect(changes).toHaveLength(2)
    expect(changes[0]! - isThinAt).toBeLessThan(15)
    expect(changes[1]! - isGoodAt).toBeGreaterThan(0)
    expect(changes[1]! - isGoodAt).toBeLessThan(15)
  },
)

// 80 seconds of speech arrive within 20, so most of it has to wait its turn. All 160 pieces must
// sound in order, and the pause of three seconds must not lead to a second socket.
it('loses no word of ten long sentences in quick succession, nor a call to a pause of the service', async () => {
  const { heard, setRate, speak } = await openCall()
  for (let sentence = 0; sentence < 10; sentence += 1) {
    await speak(8, true)
    await vi.advanceTimersByTimeAsync(2000)
  }
  setRate(0)
  await vi.advanceTimersByTimeAsync(3000)
  setRate(10)
  await vi.advanceTimersByTimeAsync(80_000)
  expect(heard).toHaveLength(160)
  expect(heard.map(({ saidAt }) => saidAt)).toEqual(
    heard.map(({ saidAt }) => saidAt).toSorted((a, b) => a - b),
  )
  expect(FakeSocket.all).toHaveLength(1)
})

it('finishes its sentence after a lost line, and then plays what is said now', async () => {
  const { call, heard, setRate, speak } = await openCall()
  for (let sentence = 0; sentence < 6; sentence += 1) await speak(8, true)
  await vi.advanceTimersByTimeAsync(2000)
  setRate(0)
  await vi.advanceTimersByTimeAsync(10_000)
  setRate(10)
  // Under fake timers `waitUntil` moves the clock on by its interval, which lets the reconnection
  // happen.
  await vi.waitUntil(() => call.started, { interval: 100 })
  const heardBefore = heard.length
  await speak(2, true)
  await vi.advanceTimersByTimeAsync(60_000)
  const rest = heard.slice(heardBefore)
  // The six early sentences were all said in the first second, the new one after more than twelve,
  // so 5000 separates them.
  const fresh = rest.filter(({ saidAt }) => saidAt > 5000)
  expect(fresh).toHaveLength(4)
  expect(fresh[0]!.at - fresh[0]!.saidAt).toBeLessThan(8500)
  expect(rest.length).toBeGreaterThan(4)
  // Besides the four new pieces at least one old one sounds, but fewer than the 16 of a whole
  // sentence: the one under way is finished and the others are dropped.
  expect(rest.length).toBeLessThan(4 + 16)
})
