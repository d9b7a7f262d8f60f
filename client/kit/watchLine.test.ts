/*
 * Counts how often a long wait asks after the service, with fake timers and a mock that only
 * counts.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { watchLineWhileWaiting } from './watchLine'

const questions = vi.hoisted(() => ({ count: 0 }))
vi.mock('@/core/http', () => ({
  watchServiceReturn: () => {
    questions.count += 1
    return () => undefined
  },
}))

it('asks soon why something doesn’t come, and rarely while it stays away for an hour', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const stop = watchLineWhileWaiting()
  await vi.advanceTimersByTimeAsync(3000)
  expect(questions.count).toBe(1)
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  // Questions come after 2, 10 and 42 seconds, then once a minute: 62 by now, as the pauses grow
  // fourfold up to 60 seconds.
  expect(questions.count).toBeLessThan(70)
  stop()
  const { count } = questions
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  expect(questions.count).toBe(count)
})
