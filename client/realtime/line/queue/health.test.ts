// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createUplinkHealth } from './health'
import type { UplinkHealthState } from './health'

const states: UplinkHealthState[] = []
/**
 * `Date.now` is looked up on each call, after the fake timers are in place, so the judge and its
 * timers share one clock.
 */
const create = () => createUplinkHealth((state) => states.push(state), Date.now)

beforeEach(() => {
  vi.useFakeTimers()
  states.length = 0
})
afterEach(() => {
  vi.useRealTimers()
})

it('complains only about a backlog that lasts, and forgives only after a while', () => {
  const health = create()
  health.sample(3000)
  vi.advanceTimersByTime(2900)
  // One millisecond below the limit restarts the count: slowness now dates from 2900, and the
  // sample at 5800 is still 100 ms too early.
  health.sample(2999)
  health.sample(3000)
  vi.advanceTimersByTime(2900)
  health.sample(4000)
  expect(states).toEqual([])
  vi.advanceTimersByTime(100)
  health.sample(3000)
  expect(states).toEqual(['slow'])

  health.sample(500)
  vi.advanceTimersByTime(4000)
  // 501 calls the pending recovery off; the 5000 ms start again at the next sample of 500 or less.
  health.sample(501)
  vi.advanceTimersByTime(4000)
  health.sample(100)
  vi.advanceTimersByTime(4999)
  expect(states).toEqual(['slow'])
  vi.advanceTimersByTime(1)
  expect(states).toEqual(['slow', 'healthy'])
})

it('remembers lost sound for ten seconds, unless the queue is emptied', () => {
  const health = create()
  health.sample(384, true)
  vi.advanceTimersByTime(9999)
  expect(states).toEqual(['dropped'])
  vi.advanceTimersByTime(1)
  expect(states).toEqual(['dropped', 'healthy'])

  health.sample(384, true)
  health.clear()
  // The state is healthy already, so the second clear reports nothing.
  health.clear()
  expect(states).toEqual(['dropped', 'healthy', 'dropped', 'healthy'])
  expect(vi.getTimerCount()).toBe(0)
})
