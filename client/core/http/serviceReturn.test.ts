/*
 * Checks when watchServiceReturn calls back, by scripting the service's answers and moving a fake
 * clock. Each watch starts the polling loop, which asks every three seconds until something counts
 * as an answer; the tests then compare the number of questions with the number of callbacks. The
 * module under test keeps its state between tests, so each test stops its watchers and starts at a
 * later time.
 */
import { AxiosError } from 'axios'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { sleep } from '@shared/util/time'
import { watchServiceReturn } from './serviceReturn'
import { fakeService, refused } from './testing/fakeService'

type Arrival = { responseStatus: number; deliveryType: string }
/**
 * Hoisted above the imports, because serviceReturn creates its PerformanceObserver while it loads;
 * a stub set later would never be used.
 */
const files = vi.hoisted(() => {
  const observers: ((list: { getEntries(): Arrival[] }) => void)[] = []
  class FakeObserver {
    constructor(heard: (typeof observers)[number]) {
      observers.push(heard)
    }
    observe(): void {}
  }
  vi.stubGlobal('PerformanceObserver', FakeObserver)
  return { arrive: (file: Arrival) => observers.forEach((heard) => heard({ getEntries: () => [file] })) }
})

/** Each test begins an hour after the one before: a late answer is remembered for a while. */
let beginsAtMs = 0
// The offset grows because every fake clock starts afresh: the same hour each time would leave no
// distance between tests.
beforeEach(() => {
  vi.useFakeTimers()
  vi.advanceTimersByTime((beginsAtMs += 3_600_000))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Carries no response, so the loop takes it for silence and not for a refusal.
 */
const outage = (): never => {
  throw new AxiosError('Network Error', AxiosError.ERR_NETWORK)
}

/**
 * Three seconds are over the 1.5 that count as prompt, yet under the limit of five.
 */
const onceTheLineIsBack = async () => {
  await sleep(3000)
  return refused(1)
}

// In the first row the questions go out at about 0, 3 and 6 seconds, and the third ends the
// outage.
it.each([
  ['once the service answers after an outage, be it with a refusal', [outage, outage, refused(1)], 1],
  ['for an answer that had to wait for the line', [onceTheLineIsBack], 1],
  ['not yet while only the gateway answers', [outage, { status: 502, body: '<html>' }, refused(1)], 1],
  ['never where it has answered all along', [refused(1)], 0],
])('calls back %s', async (_when, answers, times) => {
  const { calls } = fakeService(...answers)
  const [waiting, gone] = [vi.fn<() => void>(), vi.fn<() => void>()]
  const stops = [waiting, gone].map(watchServiceReturn)
  // Stopped while the first question is still open, so this watcher must hear nothing although the
  // other one does.
  stops[1]!()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([waiting.mock.calls.length, gone.mock.calls.length, calls.length]).toEqual([
    times,
    0,
    answers.length,
  ])
  stops[0]!()
})

it('takes a line on which every answer is late for no outage', async () => {
  fakeService(onceTheLineIsBack, onceTheLineIsBack)
  const goOn = vi.fn<() => void>()
  for (const _attempt of [1, 2]) {
    const stop = watchServiceReturn(goOn)
    await vi.advanceTimersByTimeAsync(10_000)
    stop()
  }
  // The second question comes about 7 seconds after the first late answer, within the 30 that mark
  // a slow line, so only the first attempt calls back.
  expect(goOn).toHaveBeenCalledOnce()
})

it('takes a hidden page for no outage, and asks nothing for it', async () => {
  const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  const { calls } = fakeService(refused(1))
  const goOn = vi.fn<() => void>()
  const stop = watchServiceReturn(goOn)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(calls).toEqual([])
  isHidden.mockReturnValue(false)
  await vi.advanceTimersByTimeAsync(60_000)
  // Once visible, the first question is answered promptly, so nothing was lost and nobody is
  // called.
  expect([calls.length, goOn.mock.calls.length]).toEqual([1, 0])
  stop()
})

it.each([
  ['the network', '', 1],
  ['the browser’s own store', 'cache', 2],
])('takes a file from %s for what it is, when an answer is late', async (_from, deliveryType, questions) => {
  const { calls } = fakeService(() => {
    // The file arrives while the question is open. From the network it turns the timeout into an
    // answer; from the cache it doesn't count, and a second question follows.
    files.arrive({ responseStatus: 200, deliveryType })
    throw new AxiosError('timeout', AxiosError.ECONNABORTED)
  }, refused(1))
  const stop = watchServiceReturn(() => undefined)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(calls).toHaveLength(questions)
  stop()
})
