import { plainTimers } from '@shared/util/timers'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openServiceSocket, type ServiceSocketOptions } from './serviceSocket'
import { FakeSocket } from './testing/fakeSocket'

const FRAME = new ArrayBuffer(4096)

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }))
afterEach(() => void vi.useRealTimers())

function open(changes: Partial<ServiceSocketOptions> = {}) {
  const ends: string[] = []
  const line = openServiceSocket({
    url: 'wss://service.example/api?token=secret',
    timers: plainTimers,
    openWithinMs: 10_000,
    ping: {
      text: 'ping',
      isAnswer: (text) => text === 'pong',
      everyMs: 5000,
      everyMsWithSound: 1000,
      lostAfterMs: 15_000,
    },
    createSocket: (url) => new FakeSocket(url) as unknown as WebSocket,
    onOpen: () => ends.push('open'),
    onText: () => undefined,
    onEnd: ({ by, code, wasOpen }) => ends.push(`${by} ${code} ${wasOpen}`),
    ...changes,
  })
  return { line, ends, socket: FakeSocket.last }
}
const pings = (socket: FakeSocket): number => socket.sent.filter((sent) => sent === 'ping').length

it('gives up a handshake that nobody answers, and hears nothing of it afterwards', () => {
  const { ends, socket } = open()
  vi.advanceTimersByTime(9999)
  expect(ends).toEqual([])
  vi.advanceTimersByTime(1)
  expect(ends).toEqual(['openingLimit 4006 false'])
  socket.opens()
  socket.closes(1006)
  expect(ends).toHaveLength(1)
})

it('loses a line that answers nothing, and keeps one that says anything', () => {
  const { ends, socket } = open()
  socket.opens()
  for (let second = 0; second < 60; second += 5) {
    vi.advanceTimersByTime(5000)
    socket.says('a result')
  }
  vi.advanceTimersByTime(15_000)
  expect(ends).toEqual(['open'])
  vi.advanceTimersByTime(5000)
  expect(ends).toEqual(['open', 'silence 4001 true'])
  expect(socket.closedWith).toEqual([{ code: 4001, reason: 'heartbeat_timeout' }])
})

it("doesn't blame the line for the time that the machine slept", () => {
  const { ends, socket } = open()
  socket.opens()
  vi.advanceTimersByTime(5000)
  // Timers stand still, the clock goes on.
  const awake = performance.now()
  vi.spyOn(performance, 'now').mockImplementation(() => awake + 3_600_000)
  vi.advanceTimersByTime(5000)
  vi.restoreAllMocks()
  expect(ends).toEqual(['open'])
})

it.each([
  ['at once without a limit for the report', {}, ['open', 'silence 4001 true']],
  [
    'with a made-up end where the platform reports none',
    { closeWithinMs: 3000 },
    ['open', 'silence 4002 true'],
  ],
])('reports a dead line %s', (_name, changes, expected) => {
  const { ends, socket } = open(changes)
  socket.opens()
  vi.advanceTimersByTime(24_000)
  expect(ends).toEqual(expected)
  socket.closes(4001)
  expect(ends).toEqual(expected)
})

it('asks more often while sound goes out, and refuses sound that would come too late', () => {
  const { line, socket } = open()
  socket.opens()
  const talk = (seconds: number, answers: boolean): number => {
    let accepted = 0
    for (let frame = 0; frame < seconds * 10; frame += 1) {
      if (line.sendSound(FRAME, 1000)) accepted += 1
      const asked = pings(socket)
      vi.advanceTimersByTime(100)
      if (answers && pings(socket) > asked) socket.says('pong')
    }
    return accepted
  }
  expect(talk(10, true)).toBe(100)
  expect(pings(socket)).toBeGreaterThanOrEqual(9)
  // What goes out before the first unanswered question is a second old is lost in any case.
  expect(talk(9, false)).toBeLessThanOrEqual(21)
  expect(line.unansweredMs()).toBeGreaterThan(7000)
  socket.says('pong')
  expect(line.unansweredMs()).toBe(0)
  expect(talk(1, true)).toBe(10)
})

it('takes a later answer for one that was skipped', () => {
  const { line, socket } = open()
  socket.opens()
  vi.advanceTimersByTime(10_000)
  expect(pings(socket)).toBe(2)
  socket.says('pong')
  expect(line.unansweredMs()).toBe(0)
})

it('never quotes the address', () => {
  const createSocket = (): never => {
    throw new SyntaxError("The URL 'wss://service.example/api?token=secret' is invalid")
  }
  expect(() => open({ createSocket })).toThrow(/^The socket could not be created$/)
})
