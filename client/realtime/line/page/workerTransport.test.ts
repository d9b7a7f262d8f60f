/*
 * Drives the page's transport against a fake worker whose messages and failures the tests speak by
 * hand. They check which connect an answer settles, what listeners hear once a connection is over,
 * when a broken worker is replaced, how often the buffer size is asked for, and how the recording
 * copy starts and stops. Time is faked, so the waits are exact.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { FakeWorker } from '../testing/fakeWorker'
import type { WorkerEvent } from '../worker/workerMessages'
import { CoreTransWorkerTransport } from './workerTransport'

const URL = 'ws://localhost:8080/api/ws/asr'
let transport: CoreTransWorkerTransport
let heard: WorkerEvent[]

const worker = (): FakeWorker => FakeWorker.all.at(-1)!
/**
 * One number serves as both ids, because the transport raises its two counters together, once for
 * each connect.
 */
const close = (id: number, code = 1006): WorkerEvent => ({
  type: 'close',
  requestId: id,
  connectionId: id,
  code,
  reason: '',
  wasClean: false,
})

/**
 * The id has to be the number of connects made so far in the test; with another one the answer
 * finds no waiting request and the promise stays open.
 */
async function open(id: number): Promise<void> {
  const connecting = transport.connect(URL)
  worker().says({ type: 'open', requestId: id, connectionId: id, url: URL })
  await connecting
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  // The list is shared by all fakes, so workers of the last test would be counted in this one.
  FakeWorker.all = []
  heard = []
  transport = new CoreTransWorkerTransport(() => new FakeWorker() as unknown as Worker)
  transport.subscribe((event) => heard.push(event))
  transport.setEnabled(true)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('connect', () => {
  it('settles by the answer to its own request', async () => {
    await open(1)
    expect(transport.isOpen()).toBe(true)
    expect(() => transport.setEnabled(false)).toThrow('WebSocket 已连接，无法切换 Worker transport')

    worker().says(close(1))
    const refused = transport.connect(URL)
    worker().says({ type: 'error', requestId: 2, connectionId: 2 })
    await expect(refused).rejects.toThrow('WebSocket 连接错误')

    // The third connect of this test, hence 3 in the close that refuses it.
    const closed = transport.connect(URL)
    worker().says(close(3, 4401))
    await expect(closed).rejects.toThrow('WebSocket close - code: 4401, reason: unknown')
    // Allowed now, since no connection is open any more.
    transport.setEnabled(false)
    await expect(transport.connect(URL)).rejects.toThrow('WebSocket Worker transport 未启用')
  })

  it('fails the connect that a newer one replaces', async () => {
    const first = transport.connect(URL)
    const second = transport.connect(`${URL}?again`)
    await expect(first).rejects.toThrow('replaced')
    // The second connect has already ended everything up to number 1, so this late open changes
    // nothing and is not passed on. The one event heard is the open of number 2.
    worker().says({ type: 'open', requestId: 1, connectionId: 1, url: URL })
    expect(transport.isOpen()).toBe(false)
    worker().says({ type: 'open', requestId: 2, connectionId: 2, url: URL })
    await expect(second).resolves.toBe(true)
    expect(heard).toHaveLength(1)
  })

  it('can be called off: what the worker still says of it is not heard', async () => {
    const connecting = transport.connect(URL)
    transport.disconnect('changed my mind')
    await expect(connecting).rejects.toThrow('changed my mind')
    // The disconnect has ended number 1, so both messages are dropped before a listener sees them.
    worker().says({ type: 'open', requestId: 1, connectionId: 1, url: URL })
    worker().says(close(1))
    expect(heard).toEqual([])
    expect(worker().types()).toEqual(['connect', 'disconnect'])
    expect(() => transport.setEnabled(false)).not.toThrow()
  })
})

describe('a failing worker', () => {
  it('closes the connection once, for the page and for real', async () => {
    await open(1)
    // Forgets the open event, so that only what follows the failure is compared.
    heard = []
    worker().fails()
    // The connection is already given up by the first failure, so the second finds nothing open
    // and reports no close. The worker's own close for number 1 then comes too late to be heard.
    worker().fails()
    worker().says(close(1))
    expect(heard).toEqual([
      {
        type: 'close',
        requestId: 0,
        connectionId: 1,
        code: 4003,
        reason: 'worker_runtime_error',
        wasClean: false,
      },
    ])
    expect(worker().types()).toContain('disconnect')
    await open(2)
    // This worker had spoken before it failed, so the transport kept it.
    expect(FakeWorker.all).toHaveLength(1)
  })

  it('is replaced when its script never ran', async () => {
    const connecting = transport.connect(URL)
    worker().fails()
    await expect(connecting).rejects.toThrow('WebSocket Worker 运行异常')
    // Nothing was open, so only the connect's promise learns of the failure.
    expect(heard).toEqual([])
    expect(FakeWorker.all[0]?.isTerminated).toBe(true)
    // A fresh worker, but the numbering goes on from the transport's counter.
    await open(2)
    expect(FakeWorker.all).toHaveLength(2)
  })
})

it('asks for a fresh buffer size only while much is waiting, ten times a second at most', async () => {
  await open(1)
  const reads = (): number =>
    worker()
      .types()
      .filter((type) => type === 'read-buffered-amount').length
  const say = (value: number, connectionId = 1): void =>
    worker().says({ type: 'buffered-amount', connectionId, value })
  // Exactly at the mark, which doesn't ask yet; 16001 is the first value that does.
  say(16000)
  expect(transport.getBufferedAmount()).toBe(16000)
  // From a connection that isn't the current one, so the known amount stays.
  say(99999, 7)
  expect(transport.getBufferedAmount()).toBe(16000)
  expect(reads()).toBe(0)
  say(16001)
  transport.getBufferedAmount()
  // The first read went out at once. At 99 ms the next is still held back, at 100 ms it goes. This
  // needs the fake timers to move performance.now() as well.
  vi.advanceTimersByTime(99)
  transport.getBufferedAmount()
  expect(reads()).toBe(1)
  vi.advanceTimersByTime(1)
  transport.getBufferedAmount()
  expect(reads()).toBe(2)
})

describe('microphone', () => {
  const port = {} as MessagePort

  it('stays with the caller while the worker is not in use', () => {
    transport.setEnabled(false)
    expect(transport.attachAudioWorkletPort(port)).toBeNull()
    expect(FakeWorker.all).toEqual([])
  })

  it('is recorded from its first frame, each frame acknowledged', async () => {
    const frames: number[] = []
    const onError = vi.fn()
    const stop = transport.startRecordingCopy((samples) => frames.push(samples.length), onError)
    // With no worker yet the copy only waits; it starts with the first port.
    expect(FakeWorker.all).toEqual([])
    expect(transport.attachAudioWorkletPort(port)).toBe(1)
    expect(transport.attachAudioWorkletPort(port)).toBe(2)
    // The recording starts ahead of the first port, and only once, as the second port goes to the
    // same worker.
    expect(worker().types()).toEqual(['recording-start', 'attach-audio-port', 'attach-audio-port'])

    // 4096 bytes are 2048 samples of 16 bits. The frame with id 2 belongs to no copy here, so it
    // is neither handed on nor acknowledged.
    worker().says({ type: 'recording-frame', id: 1, pcm: new ArrayBuffer(4096) })
    worker().says({ type: 'recording-frame', id: 2, pcm: new ArrayBuffer(4096) })
    expect(frames).toEqual([2048])
    expect(worker().asked.at(-1)).toEqual({ type: 'recording-ack', id: 1 })
    worker().says({ type: 'recording-overflow', id: 1 })
    expect(onError).toHaveBeenCalledWith(new Error('Recording worker queue full'))

    const stopped = stop()
    expect(stop()).toBe(stopped)
    worker().says({ type: 'recording-ended', id: 1 })
    await expect(stopped).resolves.toBeUndefined()
  })

  it('waits two seconds for the last recorded frames', async () => {
    // With a worker already there and the transport enabled, the copy starts at once, so its stop
    // has something to wait for.
    transport.ensureWorker()
    const stopped = transport.startRecordingCopy(vi.fn(), vi.fn())()
    // The expectation is attached before time moves on; otherwise the promise would reject with
    // nobody handling it.
    const failed = expect(stopped).rejects.toThrow('Recording worker drain timeout')
    await vi.advanceTimersByTimeAsync(2000)
    await failed
  })

  it('has nothing to stop when no copy ever started', async () => {
    const stop = transport.startRecordingCopy(vi.fn(), vi.fn())
    await expect(stop()).resolves.toBeUndefined()
    expect(FakeWorker.all).toEqual([])
  })
})
