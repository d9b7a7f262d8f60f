import { expect, it, onTestFinished, vi } from 'vitest'
import { LiveTask } from './task'

it('ends when nobody has taken it up for hours after a pause', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const listener = { onResult: () => {}, onSentence: () => {} }
  const task = new LiveTask(1, { userId: '1', workspace: null }, {}, false, '1.1', listener)
  task.pause()
  vi.advanceTimersByTime(2 * 3_600_000)
  task.state = 'running'
  vi.advanceTimersByTime(24 * 3_600_000)
  expect(task.state).toBe('running')
  task.pause()
  vi.advanceTimersByTime(24 * 3_600_000)
  expect([task.state, task.endedAt > 0]).toEqual(['ended', true])
})
