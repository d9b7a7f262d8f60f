/*
 * Drives the socket client through a fake socket and a fake worker and checks what its callers
 * get: message contents, heartbeat figures, announced closes, probes, and the same behaviour when
 * the worker holds the socket. Each test starts with a new client and empty lists of sockets,
 * workers and closes. Closes are collected from the event bus. Time is faked, so it moves only
 * when a test advances it, and the exact milliseconds in the heartbeat tests count from the
 * opening.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { eventBus } from '@/core/events'
import type { WebsocketClosePayload } from '@/core/events'
import { captionLatencyProbe } from '../diagnostics/captionLatency'
import { uplinkHealth } from './uplinkHealth'
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { FakeWorker } from '../testing/fakeWorker'
import type { WorkerEvent } from '../worker/workerMessages'
import { WsAction } from '@shared/service/socketActions'
import { useWebsocket } from './useWebsocket'
import type { WebsocketClient } from './useWebsocket'

vi.mock('@/kit/toast', () => ({ toast: {} }))
const { reported } = vi.hoisted(() => ({ reported: [] as string[] }))
// Only the reporting function is replaced, by one that notes the names; the rest of the module
// stays real.
vi.mock('../diagnostics/websocketReports', async (original) => ({
  ...(await original<object>()),
  reportWebsocketDiagnostic: (name: string) => void reported.push(name),
}))

/**
 * Hides the global URL class within this file. It carries no token, which matters where a close
 * asks about the sign-in.
 */
const URL = 'ws://localhost:8080/api/ws/asr'

let closes: WebsocketClosePayload[]
let client: WebsocketClient
const noteClose = (payload: WebsocketClosePayload): void => void closes.push(payload)

async function open(url = URL): Promise<FakeSocket> {
  // Not awaited yet: connect resolves only after the fake socket opens, and that socket must
  // already exist when connect returns.
  const connecting = client.connect(url)
  FakeSocket.last.opens()
  await connecting
  return FakeSocket.last
}

beforeEach(() => {
  vi.useFakeTimers()
  for (const name of ['debug', 'info', 'warn', 'error'] as const) {
    vi.spyOn(console, name).mockImplementation(() => undefined)
  }
  vi.stubGlobal('WebSocket', FakeSocket)
  vi.stubGlobal('Worker', FakeWorker)
  FakeSocket.all = []
  FakeWorker.all = []
  closes = []
  eventBus.on('websocket:close', noteClose)
  client = useWebsocket()
})
afterEach(() => {
  // Runs while the fakes and fake timers are still in place, so the client ends against them and
  // not against the real platform.
  client.cleanup()
  eventBus.clear()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

describe('messages', () => {
  // The client has the generic role here, so an error without a usable text gets the translated
  // default. A reason code outside the dispatcher's list changes nothing.
  it.each([
    ['text', { action: 'error', msg: 'Out of time' }, 'Out of time'],
    ['another reason', { action: 'error', msg: 'Busy', reasonCode: 'busy' }, 'Busy'],
    ['a text of the wrong type', { action: 'error', msg: { a: 1 } }, 'An error occurred'],
    ['no text', { action: 'error' }, 'An error occurred'],
  ])('gives the handler of an error with %s its words', async (_name, message, content) => {
    const handler = vi.fn()
    const socket = await open()
    client.on(WsAction.ERROR, handler)
    socket.says(message)
    expect(handler).toHaveBeenCalledWith(content)
  })

  it('hands over whole what a handler must judge by its code', async () => {
    const handler = vi.fn()
    const socket = await open()
    client.on(WsAction.ERROR, handler)
    client.on(WsAction.VOICE_CLONE_RESULT, handler)
    const deleted = { action: 'error', msg: 'Gone', reasonCode: 'task_deleted' }
    socket.says(deleted)
    // The code stands beside the data in the message, and the dispatcher merges both: code 2012
    // and voiceId 'v' arrive as one object.
    socket.says({ action: 'voiceCloneResult', code: 2012, data: { voiceId: 'v' } })
    expect(handler.mock.calls).toEqual([[deleted], [{ code: 2012, voiceId: 'v' }]])
  })

  it('survives frames that are no messages and handlers that fail', async () => {
    const handler = vi.fn(() => {
      throw new Error('handler')
    })
    const socket = await open()
    client.on(WsAction.ASR, handler)
    // None of these is a message: some are not JSON, and the others parse to something without a
    // text as its action.
    for (const frame of [
      '',
      '{',
      'null',
      '[]',
      '"asr"',
      '{"data":1}',
      '{"action":5}',
      'x'.repeat(1_000_000),
    ]) {
      socket.says(frame)
    }
    expect(handler).not.toHaveBeenCalled()
    socket.says({ action: 'asr', data: { text: 'x'.repeat(1_000_000) } })
    // A message without data still reaches its handler, which makes the second call. The next
    // action has no handler and is dropped.
    socket.says({ action: 'asr' })
    socket.says({ action: 'unheard_of' })
    expect(handler).toHaveBeenCalledTimes(2)
    // Both calls threw, and the connection must outlive that.
    expect(client.isConnected.value).toBe(true)
  })

  it('names its connection when it opens a task, and leaves other data alone', async () => {
    expect(client.send(WsAction.STOP)).toBe(false)
    const socket = await open()
    client.send(WsAction.START, { taskId: null })
    // An array is not a record, so nothing can be added to it and it goes out unchanged, while the
    // start above gets the connection's id and the diagnostic context.
    client.send(WsAction.RESUME, ['as it is'] as never)
    client.send(WsAction.STOP)
    expect(socket.texts).toEqual([
      {
        action: 'start',
        data: {
          taskId: null,
          diagnosticContext: expect.any(Object),
          clientConnectionId: client.clientConnectionId.value,
        },
      },
      { action: 'resume', data: ['as it is'] },
      { action: 'stop' },
    ])
    expect(client.clientConnectionId.value).toMatch(/^wsc_/)
  })
})

describe('heartbeat', () => {
  it('takes any message as an answer', async () => {
    const socket = await open()
    // Six rounds of 14 seconds make 84 seconds without a single pong. Each transcript comes before
    // a ping has waited 15 seconds, so the line is not given up.
    for (let i = 0; i < 6; i += 1) {
      await vi.advanceTimersByTimeAsync(14000)
      socket.says({ action: 'transcript' })
    }
    expect(socket.closedWith).toEqual([])
    expect(client.getDiagnosticProperties()).toMatchObject({
      last_server_message_action: 'transcript',
      last_pong_rtt_ms: null,
    })
  })

  it('measures the way there and back', async () => {
    const socket = await open()
    // The first ping goes 5000 ms after the opening, so an answer at 5040 ms gives a round trip of
    // 40.
    await vi.advanceTimersByTimeAsync(5040)
    socket.says({ action: 'pong' })
    expect(client.getDiagnosticProperties()).toMatchObject({ last_pong_rtt_ms: 40, pong_count_since_open: 1 })
    expect(captionLatencyProbe.snapshot().heartbeatRttSamples).toBe(1)
  })

  it('takes no measure from an answer that came behind a result', async () => {
    const socket = await open()
    await vi.advanceTimersByTimeAsync(5000)
    // This raises the count of business messages from 0 to 1 while the ping waits. The pong then
    // no longer counts as having come at once, and its round trip is not passed on.
    socket.says({ action: 'asr' })
    socket.says({ action: 'pong' })
    expect(captionLatencyProbe.snapshot().heartbeatRttSamples).toBe(0)
  })

  it('takes a later answer for one that was left out, and counts no further than to the end', async () => {
    const socket = await open()
    // Pings went at 5000 and 10000 ms. The wait counts from the first unanswered one, hence 5000,
    // and a single pong settles both.
    await vi.advanceTimersByTimeAsync(10_000)
    expect(client.getUnansweredPingMs()).toBe(5000)
    socket.says({ action: 'pong' })
    expect(client.getUnansweredPingMs()).toBe(0)
    // The next ping goes at 15000 ms and the close comes at 15300. The record keeps that end time,
    // so the minute afterwards adds nothing to the 300.
    await vi.advanceTimersByTimeAsync(5300)
    socket.closes(1006)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(client.getUnansweredPingMs()).toBe(300)
  })

  it('closes a dead line, and says so itself when the platform does not', async () => {
    const socket = await open()
    // The first ping goes at 5000 ms and may stay unanswered for 15000, so the line is given up at
    // 20000. One millisecond earlier three pings are out and nothing is closed.
    await vi.advanceTimersByTimeAsync(5000 + 14999)
    expect(socket.actions).toEqual(['ping', 'ping', 'ping'])
    expect(socket.closedWith).toEqual([])
    await vi.advanceTimersByTimeAsync(1)
    expect(socket.closedWith).toEqual([{ code: 4001, reason: 'heartbeat_timeout' }])
    // The platform has not confirmed the close within these 3 seconds, so the client announces one
    // of its own with code 4002. The platform's late close must not add a second.
    await vi.advanceTimersByTimeAsync(3000)
    socket.closes(4001, 'heartbeat_timeout')
    expect(closes.map(({ event }) => event)).toEqual([
      { code: 4002, reason: 'close_fallback_timeout', wasClean: false },
    ])
    expect(client.isConnected.value).toBe(false)
  })

  // Each row is another ending just after the line was given up at 20 seconds. The report must
  // come exactly once whichever ending follows.
  it.each([
    ['the platform calls it broken', (socket: FakeSocket) => socket.closes(1006)],
    ['the platform says nothing', () => undefined],
    ['the task is paused just then', () => client.disconnect('pause')],
  ])('tells monitoring once that a line was dead, also when %s', async (_name, end) => {
    // The list is hoisted and shared by all tests, and beforeEach does not empty it.
    reported.length = 0
    const socket = await open()
    await vi.advanceTimersByTimeAsync(20_000)
    end(socket)
    // Long enough for the client's own close to come when the platform stays silent.
    await vi.advanceTimersByTimeAsync(5000)
    expect(reported).toEqual(['websocket_heartbeat_timeout'])
  })

  it('leaves it at the real close when that comes', async () => {
    const socket = await open()
    await vi.advanceTimersByTimeAsync(20000)
    socket.closes(4001, 'heartbeat_timeout')
    // The real close came before the client's own was due, so even a minute later there must be
    // just one.
    await vi.advanceTimersByTimeAsync(60000)
    expect(closes).toHaveLength(1)
    expect(closes[0]?.event.code).toBe(4001)
  })
})

describe('closes', () => {
  // Only codes 1006 and 4401 start a check of the sign-in here. The others are announced without
  // an authRecovery.
  it.each([
    [1000, false],
    [1001, false],
    [1006, true],
    [1012, false],
    [4401, true],
  ])('announces %i; asks about the sign-in: %s', async (code, asksSignIn) => {
    const socket = await open()
    socket.closes(code, 'why')
    expect(closes).toEqual([
      {
        event: { code, reason: 'why', wasClean: code === 1000 },
        role: 'generic',
        url: URL,
        ...(asksSignIn && { authRecovery: expect.any(Promise) }),
      },
    ])
    // An address without a token has no sign-in to lose, so the answer is true.
    if (asksSignIn) await expect(closes[0]?.authRecovery).resolves.toBe(true)
  })

  it('fails the connect that never opened, and announces its close too', async () => {
    const connecting = client.connect(URL)
    // A platform socket that fails fires an error and then a close. The two together must give one
    // rejection and one announced close.
    FakeSocket.last.fails()
    FakeSocket.last.closes(1006)
    await expect(connecting).rejects.toThrow('WebSocket 连接错误')
    expect(closes).toHaveLength(1)
  })

  it('gives up an opening that nobody answers, like any failed one', async () => {
    // The expectation is attached before time moves; otherwise the promise would reject while
    // nobody listens, which counts as an unhandled rejection.
    const failed = expect(client.connect(URL)).rejects.toThrow('WebSocket 连接错误')
    await vi.advanceTimersByTimeAsync(10_000)
    await failed
    expect(closes).toMatchObject([{ url: URL, event: { code: 4006, reason: 'open_timeout' } }])
    expect(client.clientConnectionId.value).toBeNull()
  })

  it('leaves no trace of a connection that the platform refused', async () => {
    // A plain function, since an arrow function can't be called with new. As the constructor
    // throws, no socket ever exists, so there is no close to announce either.
    vi.stubGlobal('WebSocket', function refuse(url: string) {
      throw new SyntaxError(`The URL '${url}' is invalid.`)
    })
    await expect(client.connect(URL)).rejects.toThrow('WebSocket 连接错误')
    expect(client.clientConnectionId.value).toBeNull()
    expect(closes).toEqual([])
  })

  it('says nothing about a close that the caller asked for, and forgets the handlers', async () => {
    const handler = vi.fn()
    const first = await open()
    client.on(WsAction.ASR, handler)
    client.disconnect('done')
    // The late close belongs to a socket that was ended on purpose, so it must not reach the event
    // bus.
    first.closes(1000)
    const second = await open()
    // The handler was registered before the disconnect, which forgets it; a new connection does
    // not bring it back.
    second.says({ action: 'asr' })
    expect(handler).not.toHaveBeenCalled()
    expect(closes).toEqual([])
  })

  it('hears only the socket of the newest address', async () => {
    const first = await open()
    // Connecting to the address that is already open keeps the socket. Only the changed query
    // below makes a second one and ends the first.
    await client.connect(URL)
    expect(FakeSocket.all).toHaveLength(1)
    const handler = vi.fn()
    const second = await open(`${URL}?lang=en`)
    client.on(WsAction.ASR, handler)
    first.says({ action: 'asr' })
    first.closes(1006)
    expect(handler).not.toHaveBeenCalled()
    expect(closes).toEqual([])
    expect(client.isConnected.value).toBe(true)
    expect(second.closedWith).toEqual([])
  })

  it('can be called off while connecting', async () => {
    const connecting = client.connect(URL)
    client.disconnect('stopped')
    // The reason given to disconnect is part of the error's message. The opening that comes
    // afterwards must not bring the connection back.
    await expect(connecting).rejects.toThrow('stopped')
    FakeSocket.last.opens()
    expect(client.isConnected.value).toBe(false)
    expect(FakeSocket.last.closedWith).toHaveLength(1)
  })
})

it('probes a connection by a ping of its own', async () => {
  const socket = await open()
  const { signal } = new AbortController()
  const alive = client.probeConnection(signal)
  // Any message proves the connection, not just a pong.
  socket.says({ action: 'asr' })
  await expect(alive).resolves.toBe(true)
  const dead = client.probeConnection(signal)
  await vi.advanceTimersByTimeAsync(4999)
  // Both pings belong to the probes: the first regular one is due only at 5000 ms. The second
  // probe gives up at that same moment.
  expect(socket.actions).toEqual(['ping', 'ping'])
  await vi.advanceTimersByTimeAsync(1)
  await expect(dead).resolves.toBe(false)
})

describe('in the worker', () => {
  // Found by its name at each call, because the worker exists only once the client has started it.
  const worker = (): FakeWorker =>
    FakeWorker.all.find(({ options }) => options.name === 'rovuze-core-trans-websocket')!
  // Counts along with the client's own numbering, as an answer for another connection would not be
  // taken.
  let connectionId = 0

  async function openInWorker(): Promise<void> {
    const connecting = client.connect(URL)
    connectionId += 1
    worker().says({ type: 'open', requestId: connectionId, connectionId, url: URL })
    await connecting
  }

  it('is for the live task only', () => {
    expect(() => client.setWorkerTransportEnabled(true)).toThrow()
    expect(() => client.setWorkerTransportEnabled(false)).not.toThrow()
  })

  it('behaves as on the page', async () => {
    // Takes the place of the client from beforeEach, so afterEach cleans up this one.
    client = useWebsocket({ connectionRole: 'core-trans' })
    const viewer = useWebsocket({ connectionRole: 'speech-share-viewer' })
    client.setWorkerTransportEnabled(true)
    await openInWorker()
    expect(viewer.isConnected.value).toBe(false)

    const handler = vi.fn()
    client.on(WsAction.ERROR, handler)
    worker().says({ type: 'message', connectionId, data: '{"action":"error"}' })
    // The live task gets an empty text here instead of the translated default, since it has words
    // of its own.
    expect(handler).toHaveBeenCalledWith('')
    worker().says({ type: 'uplink-health', connectionId, state: 'slow' })
    // Connection 99 is not the current one, so its state is ignored and the health stays slow.
    worker().says({ type: 'uplink-health', connectionId: 99, state: 'dropped' })
    expect(uplinkHealth.value).toBe('slow')

    // The worker's clock began later than the page's.
    const at = performance.now() - 1000
    // These times are on the worker's clock, 1000 ms behind the page's, and must be shifted on
    // arrival. After 2500 ms the ping has waited 2500, not 3500, and the last answer is 900 + 2500
    // = 3400 ms old.
    const record = { sent: 3, answered: 2, lastSentAt: at, lastAnswerAt: at - 900, roundTripMs: 80, wayMs: 0 }
    worker().says({ type: 'pings', connectionId, at, record: { ...record, askedAt: at } })
    await vi.advanceTimersByTimeAsync(2500)
    expect(client.getUnansweredPingMs()).toBe(2500)
    expect(client.getDiagnosticProperties()).toMatchObject({ last_pong_age_ms: 3400, last_pong_rtt_ms: 80 })

    const close = { type: 'close', requestId: 0, code: 1006, reason: '', wasClean: false } as const
    worker().says({ ...close, connectionId })
    expect(closes).toMatchObject([{ role: 'core-trans', url: URL, event: { code: 1006 } }])

    await openInWorker()
    client.disconnect('pause')
    // The close of a connection that the page has already ended must stay unheard, so the count
    // remains at 1.
    const late: WorkerEvent = { ...close, connectionId, code: 1000 }
    worker().says(late)
    expect(closes).toHaveLength(1)
    client.setWorkerTransportEnabled(false)
    // With the worker switched off, the same client opens a socket on the page again.
    expect((await open()).url).toBe(URL)
  })
})
