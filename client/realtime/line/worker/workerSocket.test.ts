/*
 * Drives a WorkerSocket from its three sides: as the page through handle, as the worklet through a
 * fake port, and as the service through a fake socket that reads at a set pace. Results are judged
 * by the frames that reach the socket and by the events that are posted. The worker, port, posted
 * events and frame counter are rebuilt before each test, and time moves only when a test advances
 * it. A test about sending usually begins with startTask, because sound flows only once the
 * service has said that the task runs.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { WorkerSocket } from './workerSocket'
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { NO_CAPTION_LATENCY } from '../diagnostics/captionLatency'
import type { WorkerEvent } from './workerMessages'
import { ReadingSocket } from '../testing/readingSocket'

/**
 * At the 32 bytes per ms of ReadingSocket this is 128 ms of sound, hence the steps of 128
 * throughout.
 */
const FRAME_BYTES = 4096
const RUNNING = { action: 'start_response', data: { status: 'running' } }

/** The worklet's end of the line. */
class FakePort extends EventTarget {
  readonly posted: unknown[] = []
  isClosed = false
  /**
   * A real MessagePort with listeners added by addEventListener holds messages back until it is
   * started; this one delivers at once.
   */
  start(): void {}
  postMessage(message: unknown): void {
    this.posted.push(message)
  }
  close(): void {
    this.isClosed = true
  }
}

let posted: WorkerEvent[]
let worker: WorkerSocket
let port: FakePort
let frames: number

/**
 * The type argument narrows the events, so tests can read the fields of one kind without a cast.
 */
const postedOf = <Type extends WorkerEvent['type']>(type: Type) =>
  posted.filter((item): item is Extract<WorkerEvent, { type: Type }> => item.type === type)

/**
 * Numbers run on across calls, and each frame is filled with its own, which is how marks tells
 * frames apart. A byte wraps at 256, so tests that compare marks stay below that. The change
 * replaces single fields to spoil a frame.
 */
function speak(count = 1, change: object = {}): void {
  for (let i = 0; i < count; i += 1) {
    frames += 1
    const pcm = new Uint8Array(FRAME_BYTES).fill(frames).buffer
    const data = { type: 'pcm', sequence: frames, captureAudioTimeMs: frames * 128, pcm, ...change }
    port.dispatchEvent(new MessageEvent('message', { data }))
  }
}

function tell(action: string, data?: object): void {
  worker.handle({ type: 'send-text', payload: JSON.stringify({ action, data }) })
}

/**
 * The address differs by id because a connect to the address of the open socket reuses that
 * socket.
 */
function connect(id: number, url = `ws://localhost:8080/${id}`): FakeSocket {
  worker.handle({ type: 'connect', requestId: id, nextConnectionId: id, url })
  FakeSocket.last.opens()
  return FakeSocket.last
}

function startTask(): FakeSocket {
  const socket = connect(1)
  tell('start')
  socket.says(RUNNING)
  return socket
}

/**
 * Covers the 20 ms of the deferred queue and the default round trip. The async form also lets
 * microtasks run, without which the queue never sets its timer.
 */
const settle = (): Promise<unknown> => vi.advanceTimersByTimeAsync(5000)

beforeEach(() => {
  // Comes before the worker is built, so that any timer it sets is under the control of the test.
  vi.useFakeTimers()
  vi.stubGlobal('MessagePort', FakePort)
  // The list is static and would still hold the sockets of the test before.
  FakeSocket.all = []
  posted = []
  frames = 0
  worker = new WorkerSocket({
    post: (item) => posted.push(item),
    openSocket: (url) => new ReadingSocket(url) as unknown as WebSocket,
  })
  port = new FakePort()
  worker.handle({ type: 'attach-audio-port', portId: 1, port: port as unknown as MessagePort })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

describe('gates', () => {
  it('sends what is said from the moment that the service runs the task', async () => {
    const socket = connect(1)
    speak()
    tell('start')
    speak()
    // Only the status 'running' opens the gate; 'queued' leaves it expecting, and frame 3 is
    // dropped like frame 2.
    socket.says({ action: 'start_response', data: { status: 'queued' } })
    speak()
    socket.says(RUNNING)
    speak(2)
    await settle()
    expect(socket.marks).toEqual([4, 5])
  })

  it('loses nothing when the connection drops: speech waits for the resumed task', async () => {
    const first = startTask()
    speak()
    await settle()
    // The loss turns the open gate to holding, so frames 2 and 3 wait. Resume keeps it holding,
    // which saves 4 and 5 as well.
    first.closes(1006)
    speak(2)
    const second = connect(2)
    speak()
    tell('resume')
    speak()
    await settle()
    expect(second.marks).toEqual([])
    second.says({ action: 'resume_response', data: { status: 'running' } })
    await settle()
    expect(first.marks).toEqual([1])
    expect(second.marks).toEqual([2, 3, 4, 5])
  })

  it('sends nothing from a pause, whether the client paused or the page cleared the queue', async () => {
    const first = startTask()
    // Pause shuts the gate and the loss keeps it shut. Resume then makes it expecting, not
    // holding, so frame 1 is gone and frame 2 is the first to leave.
    tell('pause')
    speak()
    first.closes(1000)
    const second = connect(2)
    tell('resume')
    second.says({ action: 'resume_response', data: { status: 'running' } })
    speak()
    await settle()
    expect(second.marks).toEqual([2])

    second.closes(1000)
    speak(3)
    // The loss had left the gate holding frames 3 to 5. This order empties the queue, so only
    // frame 6, said after the task runs, is sent.
    worker.handle({ type: 'audio-gate', gate: 'expecting' })
    const third = connect(3)
    tell('resume')
    third.says({ action: 'resume_response', data: { status: 'running' } })
    speak()
    await settle()
    expect(third.marks).toEqual([6])
  })

  // Each row gives the orders of the page, then one message of the service, then the marks
  // expected. In the third row the order to open finds the gate holding and leaves it so, since
  // only the service's own word ends a holding.
  it.each([
    ['a late "running" after the page shut it', ['shut'], RUNNING, []],
    ['a "running" that the page has waited for', ['shut', 'expecting'], RUNNING, [1]],
    ['the late word of a page that the task runs', ['holding', 'open'], { action: 'asr' }, []],
    ['the end of a reconnection', ['holding', 'open'], RUNNING, [1]],
  ] as const)('after %s sends %j', async (_name, orders, message, marks) => {
    const socket = startTask()
    for (const gate of orders) worker.handle({ type: 'audio-gate', gate })
    socket.says(message)
    speak()
    await settle()
    expect(socket.marks).toEqual(marks)
  })

  it.each([
    ['pause', 10, 10],
    ['stop', 10, 10],
    ['pause', 20, 1],
  ])('before %s, of %i frames that wait %i leave', (control, count, sent) => {
    startTask().closes(1006)
    speak(count)
    const socket = connect(2)
    tell('resume')
    socket.says({ action: 'resume_response', data: { status: 'running' } })
    // No time is advanced here: waiting frames must go out ahead of the control within this very
    // call. Ten frames, 1280 ms, leave whole; of twenty, 2560 ms, one leaves and the rest is
    // reported as discarded.
    tell(control)
    expect(socket.marks).toHaveLength(sent)
    expect(socket.sent.at(-1)).toContain(control)
    expect(postedOf('audio-discarded')).toHaveLength(sent === count ? 0 : 1)
  })

  // The last column says whether sound goes on. For 'busy' it does although data holds the word,
  // because msg takes precedence over data; in a result the word is mere text.
  it.each([
    ['pause_response', { action: 'pause_response' }, false],
    ['stop_response', { action: 'stop_response' }, false],
    ['a dead recogniser', { action: 'error', msg: 'asr NoResponse' }, false],
    ['the same in an object', { action: 'error', msg: { message: 'NoResponse' } }, false],
    ['the same as data', { action: 'error', data: { msg: 'NoResponse' } }, false],
    ['another error', { action: 'error', msg: 'busy', data: 'NoResponse' }, true],
    ['a result', { action: 'asr', data: { text: 'NoResponse' } }, true],
    ['no message at all', 'not json', true],
  ])('after %s sound goes on: %s', async (_name, message, goesOn) => {
    const socket = startTask()
    socket.says(message)
    speak()
    await settle()
    expect(socket.marks).toEqual(goesOn ? [1] : [])
    // Whatever the worker makes of a message, the page still gets its text unchanged.
    expect(postedOf('message').map(({ data }) => data)).toContain(
      typeof message === 'string' ? message : JSON.stringify(message),
    )
  })
})

describe('frames', () => {
  // Two bytes are one sample, the smallest error in length that whole samples allow.
  it.each([
    ['too short', { pcm: new ArrayBuffer(FRAME_BYTES - 2) }],
    ['too long', { pcm: new ArrayBuffer(FRAME_BYTES + 2) }],
    ['without a number', { sequence: 1.5 }],
    ['of another type', { type: 'level' }],
  ])('ignores a frame that is %s', async (_name, change) => {
    const socket = startTask()
    worker.handle({ type: 'recording-start', id: 1 })
    speak(1, change)
    await settle()
    expect(socket.marks).toEqual([])
    expect(postedOf('recording-frame')).toEqual([])
  })

  it('lets go of the old port when another is attached', async () => {
    const socket = startTask()
    const old = port
    port = new FakePort()
    worker.handle({ type: 'attach-audio-port', portId: 2, port: port as unknown as MessagePort })
    expect(old).toMatchObject({ posted: [{ type: 'stop' }], isClosed: true })
    // Names the port that was already replaced, so it must not touch the new one; frame 1 still
    // gets through.
    worker.handle({ type: 'detach-audio-port', portId: 1 })
    speak()
    await settle()
    expect(socket.marks).toEqual([1])
    worker.handle({ type: 'detach-audio-port', portId: 2 })
    speak()
    await settle()
    expect(socket.marks).toEqual([1])
  })

  it('copies every frame to the recording, the last one included', async () => {
    speak()
    worker.handle({ type: 'recording-start', id: 7 })
    speak()
    await settle()
    speak()
    // No time passes between frame 3 and the stop, so a copy that was put off has to be posted
    // before the recording is reported as ended.
    worker.handle({ type: 'recording-stop', id: 7 })
    speak()
    await settle()
    const copies = postedOf('recording-frame').map(({ pcm }) => new Uint8Array(pcm)[0])
    expect(copies).toEqual([2, 3])
    expect(posted.at(-1)?.type).toBe('recording-ended')
  })

  it('gives up the copy when the page stops taking frames', async () => {
    worker.handle({ type: 'recording-start', id: 7 })
    speak(64)
    worker.handle({ type: 'recording-ack', id: 7 })
    // An acknowledgement for another recording doesn't count. With one of 64 taken back, frame 65
    // brings the number to 64 again and is the last to be copied.
    worker.handle({ type: 'recording-ack', id: 6 })
    speak()
    await settle()
    expect(postedOf('recording-frame')).toHaveLength(65)
    // The first of these meets the limit and causes the overflow; the second finds no copy running
    // and causes nothing.
    speak(2)
    await settle()
    expect(postedOf('recording-frame')).toHaveLength(65)
    expect(postedOf('recording-overflow')).toEqual([{ type: 'recording-overflow', id: 7 }])
    // The stop is confirmed even after the copy was given up, so the page isn't left waiting.
    worker.handle({ type: 'recording-stop', id: 7 })
    expect(postedOf('recording-ended')).toHaveLength(1)
  })
})

it('is not late for hours because one frame was', async () => {
  const socket = startTask()
  speak()
  // Frame 2 follows after 60 ms instead of 128, as if frame 1 had been 68 ms late. The later
  // frames keep the rhythm and must not be held back for it.
  await vi.advanceTimersByTimeAsync(60)
  for (let i = 0; i < 60; i += 1) {
    speak()
    await vi.advanceTimersByTimeAsync(128)
  }
  speak()
  // Nothing advances time after the last frame, so it has to be on the socket as soon as it is
  // spoken.
  expect(socket.marks.at(-1)).toBe(frames)
  expect(socket.marks).toHaveLength(frames)
})

it('never reports more sound as sent than as captured', async () => {
  const socket = startTask()
  worker.handle({ type: 'audio-diagnostics-begin', options: { supportedVersion: 1, pipeline: 'stable_v1' } })
  for (let i = 0; i < 100; i += 1) {
    speak()
    await vi.advanceTimersByTimeAsync(128)
  }
  const snapshots = postedOf('audio-diagnostic').filter(({ payload }) => payload.phase === 'snapshot')
  // The 100 frames take 12.8 s, in which two snapshots fall due.
  expect(snapshots).toHaveLength(2)
  for (const { payload } of snapshots) expect(payload.uplinkSentFrames).toBe(payload.captureFrames)
  expect(socket.marks).toHaveLength(100)
})

it('tells in each report how long captions take on this connection', () => {
  const report = () => {
    worker.handle({ type: 'audio-diagnostics-begin', options: { supportedVersion: 1 } })
    return postedOf('audio-diagnostic').at(-1)?.payload
  }
  startTask()
  expect(report()).toMatchObject({ phase: 'start', heartbeatRttSamples: 0, renderDelayP95Ms: 0 })
  const captionLatency = { ...NO_CAPTION_LATENCY, renderDelayP95Ms: 40 }
  worker.handle({ type: 'page-state', isCaptureExpected: true, captionLatency })
  expect(report()).toMatchObject({ renderDelayP95Ms: 40 })
  // The page's figures belong to the connection they were measured on, so a new one starts from
  // zero.
  connect(2)
  expect(report()).toMatchObject({ renderDelayP95Ms: 0 })
})

describe('connection', () => {
  it('hears only the newest socket', () => {
    const first = connect(1)
    const second = connect(2)
    // Clears what connecting itself posted, so that anything found afterwards comes from the
    // replaced socket.
    posted = []
    first.says({ action: 'asr' })
    first.fails()
    first.closes(1006)
    expect(posted).toEqual([])
    expect(first.closedWith).toEqual([{ code: 1000, reason: 'replaced' }])

    // The address is that of the open socket: no third one is made, and the new request is
    // answered with the existing connection 2.
    worker.handle({ type: 'connect', requestId: 3, nextConnectionId: 3, url: second.url })
    expect(FakeSocket.all).toHaveLength(2)
    expect(postedOf('open')).toEqual([{ type: 'open', requestId: 3, connectionId: 2, url: second.url }])
  })

  it('takes a warning about lost sound back also when no connection came after it', () => {
    const lost = startTask()
    lost.closes(1006)
    // These are 10112 ms of held sound, enough for some to be dropped.
    speak(79)
    // Sent directly, because the connect helper would open the socket, and this one must stay
    // unopened.
    worker.handle({ type: 'connect', requestId: 2, nextConnectionId: 2, url: 'ws://localhost:8080/2' })
    worker.handle({ type: 'audio-gate', gate: 'expecting' })
    // The page knows the first connection only, and ignores what is said about others.
    const heard = postedOf('uplink-health').filter(({ connectionId }) => connectionId === 1)
    expect(heard.map(({ state }) => state).slice(-2)).toEqual(['dropped', 'healthy'])
  })

  it('fails a connect whose address the platform refuses, without quoting it', () => {
    const refusing = new WorkerSocket({
      post: (item) => posted.push(item),
      openSocket: (url) => {
        throw new SyntaxError(`The URL '${url}' is invalid.`)
      },
    })
    refusing.handle({ type: 'connect', requestId: 1, nextConnectionId: 1, url: 'ws://[?token=secret' })
    // The request still ends with an error and a close, as it would for a socket that failed.
    expect(posted.slice(-2).map(({ type }) => type)).toEqual(['error', 'close'])
    expect(JSON.stringify(posted)).not.toContain('secret')
  })

  it('answers probes also without a socket', () => {
    worker.handle({ type: 'uplink-probe', requested: 5 })
    // Without a socket this posts nothing, which is why the probe's answer is still the last
    // event.
    worker.handle({ type: 'read-buffered-amount', connectionId: 0 })
    expect(posted.at(-1)).toMatchObject({
      type: 'uplink-probe',
      state: { requested: 5, readyState: 3, actual: 0, port: 1, capture: false },
    })
  })

  it('sends a frame of the page at once', () => {
    // With no socket yet this frame is lost rather than kept, and it doesn't count as rejected on
    // the later connection.
    worker.handle({ type: 'send-binary', payload: new ArrayBuffer(2) })
    const socket = connect(1)
    worker.handle({ type: 'send-binary', payload: new ArrayBuffer(2) })
    expect(socket.marks).toHaveLength(1)
    worker.handle({ type: 'uplink-probe', requested: 5 })
    expect(posted.at(-1)).toMatchObject({ state: { binaryAccepted: 1, binaryRejected: 0 } })
  })
})

describe('a line', () => {
  // Keyed by the buffer itself, so ages can be told only while the same object travels from the
  // port to the socket.
  const saidAt = new WeakMap<ArrayBuffer, number>()

  /** Talks for a while, with results all along, and answers how old each frame was when the service read it. */
  async function talk(socket: ReadingSocket, seconds: number): Promise<number[]> {
    const ages: number[] = []
    // Frames still under way when a talk ends are added to the array of the next talk, or to this
    // one after its return if no other follows.
    socket.onRead = (sound) => ages.push(Date.now() - saidAt.get(sound)!)
    for (let ms = 0; ms < seconds * 1000; ms += 128) {
      const pcm = new ArrayBuffer(FRAME_BYTES)
      saidAt.set(pcm, Date.now())
      speak(1, { pcm })
      // Every eighth frame brings a result, so the service never seems to have fallen silent.
      if (ms % 1024 === 0) socket.says({ action: 'asr' })
      await vi.advanceTimersByTimeAsync(128)
    }
    return ages
  }

  it.each([
    [0.9, 13_000, 3000],
    [0.7, 13_000, 3000],
    [0.5, 16_000, 6000],
    [0.125, 50_000, 25_000],
  ])('that carries %f of the sound is called slow and kept up with', async (pace, mostMs, afterDropMs) => {
    const socket = Object.assign(startTask(), { pace }) as ReadingSocket
    // The ages of this first stretch are not judged, which gives the worker time to notice the
    // pace. At 0.5 a frame of 128 ms takes 256 ms to read.
    await talk(socket, 20)
    const ages = await talk(socket, 400)
    // Never well in between, until the line is.
    expect(postedOf('uplink-health').map(({ state }) => state)).toEqual(['healthy', 'slow', 'dropped'])
    expect(Math.max(...ages)).toBeLessThan(mostMs)
    // When the age falls by more than 5 s from one frame to the next, waiting sound was dropped in
    // between; the frame after the fall must be fairly fresh.
    const afterDrops = ages.filter((age, index) => index > 0 && ages[index - 1]! - age > 5000)
    expect(afterDrops.length).toBeGreaterThan(1)
    expect(Math.max(...afterDrops)).toBeLessThan(afterDropMs)
  })

  it.each([
    ['has a long way', { roundTripMs: 600 }, 400],
    ['leaves out an answer', { pongsToSkip: 1 }, 800],
    ['has a long way and leaves out an answer', { roundTripMs: 600, pongsToSkip: 1 }, 4000],
  ])('that only %s loses nothing and stays healthy', async (_name, service, mostMs) => {
    const socket = Object.assign(startTask(), service) as ReadingSocket
    const ages = await talk(socket, 30)
    // Lets the last frames arrive; they still go into the array that talk has returned.
    await settle()
    expect(ages).toHaveLength(frames)
    expect(Math.max(...ages)).toBeLessThan(mostMs)
    expect(postedOf('uplink-health').filter(({ state }) => state !== 'healthy')).toEqual([])
  })

  it('whose way has grown longer is well again once it carries everything', async () => {
    const socket = Object.assign(startTask(), { pace: 0.5 }) as ReadingSocket
    await talk(socket, 60)
    // The line is now fast, but its round trip grows from 50 to 700 ms. Slower pongs alone must
    // not keep it from being called healthy.
    Object.assign(socket, { pace: 10, roundTripMs: 700 })
    await talk(socket, 60)
    expect(postedOf('uplink-health').at(-1)?.state).toBe('healthy')
  })

  it('of a service that speaks, but knows no pings, loses nothing', async () => {
    // Infinity less one stays Infinity, so no ping is ever answered.
    const socket = Object.assign(startTask(), { pongsToSkip: Number.POSITIVE_INFINITY }) as ReadingSocket
    // The first array is copied before the second talk starts, so each frame is counted once.
    const ages = [...(await talk(socket, 30)), ...(await talk(socket, 60))]
    expect(ages).toHaveLength(frames)
    expect(Math.max(...ages)).toBeLessThan(10_000)
    expect(Math.max(...ages.slice(-100))).toBeLessThan(100)
  })

  it('that still speaks, but answers no pings any more, is held up once, and not for good', async () => {
    const socket = startTask() as ReadingSocket
    await talk(socket, 10)
    socket.pongsToSkip = Number.POSITIVE_INFINITY
    await talk(socket, 90)
    const ages = await talk(socket, 300)
    // In 300 s 2344 frames are spoken, so only a few may be missing.
    expect(ages.length).toBeGreaterThan(2300)
    expect(Math.max(...ages.slice(-100))).toBeLessThan(100)
    expect(socket.closedWith).toEqual([])
  })

  it('that is dead is given up after 15 s, whatever the page does', async () => {
    const socket = startTask() as ReadingSocket
    // Nobody speaks and no result comes, so with the pongs left out the service is silent
    // altogether.
    socket.pongsToSkip = 100
    await vi.advanceTimersByTimeAsync(5000 + 15_000)
    expect(socket.closedWith).toEqual([{ code: 4001, reason: 'heartbeat_timeout' }])
    expect(postedOf('silence')).toEqual([{ type: 'silence', connectionId: 1 }])
    // The page hears of the close with code 4002, not with the 4001 that was passed to the socket.
    await vi.advanceTimersByTimeAsync(3000)
    expect(postedOf('close')).toMatchObject([{ connectionId: 1, code: 4002, wasClean: false }])
  })

  it('that never opens fails its connect after 10 s', async () => {
    // Also sent directly, since the helper would open the socket.
    worker.handle({ type: 'connect', requestId: 1, nextConnectionId: 1, url: 'ws://localhost:8080' })
    await vi.advanceTimersByTimeAsync(10_000)
    expect(posted.slice(-2)).toMatchObject([{ type: 'error' }, { type: 'close', code: 4006 }])
  })
})
