/*
 * Drives the real host store with a fake task, fake service answers and fake timers. A test
 * changes the task through `run`, which the store's watchers notice, and then moves the clock so
 * that requests, polls and answers take their turn. The answers are mostly given in the order of
 * the expected calls; beside a second tab they depend on the method and the URL. What counts is
 * the share the store holds, its dialog, and whether it ended the task.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import { type FakeAnswer, fakeInterface, fakeService, ok, refused } from '@/core/http/testing/fakeService'
import {
  clearSpeechShareOwnerEndpoints,
  getSpeechShareOwnerWsBase,
  setSpeechShareOwnerEndpoints,
} from '@/realtime/launch'
import { later, openStores } from '../testing/stores'
import { settingsOfPairs } from './sessionLanguages'
import { useSpeechShareHostStore } from './store'

const task = reactive({
  taskStatus: 'idle',
  currentTaskId: null as number | null,
  speechShareModeEnabled: true,
  isEndUnsent: false,
  setServerTtsOwnerActive: vi.fn<(isActive: boolean) => void>(),
  applySpeechShareSuspendTimeoutEnd: vi.fn<() => void>(),
})
vi.mock('@/realtime/task', () => ({ useTransRecordStore: () => task }))

const share = (shareCode: string, more?: object) => ok({ shareCode, status: 'active', ...more })
/**
 * Even 0 ms is of use: it lets pending promises and watchers run before the test looks.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

let host: ReturnType<typeof useSpeechShareHostStore>

/**
 * The owner endpoints come first, because the change of the task below is what makes the store ask
 * for a share. A null id stands for no task and sets the status to idle.
 */
async function run(taskId: number | null): Promise<void> {
  setSpeechShareOwnerEndpoints({ apiBaseUrl: 'http://127.0.0.1:9/api', wsBaseUrl: 'ws://127.0.0.1:9' })
  Object.assign(task, { currentTaskId: taskId, taskStatus: taskId ? 'running' : 'idle' })
  await pass()
}

beforeEach(async () => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  openStores()
  // The task has to be idle before the store is made: its watchers run immediately and would ask
  // for a share with whatever the previous test left behind.
  await run(null)
  host = useSpeechShareHostStore()
})
afterEach(() => vi.useRealTimers())

it('shares a running task by itself, and ends the task when its share has vanished', async () => {
  // One answer creates the share and three belong to polls, the first two of them useless: an
  // error and a share code that is no string. Neither may cost the session. The fifth is empty,
  // which means that the share is gone, and no sixth call may follow it.
  const { calls } = fakeService(
    share('A'),
    { status: 502 },
    ok({ shareCode: 5 }),
    share('A', { viewerCount: 4 }),
    ok(),
  )
  await run(1)
  expect([host.dialogVisible, task.setServerTtsOwnerActive.mock.lastCall]).toEqual([true, [true]])
  await pass(15_000)
  expect(host.session?.viewerCount).toBe(4)
  expect(task.applySpeechShareSuspendTimeoutEnd).not.toHaveBeenCalled()
  await pass(60_000)
  expect(task.applySpeechShareSuspendTimeoutEnd).toHaveBeenCalledOnce()
  expect([host.hasSession, host.dialogVisible, calls.length]).toEqual([false, false, 5])
})

it('asks once for a share that is refused, and once more whenever the presenter wants it', async () => {
  const { toasts } = fakeInterface()
  const no = refused(1, 'No presentations today')
  const { calls } = fakeService(no, no, share('A'))
  expect(host.isShareMissing).toBe(false)
  await run(1)
  // Each round waits a minute to show that nothing is asked again by itself, and then opens the
  // dialog, which does ask. The second opening gets the third answer, the share.
  for (const asked of [1, 2]) {
    await pass(60_000)
    expect([calls.length, toasts.length, host.isShareMissing, host.dialogVisible]).toEqual([
      asked,
      asked,
      true,
      false,
    ])
    host.openDialog()
  }
  await pass()
  expect([host.session?.shareCode, host.isShareMissing, host.dialogVisible]).toEqual(['A', false, true])
})

it('asks again when the task has lost and found its line while its share was being made', async () => {
  // Holds the first request open while the task pauses and runs again. Both changes raise the
  // store's counter, so the 504 is followed by a second request instead of being taken as a
  // refusal.
  const slow = later<FakeAnswer>()
  fakeService(() => slow.promise, share('A'))
  await run(1)
  for (const taskStatus of ['paused', 'running']) {
    task.taskStatus = taskStatus
    await pass()
  }
  slow.give({ status: 504 })
  await pass()
  expect([host.session?.shareCode, host.dialogVisible]).toEqual(['A', true])
})

it('goes on counting its viewers when a failed resume has forgotten the owner', async () => {
  const owner = { apiBaseUrl: 'http://127.0.0.1:9/api', wsBaseUrl: 'ws://127.0.0.1:9' }
  fakeService(share('A', owner), share('A', { ...owner, viewerCount: 4 }))
  await run(1)
  // Drops the endpoints that `run` has set. The share's own answer has named them as well, and the
  // next poll must still get through.
  clearSpeechShareOwnerEndpoints()
  await pass(5000)
  expect(host.session?.viewerCount).toBe(4)
})

it('ends the task too when a look into the dialog finds the share gone', async () => {
  fakeService(share('A'), ok())
  await run(1)
  // With a share at hand this refreshes at once, so its loss shows without waiting for a poll.
  host.openDialog()
  await pass()
  expect(task.applySpeechShareSuspendTimeoutEnd).toHaveBeenCalledOnce()
  expect([host.hasSession, host.dialogVisible]).toEqual([false, false])
})

it('leaves a presentation that its presenter has ended to the answer of that end', async () => {
  fakeService(share('A'), ok())
  await run(1)
  // The pause makes the store refresh, and polls go on, but an empty answer must not end the task
  // while its end is unsent.
  Object.assign(task, { taskStatus: 'paused', isEndUnsent: true })
  await pass(20_000)
  expect(task.applySpeechShareSuspendTimeoutEnd).not.toHaveBeenCalled()
  // The service has refused to end it.
  task.isEndUnsent = false
  await pass(5000)
  expect(task.applySpeechShareSuspendTimeoutEnd).toHaveBeenCalledOnce()
})

describe('beside a second presentation in another tab', () => {
  /** The service names the newest share of the user, and that is the other tab's. */
  function serveBoth(created: FakeAnswer, seen = created) {
    const answers = { created, seen, newest: share('OTHER', { hostTaskId: 2, viewerCount: 30 }) }
    const { calls } = fakeService(({ method, url }) => {
      if (method === 'post') return answers.created
      return url!.includes('/public/') ? answers.seen : answers.newest
    })
    return { answers, count: (method: string) => calls.filter((call) => call.method === method).length }
  }

  it('shows its own link and audience, and leaves the other’s share alone', async () => {
    // The id comes as a string here, and '1' has to count as task 1.
    const { count } = serveBoth(share('A', { hostTaskId: '1' }), share('A', { viewerCount: 4 }))
    await run(1)
    host.openDialog()
    await pass(15_000)
    expect([host.session?.shareCode, host.session?.viewerCount]).toEqual(['A', 4])
    await host.closeCurrentSession()
    expect([count('post'), count('delete')]).toEqual([1, 0])
    expect(task.applySpeechShareSuspendTimeoutEnd).not.toHaveBeenCalled()
  })

  it('takes over no share that the service gives it in place of its own', async () => {
    // The post itself answers with a share of task 2, so task 1 stays without one.
    serveBoth(share('OTHER', { hostTaskId: 2 }))
    await run(1)
    expect([host.hasSession, host.dialogVisible, host.isShareMissing]).toEqual([false, false, true])
  })

  it('goes on when the other has ended, and the service names none', async () => {
    const { answers } = serveBoth(share('A', { hostTaskId: 1 }))
    await run(1)
    await pass(5000)
    answers.newest = ok()
    await pass(10_000)
    expect(task.applySpeechShareSuspendTimeoutEnd).not.toHaveBeenCalled()
    expect([host.session?.shareCode, host.isSpeechLive]).toEqual(['A', true])
  })

  // Both reasons end the live state. The last column counts how often the task is ended with it:
  // once for the timeout, not at all for `host_ended`.
  it.each([
    ['has timed out', 'suspend_timeout', 1],
    ['was closed for the other', 'host_ended', 0],
  ])('ends its task only when its own share %s: %s', async (_why, closeReason, ends) => {
    const { answers } = serveBoth(share('A', { hostTaskId: 1 }))
    await run(1)
    await pass(18_000)
    expect(host.isSpeechLive).toBe(true)
    answers.seen = share('A', { status: 'closed', closeReason })
    await pass(5000)
    expect([host.isSpeechLive, task.applySpeechShareSuspendTimeoutEnd.mock.calls.length]).toEqual([
      false,
      ends,
    ])
  })
})

// The poll of task 1 is answered only when task 2 has its share B. An empty answer would otherwise
// end task 2, and share A would replace B.
it.each([ok(), share('A')])('lets no slow poll of one task touch the next: %j', async (answer) => {
  const slow = later<FakeAnswer>()
  fakeService(share('A'), () => slow.promise, share('B'))
  await run(1)
  await pass(5000)
  await run(null)
  await run(2)
  slow.give(answer)
  await pass()
  expect(host.session?.shareCode).toBe('B')
  expect(task.applySpeechShareSuspendTimeoutEnd).not.toHaveBeenCalled()
})

it('shares the next task although the share of the one before is still being made', async () => {
  const slow = later<FakeAnswer>()
  // While the first request hangs, `isCreating` turns the later calls away. The counter has moved
  // by then, so B is asked for once A's late answer has been dropped.
  fakeService(() => slow.promise, share('B'))
  await run(1)
  await run(null)
  await run(2)
  slow.give(share('A'))
  await pass()
  expect(host.session?.shareCode).toBe('B')
})

it('keeps its owner when a share names a foreign socket', async () => {
  // The share is accepted, but its socket address on another host doesn't replace the one in use.
  fakeService(share('A', { apiBaseUrl: 'http://127.0.0.1:9/api', wsBaseUrl: 'wss://elsewhere.example' }))
  await run(1)
  expect([host.hasSession, getSpeechShareOwnerWsBase()]).toEqual([true, 'ws://127.0.0.1:9'])
})

// Repeated targets count once, two different sources become `auto`, and pairs that are unknown or
// malformed leave no target.
it.each([
  [['zh-en', 'zh-ja', 'zh-en'], 'zh', ['en', 'ja']],
  [['zh-en', 'ja-en'], 'auto', ['en']],
  [['xx-yy', 'broken'], 'auto', []],
])('reads the pairs %j as settings', (pairs, source, targets) => {
  expect(settingsOfPairs(pairs, '1.1')).toMatchObject({ source, targets })
})
