/*
 * Tests the storage page's library against a mocked bridge and a fake clock, along with the size
 * texts and the choice of clearable recordings. `openPage` starts the library in an effect scope
 * and waits for its first load. Tests then change the shared `rows`, the bridge or the reactive
 * player state and let the clock run. Toasts, default deletions and player stops are written to
 * `events`, so that their order can be compared.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope, reactive } from 'vue'
import type { RecordingListRow, RecordingScope } from '@shared/desktop/recordings'
import type { recordingStorageBridge } from '@/features/records'
import { toast } from '@/kit/toast'
import { clearableOf } from './clearable'
import { formatSize } from './formatSize'
import { libraryInfo, recordingRow } from './testing/rows'
import { useStorageLibrary } from './useStorageLibrary'

const DELETED = { deletedCount: 1, skippedCount: 0, failedCount: 0, freedBytes: 1 }

let page: EffectScope
const events: string[] = []
/**
 * Advancing by zero moves no time on but lets pending promises settle.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

beforeEach(() => {
  // The clock has to be faked before a test opens the page, or the library's timers would run in
  // real time.
  vi.useFakeTimers()
  page = effectScope()
  events.length = 0
  for (const type of ['success', 'error'] as const) {
    vi.spyOn(toast, type).mockImplementation(((text: string) => events.push(`${type}: ${text}`)) as never)
  }
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  // The scope is stopped while the fake clock is still in place, so the library cleans up against
  // the clock it started with.
  page.stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

async function openPage(ids = ['a', 'b', 'c']) {
  // `list` hands out a copy of these rows at each call. A test that changes them alters the next
  // answer, not the one the library already holds.
  const rows = ids.map((id) => recordingRow(id))
  const bridge = {
    info: vi.fn(async () => libraryInfo(rows.length)),
    list: vi.fn(async () => [...rows]),
    setAutoSave: vi.fn(async () => true),
    deleteReviewed: vi.fn(
      async (_scope: RecordingScope, id: string) => (events.push(`delete ${id}`), DELETED),
    ),
  }
  // Reactive, so that the library can notice a new scope, revision or current recording.
  const recordings = reactive({
    scope: { userId: 1, region: 'global' },
    libraryRevision: 0,
    currentId: null as string | null,
    stop: () => events.push('stop playing'),
  })
  const findBridge = () => bridge as unknown as ReturnType<typeof recordingStorageBridge>
  const library = page.run(() => useStorageLibrary(recordings, findBridge))!
  await settle()
  return { rows, bridge, recordings, library }
}

// 999 bytes stay in kilobytes, and only rounding turns 0.999 into 1.0.
it.each([
  [0, '0 MB'],
  [512, '0.5 KB'],
  [999, '1.0 KB'],
  [1e6, '1.0 MB'],
  [1.5e9, '1.50 GB'],
])('writes %d bytes as %s', (bytes, text) => expect(formatSize(bytes)).toBe(text))

// Each case breaks a single condition of `clearableOf`; the second recording in the list meets
// them all and must remain.
it.each<Partial<RecordingListRow>>([
  { state: 'recording' },
  { taskEndedAt: undefined },
  { empty: true },
  { totalBytes: undefined },
  { totalBytes: -1 },
])('keeps a recording with %o out of a clearing', (fields) => {
  expect(clearableOf([recordingRow('kept', fields), recordingRow('a', { bytes: 7, totalBytes: 9 })])).toEqual(
    {
      entries: [{ id: 'a', bytes: 7 }],
      totalBytes: 9,
    },
  )
})

it('deletes only what was reviewed, stops the player first, and goes on past a failure', async () => {
  const { rows, bridge, recordings, library } = await openPage()
  await library.askToClear()
  // This recording arrives after the question was asked, so it must not be deleted with the
  // others.
  rows.push(recordingRow('later'))
  recordings.libraryRevision += 1
  recordings.currentId = 'c'
  await settle()
  // The first recording fails and the second is skipped, both without an entry in `events`. The
  // third falls back to the default mock, which makes one of each in the summary.
  bridge.deleteReviewed
    .mockRejectedValueOnce(new Error('locked'))
    .mockResolvedValueOnce({ ...DELETED, deletedCount: 0, skippedCount: 1 })
  // The second confirmation comes while the first is at work and must not start another round.
  await Promise.all([library.confirmClear(), library.confirmClear()])

  expect(events).toEqual(['stop playing', 'delete c', 'error: Deleted: 1. Failed: 1. Skipped: 1.'])
  // The size passed along is the row's `bytes`, not its `totalBytes`.
  expect(bridge.deleteReviewed).toHaveBeenLastCalledWith(recordings.scope, 'c', 19_200_000)
  expect(library.isConfirming.value).toBe(false)
})

it.each(['another user comes', 'the page is left'])('stops between two deletions when %s', async (what) => {
  const { bridge, recordings, library } = await openPage()
  await library.askToClear()
  // The change happens during the first of three deletions, so the check before the second has to
  // end the run.
  bridge.deleteReviewed.mockImplementationOnce(async () => {
    if (what === 'the page is left') page.stop()
    else recordings.scope = { userId: 2, region: 'global' }
    return DELETED
  })
  await library.confirmClear()
  expect(bridge.deleteReviewed).toHaveBeenCalledOnce()
  // A run that is no longer wanted ends without a toast, but the question and the working state
  // are still cleared.
  expect([events, library.isConfirming.value, library.working.value]).toEqual([[], false, false])
})

it('asks nothing where nothing is left to clear, or the shell is too old for it', async () => {
  const { rows, bridge, library } = await openPage()
  rows.length = 0
  await library.askToClear()
  expect(library.message.value).toBe('Recordings available to clear: 0')

  rows.push(recordingRow('a'))
  // A bridge without this method stands for a shell that can't delete in bulk.
  Object.assign(bridge, { deleteReviewed: undefined })
  await library.askToClear()
  expect(library.message.value).toBe('Update the app to use bulk cleanup.')
  expect(library.isConfirming.value).toBe(false)
})

it('keeps current without disabling anything, says when it can’t, and holds still under the question', async () => {
  const { rows, bridge, library } = await openPage()
  let fail!: (error: Error) => void
  // This answer stays open until `fail` is called, which holds one background refresh in flight.
  bridge.list.mockReturnValueOnce(new Promise((_resolve, reject) => (fail = reject)))
  await vi.advanceTimersByTimeAsync(9000)
  // One call is the first load and the other the refresh in flight. Nine seconds add no third,
  // though three are enough for a new one once it has ended.
  expect([bridge.list.mock.calls.length, library.loading.value]).toEqual([2, false])
  fail(new Error('unreadable'))
  await settle()
  expect([library.failed.value, library.info.value]).toEqual([true, null])

  // The next refresh must recover from the failure and also show the shorter list, two instead of
  // three.
  rows.pop()
  await vi.advanceTimersByTimeAsync(3000)
  expect([library.failed.value, library.clearable.value?.entries.length]).toEqual([false, 2])

  await library.askToClear()
  // Only the recorded calls are cleared, so whatever is counted afterwards happened under the open
  // question.
  bridge.list.mockClear()
  await vi.advanceTimersByTimeAsync(9000)
  expect(bridge.list).not.toHaveBeenCalled()
})

it('leaves the switch as the shell has it when a change fails, and says so', async () => {
  const { bridge, library } = await openPage()
  bridge.setAutoSave.mockRejectedValueOnce(new Error('read-only'))
  await library.setAutoSave(true)
  expect(library.info.value?.autoSaveEnabled).toBe(false)
  expect(library.message.value).toBe('Could not complete the storage operation. Please try again.')
})

// A full disk is named only together with an error or with automatic saving switched on; by itself
// it gives no message.
it.each([
  [{ isDiskFull: true, lastError: true }, 'Less than 1 GB'],
  [{ isDiskFull: true, autoSaveEnabled: true }, 'Less than 1 GB'],
  [{ isDiskFull: true }, ''],
  [{ lastError: true }, 'Could not complete'],
] as const)('names a full disk where it stands in the way: %o', async (fields, text) => {
  const { bridge, library } = await openPage()
  bridge.info.mockResolvedValue({ ...libraryInfo(3), ...fields })
  await library.refresh()
  // For an empty text the end becomes undefined and the whole message is compared. A slice of
  // length 0 would match any message.
  expect(library.failure.value.slice(0, text.length || undefined)).toBe(text)
})

it('says that damaged settings were replaced until something else is to be said', async () => {
  const { bridge, library } = await openPage()
  // Only one answer carries the flag, so the message has to outlast the refresh that brought it.
  bridge.info.mockResolvedValueOnce({ ...libraryInfo(3), preferencesReset: true })
  await vi.advanceTimersByTimeAsync(9000)
  expect(library.message.value).toContain('have been reset')
  await library.setAutoSave(true)
  expect(library.message.value).toBe('')
})
