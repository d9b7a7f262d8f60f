/*
 * Drives a LiveTask on fake timers to check how it keeps time: the stamps of its sentences and the
 * wait after a pause.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Result } from './recogniser'
import { LiveTask } from './task'

/**
 * 16,000 samples of two bytes make 1000 ms at the recogniser's 32 bytes per ms.
 */
const LOUD_SECOND = Buffer.from(new Int16Array(16_000).map((_, at) => (at % 40 < 20 ? 9000 : -9000)).buffer)

it('stamps what is said after lost sound by the time of the meeting, breaks left out', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const starts = new Set<number>()
  const onResult = ({ data }: Result): void => void starts.add(Math.round(data.startMs! / 1000))
  const listener = { onResult, onSentence: () => {} }
  const task = new LiveTask(1, { userId: '1', workspace: null }, {}, false, '1.1', listener)
  const talk = (on: object): void => {
    Object.assign(task, { connection: on, state: 'running' })
    for (let second = 0; second < 2; second += 1) {
      task.hear(LOUD_SECOND)
      vi.advanceTimersByTime(1000)
    }
    task.flush()
  }
  const line = {}
  talk(line)
  vi.advanceTimersByTime(15_000)
  talk(line)
  vi.advanceTimersByTime(60_000)
  talk({})
  // The first talk fills 0 to 2 s. The 15 s without sound on the same connection count, which
  // gives 17; the minute before a new connection doesn't, so the third talk starts where the
  // second ended, at 19.
  expect([...starts]).toEqual([0, 17, 19])
})

it('ends when nobody has taken it up for hours after a pause', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const listener = { onResult: () => {}, onSentence: () => {} }
  const task = new LiveTask(1, { userId: '1', workspace: null }, {}, false, '1.1', listener)
  task.pause()
  vi.advanceTimersByTime(2 * 3_600_000)
  task.state = 'running'
  vi.advanceTimersByTime(24 * 3_600_000)
  // The wait begun by the first pause must not end a task that runs again.
  expect(task.state).toBe('running')
  task.pause()
  vi.advanceTimersByTime(24 * 3_600_000)
  expect([task.state, task.endedAt > 0]).toEqual(['ended', true])
})
