/*
 * Drives the recordings store through imitation desktop and phone shells, with user 7 signed in at
 * first. `setUp` fills the disk, fixes the credentials and lets the service fail, so a test that
 * needs names from the service must give its own answer. Answers are held back and released by
 * hand to place a sign-in or a rename in the middle of a request, and the clock is moved by hand
 * to reach delayed work. Results are checked on the store, on the disk array and in local storage,
 * because a change must arrive in each of them.
 */
import { describe, expect, it, vi } from 'vitest'
import type { RecordingMetadataResult } from '@shared/service/records'
import { type AccountContext, useAccountContextStore } from '@/core/account'
import * as credentials from '@/core/credentials'
import { getCurrentApiBaseUrl } from '@/core/region'
import { t } from '@/locales'
import { transTaskApi } from '../../api/transTaskApi'
import { useLocalRecordingsStore } from '../store'
import {
  ADA,
  enterDesktop,
  enterPhone,
  nativeError,
  recordingRow,
  settle,
  signInAs,
  taskState,
} from '../testing/shells'
import { accountRecordings } from './accountRecordings'

const taskIdsOf = (rows: { taskId: number }[]) => rows.map(({ taskId }) => taskId)
const cleanupKeys = () =>
  Object.keys(localStorage).filter((key) => key.startsWith('linkedRecordingCleanup.v1:'))

/**
 * `onDisk` is the library's own array for user 7, so tests change files through it and see
 * deletions in it. The credential is one shared object, which lets a test alter it after the mock
 * is in place.
 */
function setUp(rows = [recordingRow(1), recordingRow(2), recordingRow(3)]) {
  const shell = enterDesktop()
  const onDisk = shell.library.rowsOf(ADA)
  onDisk.push(...rows)
  const credential = { version: 1 as const, token: 'token-7', userId: '7', region: 'global' }
  vi.spyOn(credentials, 'readCredentials').mockReturnValue(credential)
  const service = vi.spyOn(transTaskApi, 'getRecordingMetadata').mockRejectedValue(new Error('offline'))
  return { ...shell, onDisk, credential, service, store: useLocalRecordingsStore() }
}

describe('the list', () => {
  it('forgets a user at once, and drops the answer that was on its way to them', async () => {
    const { store, library, storage } = setUp()
    await store.refresh()
    Object.assign(store, { search: 'meeting', selecting: true, selected: ['recording-1'] })
    const answer = library.hold('list')
    const late = store.refresh()
    // Nothing is awaited between the sign-in and the first check: the watchers that forget a user
    // run synchronously, and a later flush would fail here.
    signInAs(8)
    const empty = { rows: [], search: '', selected: [], selecting: false, hasLoaded: false, loading: false }
    expect(store).toMatchObject(empty)
    expect(storage.revokeSession).toHaveBeenCalled()
    answer()
    await late
    // The same check again, now that the old answer has arrived: it must fill neither the rows nor
    // `hasLoaded`.
    expect(store).toMatchObject(empty)
  })

  it('sorts recordings into this workspace, other ones, and those that were left', async () => {
    // Row 2 has its workspace as the text '5' and row 3 as the number 6; both forms must compare
    // equal to the numeric ids of the account.
    const { store } = setUp([
      recordingRow(1),
      recordingRow(2, { workspaceId: '5' }),
      recordingRow(3, { workspaceId: 6 }),
    ])
    const account = useAccountContextStore()
    await store.refresh()
    const seen = () => [taskIdsOf(store.filtered), taskIdsOf(store.orphaned), store.hiddenCount]
    // The workspaces have not loaded yet, so rows 2 and 3 are merely hidden and neither counts as
    // left.
    expect(seen()).toEqual([[1], [], 2])
    account.contexts = [
      { contextType: 'personal' },
      { contextType: 'enterprise', enterpriseAccountId: 5 },
    ] as AccountContext[]
    // Workspace 5 is now known and 6 is not among them: row 3 becomes orphaned, and only row 2
    // stays hidden.
    expect(seen()).toEqual([[1], [3], 1])
    account.switchToEnterprise(5)
    // From workspace 5 the personal row 1 is the hidden one. Row 3 is still orphaned, but that
    // list shows only in the personal workspace, and the count leaves it out.
    expect(seen()).toEqual([[2], [], 1])
  })

  // The first case needs trimming and lower case, the second the written date, and the third finds
  // row 3 by the fallback title that stands in for its empty one. Its start of 1e300 is no valid
  // date, and formatting it must not throw and break the search for the other rows.
  it.each([
    [' BUDGET ', [1]],
    ['2025-03-09', [2]],
    ['recording', [3]],
  ])('finds "%s", also beside a row with a damaged date', async (words, found) => {
    const { store } = setUp([
      recordingRow(1, { title: 'Budget review' }),
      recordingRow(2, { startedAt: new Date(2025, 2, 9, 0, 30).getTime() }),
      recordingRow(3, { title: '', startedAt: 1e300 }),
    ])
    await store.refresh()
    store.search = words
    expect(taskIdsOf(store.filtered)).toEqual(found)
  })
})

describe('deleting after review', () => {
  // Recording 1 meets the single refusal, recording 2 is 2 bytes larger than when it was listed,
  // and recording 3 is deleted: one failed, one skipped, one deleted. The first two stay selected
  // so that the user can look at them again.
  it('skips a recording that has grown, goes on after a failure, and leaves both checked', async () => {
    const { store, onDisk, library } = setUp()
    await store.refresh()
    onDisk[1]!.bytes += 2
    library.refuse('deleteReviewed', new Error('failed'))
    expect(await store.remove(store.rows)).toMatchObject({ deletedCount: 1, skippedCount: 1, failedCount: 1 })
    expect(store).toMatchObject({ selected: ['recording-1', 'recording-2'], selecting: true, busy: false })
    expect(taskIdsOf(store.rows)).toEqual([1, 2])
  })

  // The deletion of recording 1 is already under way at the sign-in and still takes effect.
  // Recordings 2 and 3 must survive, and the result is undefined since its user has gone.
  it('stops when another user signs in', async () => {
    const { store, onDisk, library } = setUp()
    await store.refresh()
    const answer = library.hold('deleteReviewed')
    const removed = store.remove(store.rows)
    await settle()
    signInAs(8)
    answer()
    expect(await removed).toBeUndefined()
    expect(taskIdsOf(onDisk)).toEqual([2, 3])
  })
})

it('takes the sound and the titles of a deleted account along, also what is being recorded', async () => {
  const { store, library, storage, onDisk } = setUp()
  const titlesOf = (owner: string) => `recordingMetadata.v1:${getCurrentApiBaseUrl()}:global:${owner}`
  // The foreign keys are near misses: '70:personal' begins with the same digit as user 7, and
  // '8:7' has 7 as the workspace of another user. A looser match would delete them too.
  const [own, others] = [['7:personal', '7:5'].map(titlesOf), ['70:personal', '8:7'].map(titlesOf)]
  for (const key of [...own, ...others]) localStorage.setItem(key, '{}')
  library.rowsOf({ ...ADA, userId: 8 }).push(recordingRow(9))
  store.syncCapture(taskState('running', 4))
  await settle()
  // Three rows from `setUp` and the one that the running task 4 has begun.
  expect(onDisk).toHaveLength(4)

  const info = vi.spyOn(storage, 'info')
  const recordings = accountRecordings()!
  expect(await recordings.exist()).toBe(true)
  // It tells only once that damaged preferences were reset, which belongs in the settings.
  expect(info).not.toHaveBeenCalled()
  // `accountRecordings` took its scope before this sign-in, so the removal must still hit user 7
  // and spare the row of user 8.
  signInAs(8)
  await recordings.remove()
  expect(onDisk).toEqual([])
  expect(library.rowsOf({ ...ADA, userId: 8 })).toHaveLength(1)
  expect(Object.keys(localStorage).filter((key) => key.startsWith('recordingMetadata'))).toEqual(others)
})

describe('titles', () => {
  const renamed = { id: 1, name: 'Harbour', useCustomName: true, modeCode: 'pair', status: 2, endTime: 5 }

  it('takes names and ends from the service, deletes what it has lost, and remembers offline', async () => {
    const { store, service, onDisk } = setUp([recordingRow(1, { taskEndedAt: undefined }), recordingRow(2)])
    // Answers once only. Later requests fall back to the 'offline' failure, so the mode expected
    // at the end can come only from what was stored.
    service.mockResolvedValueOnce({ tasks: [renamed], missingIds: [2] })
    await store.refresh()
    await vi.advanceTimersByTimeAsync(10)
    expect(onDisk).toMatchObject([{ title: 'Harbour', titleFinal: true, taskEndedAt: expect.any(Number) }])
    signInAs(8)
    // The records in memory are dropped with their owner, so even a row of user 7 has no mode
    // while 8 is signed in.
    expect(store.displayMode(onDisk[0]!)).toBe('')
    signInAs(7)
    await store.refresh()
    expect(store.displayMode(store.rows[0]!)).toBe('Two-way')
  })

  it('lists a recording as ended as soon as the service says that its task is over', async () => {
    const { store, service } = setUp([recordingRow(1, { taskEndedAt: undefined })])
    service.mockResolvedValue({ tasks: [renamed], missingIds: [] })
    await store.refresh()
    await vi.advanceTimersByTimeAsync(10)
    expect(store.rows).toMatchObject([{ taskEndedAt: expect.any(Number) }])
    // The mark must reach the listed rows from this one answer, without asking the service a
    // second time.
    expect(service).toHaveBeenCalledOnce()
  })

  // Missing ids lead to deletion, so an answer that contradicts itself or the question is refused
  // as a whole. Task 99 is not among the three listed, and in the second case task 1 is in both
  // lists; even the plausible parts must change nothing.
  it.each<[string, RecordingMetadataResult]>([
    ['names a task that was not asked for', { tasks: [], missingIds: [1, 99] }],
    ['has a task both found and missing', { tasks: [renamed], missingIds: [1, 2] }],
  ])('changes nothing when the answer %s', async (_name, answer) => {
    const { store, service, onDisk } = setUp()
    service.mockResolvedValue(answer)
    await store.refresh()
    await vi.advanceTimersByTimeAsync(10)
    expect(onDisk.map(({ title }) => title)).toEqual(['Meeting 1', 'Meeting 2', 'Meeting 3'])
  })

  it("never asks with another account's credentials", async () => {
    const { store, service, credential } = setUp()
    credential.userId = '8'
    await store.refresh()
    expect(service).not.toHaveBeenCalled()
  })

  // The request leaves before the rename and its answer, with 'Harbour', comes after it. The older
  // name must win neither on disk nor in the cache.
  it('keeps a new name against an answer that was already on its way', async () => {
    const { store, service, onDisk } = setUp()
    let answer = (_result: RecordingMetadataResult): void => {}
    service.mockReturnValue(new Promise((resolve) => (answer = resolve)))
    await store.refresh()
    await store.updateTaskTitle(1, 'Mine', null, ADA.userId)
    answer({ tasks: [renamed], missingIds: [] })
    await settle()
    expect([onDisk[0]!.title, store.displayTitle(store.rows[0]!)]).toEqual(['Mine', 'Mine'])
  })
})

describe('the sound of deleted tasks', () => {
  it('is tried again until it is gone, and only in its own workspace', async () => {
    const elsewhere = recordingRow(1, { id: 'elsewhere', workspaceId: 5 })
    const { store, onDisk } = setUp([recordingRow(1, { state: 'recording' }), elsewhere])
    store.enqueueDeletedTasks(store.snapshotCleanupOwner()!, [1])
    await settle()
    // A recording in progress is not deleted, so its key stays for the next try. The other row has
    // the same task id, 1, but belongs to workspace 5.
    expect([onDisk.length, cleanupKeys().length]).toEqual([2, 1])
    onDisk[0]!.state = 'ready'
    // As long as the retry delay of the cleanup, so exactly the next try is reached.
    await vi.advanceTimersByTimeAsync(15_000)
    expect([onDisk, cleanupKeys()]).toEqual([[elsewhere], []])
  })

  it('waits in storage for its owner to come back', async () => {
    const { store, onDisk, library } = setUp()
    const others = library.rowsOf({ ...ADA, userId: 8 })
    others.push(recordingRow(1))
    store.enqueueDeletedTasks(store.snapshotCleanupOwner()!, [1])
    // Comes before the scheduled pass has run, so that pass sees user 8, whose own recording of a
    // task 1 must not be touched.
    signInAs(8)
    await settle()
    expect([onDisk.length, others.length]).toEqual([3, 1])
    // The stored ids are lost, but the task id is part of the key itself, so the listing still
    // leads to the recording.
    localStorage.setItem(cleanupKeys()[0]!, '{damaged')
    signInAs(7)
    await settle()
    expect([taskIdsOf(onDisk), others.length, cleanupKeys()]).toEqual([[2, 3], 1, []])
  })
})

it.each([
  ['UNIMPLEMENTED', 'transTaskPage.shareExportUnsupported'],
  ['recording:io', 'recordings.exportFailed'],
] as const)('tells why sharing on a phone failed with %s', async (code, message) => {
  const { plugin, toasts } = enterPhone()
  const store = useLocalRecordingsStore()
  plugin.refuse('shareFile', nativeError(code))
  // Both start together; the second is dropped while the first holds `exportingId`, hence one call
  // and one message.
  await Promise.all([store.exportRecording('a'), store.exportRecording('b')])
  expect([toasts, store.exportingId, plugin.callsOf('shareFile').length]).toEqual([[t(message)], null, 1])
})
