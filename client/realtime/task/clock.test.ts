// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { plainTimers as timers } from '@shared/util/timers'
import { createTaskClock } from './clock'
import type { TaskStatus } from './status'

const taskStatus = ref<TaskStatus>('idle')

beforeEach(() => {
  vi.useFakeTimers()
  taskStatus.value = 'running'
})
afterEach(() => {
  vi.useRealTimers()
})

it('counts the time that passed while the task runs, and the time that is left always', () => {
  const clock = createTaskClock({ taskStatus, timers })
  clock.startTimer(3)
  vi.advanceTimersByTime(2000)
  taskStatus.value = 'paused'
  vi.advanceTimersByTime(5000)
  // After 2 s running, 2 have passed and 1 is left. The 5 s of pause use up that 1, and the rest
  // stops at zero.
  expect([clock.totalElapsedTime.value, clock.remainingTime.value]).toEqual([2, 0])
  clock.stopTimer()
  expect(vi.getTimerCount()).toBe(0)
})

it('follows the service only forwards, and only where it matters', () => {
  const clock = createTaskClock({ taskStatus, timers })
  clock.startTimer(100)
  // The end counts before the start, and 41.2 s are rounded up to 42.
  clock.syncElapsedTimeFromRealtimePayload({ startMs: 1, endMs: 41_200 })
  // More than 60 s ahead of the time that has passed, so the whole result is ignored.
  clock.syncElapsedTimeFromRealtimePayload({ endMs: 600_000 })
  for (const wrong of [10, -1, Number.NaN, undefined]) clock.syncElapsedTime(wrong)
  expect(clock.totalElapsedTime.value).toBe(42)
  // A difference of exactly 3 s is still tolerated; 96 is 4 s away and replaces the figure.
  clock.syncRemainingTime(103)
  expect(clock.remainingTime.value).toBe(100)
  clock.syncRemainingTime(96)
  expect(clock.remainingTime.value).toBe(96)
  clock.stopTimer()
})

it('makes up for the time in which the system froze the timers', () => {
  let away = 0
  const sampler = {
    anchor: vi.fn(),
    clear: vi.fn(),
    calibrate: vi.fn(),
    sample: (running: boolean) => {
      // Hands out the time once, as a second sample must not count it again.
      const passed = away
      away = 0
      return { elapsed: running ? passed : 0, remaining: passed }
    },
  }
  const clock = createTaskClock({ taskStatus, timers, sampler })
  clock.startTimer(60)
  away = 90
  // The change of status takes a sample at once, for the status before it: the 90 s still count as
  // running, and 60 - 90 ends at 0.
  taskStatus.value = 'pausing'
  expect([clock.totalElapsedTime.value, clock.remainingTime.value]).toEqual([90, 0])
  clock.stopTimer()
})

it('stands while the line is stuck, and counts that time only if the line lives again', () => {
  const clock = createTaskClock({ taskStatus, timers })
  let stuckMs = 0
  clock.followLine(() => stuckMs)
  clock.startTimer(100)
  function pass(seconds: number, isStuck: boolean): number {
    for (let second = 0; second < seconds; second += 1) {
      // Grows before the tick, which therefore already sees its own second as silence.
      stuckMs = isStuck ? stuckMs + 1000 : 0
      vi.advanceTimersByTime(1000)
    }
    return clock.totalElapsedTime.value
  }
  // After 5 stuck seconds 15 - 5 leaves 10; once the line answers, nothing is taken off and all 16
  // count.
  expect([pass(10, false), pass(5, true), pass(1, false)]).toEqual([10, 10, 16])

  expect(pass(15, true)).toBe(16)
  // Leaving the running state drops the 15 stuck seconds for good: 31 - 15 = 16, and 4 more make
  // 20.
  taskStatus.value = 'paused'
  taskStatus.value = 'running'
  expect(pass(4, false)).toBe(20)
  clock.stopTimer()
})
