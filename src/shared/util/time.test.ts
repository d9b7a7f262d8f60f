/*
 * Runs both time limits on fake timers, against promises that answer, fail or never settle.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { answerOr, sleep, withinTime } from './time'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const answerAfter = (ms: number) => sleep(ms).then(() => 'answer')
const failAfter = (ms: number) => sleep(ms).then(() => Promise.reject(new Error('broken')))

it.each([
  ['an answer in time', () => withinTime(100, answerAfter(99)), 99, 'answer'],
  ['a failure in time', () => withinTime(100, failAfter(50)), 50, 'failed: broken'],
  ['no answer', () => withinTime(100, new Promise(() => {}), () => new Error('slow')), 100, 'failed: slow'],
  ['no answer, with a fallback', () => answerOr(100, new Promise(() => {}), 'fallback'), 100, 'fallback'],
  [
    'a failure in time, with a fallback',
    () => answerOr(100, failAfter(50), 'fallback'),
    50,
    'failed: broken',
  ],
])('a time limit settles and leaves no timer after %s', async (_name, limited, ms, outcome) => {
  // The failure is caught before the clock moves, so a rejection during the advance already has
  // its handler. As text, it fits the same column as an answer.
  const settled = limited().catch((error: Error) => `failed: ${error.message}`)
  await vi.advanceTimersByTimeAsync(ms)
  expect(await settled).toBe(outcome)
  // In the first row the limit would still be due at 100 ms, had it not been cleared at 99.
  expect(vi.getTimerCount()).toBe(0)
})
