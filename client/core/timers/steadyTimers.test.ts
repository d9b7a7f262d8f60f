// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createSteadyTimers } from './steadyTimers'
import type { TimerWorker } from './steadyTimers'
import { TIMERS_READY } from './timerMessages'
import type { TimerRequest } from './timerMessages'

/**
 * Records what the timers ask for, and answers in the worker's place through say.
 */
function fakeWorker() {
  const asked: TimerRequest[] = []
  let listener: (event: MessageEvent) => void = () => undefined
  const worker = {
    postMessage: (request: TimerRequest) => asked.push(request),
    addEventListener: (_name: string, react: (event: MessageEvent) => void) => {
      listener = react
    },
  } as unknown as TimerWorker
  return { worker, asked, say: (data: number) => listener(new MessageEvent('message', { data })) }
}

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

it('counts by itself until the worker has loaded, then hands over what is still to come', () => {
  const { worker, asked, say } = fakeWorker()
  const timers = createSteadyTimers(() => worker)
  const early = vi.fn()
  const late = vi.fn()
  timers.after(100, early)
  timers.after(1000, late)
  vi.advanceTimersByTime(200)
  expect(early).toHaveBeenCalledOnce()

  say(TIMERS_READY)
  // Ids count from 1, so the late timer has 2. It was due at 1000 and 200 have passed, which
  // leaves 800; the early one has rung and isn't handed over.
  expect(asked).toEqual([{ id: 2, delayMs: 800 }])
  vi.advanceTimersByTime(5000)
  expect(late).not.toHaveBeenCalled()
  say(2)
  // A repeated answer finds no waiting timer under its id and does nothing.
  say(2)
  expect(late).toHaveBeenCalledOnce()
})

it('calls off a timer on either side', () => {
  const { worker, asked, say } = fakeWorker()
  const timers = createSteadyTimers(() => worker)
  const run = vi.fn()
  timers.after(100, run)()
  say(TIMERS_READY)
  const callOff = timers.after(100, run)
  callOff()
  // Calling off twice must not send a second request with null.
  callOff()
  say(2)
  vi.advanceTimersByTime(1000)
  expect(run).not.toHaveBeenCalled()
  // Timer 1 was called off before the worker was ready, so the worker never hears of it.
  expect(asked).toEqual([
    { id: 2, delayMs: 100 },
    { id: 2, delayMs: null },
  ])
})

it('never makes up for ticks that a busy page missed', () => {
  const { worker, asked, say } = fakeWorker()
  const timers = createSteadyTimers(() => worker)
  const tick = vi.fn()
  const stop = timers.every(5000, tick)
  say(TIMERS_READY)

  vi.advanceTimersByTime(5100)
  say(1)
  // The tick due at 5000 came at 5100; the next stays on the grid at 10000, which is 4900 away.
  expect(asked.at(-1)).toEqual({ id: 2, delayMs: 4900 })
  vi.advanceTimersByTime(17000)
  say(2)
  expect(tick).toHaveBeenCalledTimes(2)
  // This tick came at 22100, when the next grid point, 15000, had passed, so a full interval
  // starts from now.
  expect(asked.at(-1)).toEqual({ id: 3, delayMs: 5000 })
  stop()
  say(3)
  expect(tick).toHaveBeenCalledTimes(2)
})
