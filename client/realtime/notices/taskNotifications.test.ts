// @vitest-environment node
import { beforeEach, expect, it, vi } from 'vitest'
import { createTaskNotifications } from './taskNotifications'
import type { TaskNotice, TaskNotifications } from './taskNotifications'

/** Notices that have been on screen, and those that still are; a closed one leaves at once. */
let shown: string[]
/**
 * Maps a key to the function that closes its notice, used both by the queue and by leave.
 */
let onScreen: Map<string, () => void>
let queue: TaskNotifications

const notice = (key: string, type: TaskNotice['type'], more: Partial<TaskNotice> = {}): TaskNotice => ({
  key,
  message: key,
  type,
  ...more,
})
/**
 * Does nothing when the notice is not on screen.
 */
const leave = (key: string): void => onScreen.get(key)?.()

beforeEach(() => {
  shown = []
  onScreen = new Map()
  queue = createTaskNotifications(({ key }, onClosed) => {
    shown.push(key)
    const close = (): void => {
      // Map.delete is true just the first time, so onClosed runs once per notice however often it
      // is closed.
      if (onScreen.delete(key)) onClosed()
    }
    onScreen.set(key, close)
    return { close }
  })
  // The starting point for most tests: workspace 'user', task 1, running. A test that changes one
  // of the three thereby starts afresh.
  queue.sync('user', 1, 'running')
})

it('shows one notice at a time, the most important first', () => {
  queue.notify(notice('hint', 'info'))
  queue.notify(notice('hint 2', 'info'))
  queue.notify(notice('done', 'success'))
  expect(shown).toEqual(['hint', 'done'])
  queue.notify(notice('lost', 'error'))
  // 'done' pushed out 'hint', and 'lost' pushed out 'done'. Neither comes back, whereas 'hint 2',
  // which was still waiting, gets its turn once 'lost' leaves.
  expect([...onScreen.keys()]).toEqual(['lost'])
  leave('lost')
  leave('hint 2')
  expect(shown).toEqual(['hint', 'done', 'lost', 'hint 2'])
})

it('says no success after an error, unless the user asked for it', () => {
  queue.notify(notice('error', 'error'))
  queue.notify(notice('restored', 'success'))
  queue.notify(notice('saved', 'success', { manual: true }))
  leave('error')
  expect(shown).toEqual(['error', 'saved'])
})

it('lets a terminal notice have the last word', () => {
  queue.notify(notice('done', 'success'))
  queue.notify(notice('slow', 'warning'))
  queue.notify(notice('slow too', 'warning'))
  queue.notify(notice('ended', 'error', { terminal: true }))
  queue.notify(notice('ended', 'error', { terminal: true }))
  // Three notices are lost to the first 'ended': the waiting 'slow too', the repeated 'ended' and
  // this later error.
  queue.notify(notice('late', 'error'))
  expect([...onScreen.keys()]).toEqual(['ended'])
  leave('ended')
  expect(shown).toEqual(['done', 'slow', 'ended'])
})

it('shows an ordinary key once a phase, a manual one again and again', () => {
  // Closes the notice at once, so the next call finds the screen empty and a missing entry can
  // come only from the rule on repeats.
  const say = (key: string, manual = false): void => {
    queue.notify(notice(key, 'info', { manual }))
    leave(key)
  }
  say('tip')
  say('tip')
  say('copied', true)
  say('copied', true)
  queue.sync('user', 1, 'paused')
  say('tip')
  expect(shown).toEqual(['tip', 'copied', 'copied', 'tip'])
})

it.each([
  ['workspace', () => queue.sync('other', 1, 'running')],
  ['task', () => queue.sync('user', 2, 'running')],
  ['phase', () => queue.sync('user', 1, 'stopping')],
])('forgets everything with a new %s', (_what, change) => {
  // Taken before the change, so it ties 'late' to the old state. Even a terminal error is refused
  // with it.
  const token = queue.token()
  queue.notify(notice('on screen', 'error'))
  queue.notify(notice('waiting', 'info'))
  change()
  queue.notify(notice('late', 'error', { terminal: true }), token)
  expect(shown).toEqual(['on screen'])
  expect(onScreen.size).toBe(0)
})

it('holds a notice until the task runs, and drops it when it is no longer true', async () => {
  queue.sync('user', 1, 'resuming')
  let isTrue = true
  queue.notify(notice('resumed', 'success', { afterRunning: true }))
  queue.notify(notice('model', 'info', { valid: () => isTrue }))
  expect(shown).toEqual([])
  // The check holds when the notice is queued but fails by the time 'resumed' leaves, so the
  // notice is skipped.
  isTrue = false
  queue.sync('user', 1, 'running')
  await Promise.resolve()
  leave('resumed')
  expect(shown).toEqual(['resumed'])
})

it('goes on in the next phase when a toast never reports its end', () => {
  // This close does not call onClosed, so the new phase itself has to free the place on screen.
  const show = vi.fn(() => ({ close: () => undefined }))
  const stuck = createTaskNotifications(show)
  stuck.notify(notice('stuck', 'error'))
  stuck.sync('user', 1, 'starting')
  stuck.notify(notice('next', 'info'))
  expect(show).toHaveBeenCalledTimes(2)
})

it('cancels by key, waiting or on screen', () => {
  queue.notify(notice('a', 'error'))
  queue.notify(notice('b', 'error'))
  queue.notify(notice('c', 'error'))
  // Cancelled while waiting, so that closing 'a' next must lead straight to 'c'.
  queue.cancel('b')
  queue.cancel('a')
  expect(shown).toEqual(['a', 'c'])
})
