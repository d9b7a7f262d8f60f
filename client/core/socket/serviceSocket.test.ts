/*
 * Runs `openServiceSocket` against a fake socket and fake timers, so minutes of connection pass at
 * once and to the millisecond. `open` makes a connection and collects its opening and its end as
 * strings in `ends`, which the tests compare in order. `openThinLine` builds on it with a model of
 * a slow line, where pings queue behind sound, to show how much sound is accepted and how old it
 * gets.
 */
import { plainTimers } from '@shared/util/timers'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openServiceSocket, type ServiceSocketOptions } from './serviceSocket'
import { FakeSocket } from './testing/fakeSocket'

const FRAME = new ArrayBuffer(4096)
const PING = {
  text: 'ping',
  isAnswer: (text: string) => text === 'pong',
  everyMs: 5000,
  everyMsWithSound: 1000,
  lostAfterMs: 15_000,
}

// `performance` is faked along with the timers because the socket's default clock is
// `performance.now()`. Otherwise timers would fire while the measured round trips stayed near
// zero.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }))
afterEach(() => void vi.useRealTimers())

/**
 * An end reads as who caused it, its code and whether the line had been open: 'silence 4001 true'.
 * `changes` is spread last, so it can replace any default, callbacks included.
 */
function open(changes: Partial<ServiceSocketOptions> = {}) {
  const ends: string[] = []
  const line = openServiceSocket({
    url: 'wss://service.example/api?token=secret',
    timers: plainTimers,
    openWithinMs: 10_000,
    ping: PING,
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
  // The connection has already ended, so neither a late opening nor a late close may be reported.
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
  // The last words came just after the tick at 60 s. The tick at 65 s still counts them, those at
  // 70 and 75 s bring the silence to 10 s, and the one at 80 s reaches the limit of 15 s.
  vi.advanceTimersByTime(15_000)
  expect(ends).toEqual(['open'])
  vi.advanceTimersByTime(5000)
  expect(ends).toEqual(['open', 'silence 4001 true'])
  expect(socket.closedWith).toEqual([{ code: 4001, reason: 'heartbeat_timeout' }])
})

it('loses a line as soon when the service has just said something, but no answer', () => {
  const { ends, socket } = open({ ping: { ...PING, everyMs: 1000, lostAfterMs: 6000 } })
  socket.opens()
  vi.advanceTimersByTime(1100)
  socket.says('a result')
  // The tick at 2 s still counts the words from 1.1 s. Six silent ticks of 1 s follow, so the line
  // is lost at 8 s, just before this ends at 8.1 s.
  vi.advanceTimersByTime(7000)
  expect(ends).toEqual(['open', 'silence 4001 true'])
})

it.each([
  ['says nothing at all', [], true],
  ['speaks, but knows no pings', ['hello'], true],
  ['has answered before', ['hello', 'pong'], false],
])('judges a service that may not know pings: one that %s', (_name, words, isKept) => {
  const { line, ends, socket } = open({ ping: { ...PING, mayBeUnknown: true } })
  socket.opens()
  vi.advanceTimersByTime(5000)
  for (const word of words) socket.says(word)
  vi.advanceTimersByTime(14_000)
  // After a 'pong' at 5 s, the question from 10 s is open for 9 s by now, far over the limit of 1
  // s. Without any answer so far, questions aren't held against the line, and sound passes.
  expect(line.sendSound(FRAME, 1000)).toBe(isKept)
  vi.advanceTimersByTime(30_000)
  expect(ends).toHaveLength(isKept ? 1 : 2)
})

it("doesn't blame the line for the time that the machine slept", () => {
  const { ends, socket } = open()
  socket.opens()
  vi.advanceTimersByTime(5000)
  // Timers stand still, the clock goes on.
  const awake = performance.now()
  // The clock jumps by an hour while the timers move on 5 s. Silence adds up the delays of the
  // ticks, so it stands at 5 s of the allowed 15.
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
  // The first question goes out at 5 s and the silence is full at 20 s. With 3 s for the
  // platform's report, the made-up end comes at 23 s, so 24 s covers both cases.
  vi.advanceTimersByTime(24_000)
  expect(ends).toEqual(expected)
  socket.closes(4001)
  expect(ends).toEqual(expected)
})

it('asks more often while sound goes out, and refuses sound that would come too late', () => {
  const { line, socket } = open()
  socket.opens()
  // Offers ten frames a second. An answer comes in the same step as its ping, so the round trip is
  // zero.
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
  // Counted from the oldest open question, although others have followed it.
  expect(line.unansweredMs()).toBeGreaterThan(7000)
  socket.says('pong')
  // Nothing is overdue any more, but the answer took about 8 s, and that round trip still counts
  // as the delay. Such a late answer also triggers a new question at once, which the next 'pong'
  // answers.
  expect([line.unansweredMs(), line.sendSound(FRAME, 1000)]).toEqual([0, false])
  // Only an answer that comes at once shows that the sound in between has passed.
  socket.says('pong')
  expect(talk(1, true)).toBe(10)
})

/** Takes everything at once, like the buffers on the way, and passes it on at its own pace. */
function openThinLine(soundPerSecond: number, wayMs: number) {
  const waiting: { sentAt: number; soundMs: number }[] = []
  const ages: number[] = []
  const { line, ends, socket } = open({ ping: { ...PING, everyMs: 2000, lostAfterMs: 6000 } })
  let passableMs = 0
  vi.spyOn(socket, 'send').mockImplementation((data) => {
    // A ping takes no room but keeps its place, so it is answered only after the sound ahead of it
    // has passed.
    waiting.push({ sentAt: performance.now(), soundMs: data === 'ping' ? 0 : 100 })
  })
  socket.opens()

  function pass(): void {
    // What may pass in a step of 10 ms: at 0.5 that is 5 ms of sound, so a frame of 100 ms takes
    // 20 steps. An empty queue resets it, since an idle line can't save up capacity.
    passableMs = waiting.length > 0 ? passableMs + 10 * soundPerSecond : 0
    while (waiting[0] && waiting[0].soundMs <= passableMs) {
      const { sentAt, soundMs } = waiting.shift()!
      passableMs -= soundMs
      if (soundMs > 0) ages.push(performance.now() - sentAt)
      else setTimeout(() => socket.says('pong'), wayMs)
    }
  }
  return {
    ends,
    ages,
    /** Answers how much of the sound was accepted. */
    talk(seconds: number): number {
      let accepted = 0
      for (let frame = 0; frame < seconds * 10; frame += 1) {
        if (line.sendSound(FRAME, 1000)) accepted += 1
        // Ten steps of 10 ms make up the 100 ms that one frame lasts, so sound is offered at its
        // natural pace.
        for (let step = 0; step < 10; step += 1) {
          vi.advanceTimersByTime(10)
          pass()
        }
      }
      return accepted / (seconds * 10)
    },
  }
}

it.each([
  ['nine tenths', 0.9, 100, 1500],
  ['three quarters', 0.75, 100, 2000],
  ['half', 0.5, 100, 4500],
  ['a third', 0.34, 100, 4500],
])('never falls behind on a line that carries %s of the sound', (_name, rate, wayMs, maxAgeMs) => {
  const { ends, ages, talk } = openThinLine(rate, wayMs)
  const accepted = talk(300)
  expect(ends).toEqual(['open'])
  expect(Math.max(...ages)).toBeLessThan(maxAgeMs)
  // Refusing must not waste the line either: at half the rate, more than 45 of 100 frames have to
  // be accepted.
  expect(accepted).toBeGreaterThan(rate * 0.9)
})

// Answers take 1500 ms, over the age limit of 1000, though a frame passes in about 50. Some sound
// is refused until a question with no sound ahead of it shows how long the way is. From then on
// that time is deducted.
it('takes a long way for no thin line', () => {
  const { ages, talk } = openThinLine(2, 1500)
  expect(talk(60)).toBeGreaterThan(0.9)
  expect(Math.max(...ages)).toBeLessThan(200)
})

it('takes a later answer for one that was skipped', () => {
  const { line, socket } = open()
  socket.opens()
  vi.advanceTimersByTime(10_000)
  // Asked at 5 s and at 10 s. The single answer settles both, or the skipped one would count as a
  // delay for good.
  expect(pings(socket)).toBe(2)
  socket.says('pong')
  expect(line.unansweredMs()).toBe(0)
})

it('never quotes the address', () => {
  const createSocket = (): never => {
    throw new SyntaxError("The URL 'wss://service.example/api?token=secret' is invalid")
  }
  // The pattern is anchored at both ends, so no part of the platform's message, which holds the
  // token, can follow.
  expect(() => open({ createSocket })).toThrow(/^The socket could not be created$/)
})
