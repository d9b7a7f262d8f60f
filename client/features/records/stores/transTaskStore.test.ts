/*
 * Exercises the record store, together with the folder and shared-record stores, against a stubbed
 * service. `stored` plays the data of the service: the reading stubs answer with copies of it,
 * while moving and deleting change it, so a test can compare what the store shows with what the
 * service holds. Each test begins with a fresh pinia, user 7 signed in and a clock that moves only
 * when it is advanced. Races are staged with `pending`, whose answer is given after something else
 * has happened, and messages from other windows with storage events made by hand.
 */
import { createPinia, disposePinia, type Pinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { TransTask } from '@shared/service/records'
import { useAuthStore } from '@/core/account'
import { toast } from '@/kit/toast'
import { folderApi } from '../api/folderApi'
import { sharedRecordApi } from '../api/sharedRecordApi'
import { transTaskApi as api } from '../api/transTaskApi'
import { useFolderStore } from './folderStore'
import { idsOf } from './idLists'
import { useSharedRecordStore } from './sharedRecordStore'
import { useTransTaskStore } from './transTaskStore'

/**
 * `vi.mock` is lifted above the imports, so the function that its factory uses has to be lifted as
 * well.
 */
const cleanUp = vi.hoisted(() => vi.fn<(ids: number[]) => void>())
vi.mock('./linkedRecordings', () => ({
  useLinkedRecordings: () => ({ retitle: () => {}, prepareCleanup: () => cleanUp }),
}))

/** What the service holds. */
let stored: TransTask[]
let pinia: Pinia
let store: ReturnType<typeof useTransTaskStore>

/**
 * Pages count from 1: with 100 rows at 40 a page, page 3 holds rows 81 to 100. The rows are
 * cloned, so that nothing the store does to its records reaches `stored`.
 */
const pageOf = (rows: TransTask[], current: number, size: number) => ({
  records: structuredClone(rows.slice((current - 1) * size, current * size)),
  current,
  pages: Math.ceil(rows.length / size),
})
const signInAs = (id: number): void => void Object.assign(useAuthStore(), { user: { id } })
/**
 * A browser reports a storage change to the other windows and not to the one that made it, so an
 * event dispatched here stands for a write made elsewhere.
 */
const hear = (key: string, newValue: string) => dispatchEvent(new StorageEvent('storage', { key, newValue }))

/**
 * The executor of a promise runs at once, so `resolve` is set before this returns, although the
 * compiler cannot see it.
 */
function pending<T>() {
  let resolve!: (value: T) => void
  const promise = new Promise<T>((settle) => (resolve = settle))
  return { promise, resolve }
}

beforeEach(() => {
  // Comes before the store is made, so that the timers it sets are fake ones.
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  cleanUp.mockClear()
  stored = Array.from({ length: 100 }, (_, index) => ({ id: index + 1, folderId: null }))
  // Reads `stored` anew at each call, so that a moved or deleted record is missing from the next
  // answer.
  const inFolder = (id: number | null) => stored.filter(({ folderId }) => folderId === id)
  vi.spyOn(api, 'getPage').mockImplementation(async (page, size) => pageOf(inFolder(null), page, size))
  vi.spyOn(api, 'getByFolder').mockImplementation(async (id) => structuredClone(inFolder(id)))
  vi.spyOn(api, 'rename').mockResolvedValue(null)
  vi.spyOn(api, 'moveToFolder').mockImplementation(async (id, folderId) => {
    stored.find((task) => task.id === id)!.folderId = folderId
  })
  vi.spyOn(api, 'batchDelete').mockImplementation(async (ids) => {
    stored = stored.filter(({ id }) => !ids.includes(id))
    return true
  })
  pinia = createPinia()
  setActivePinia(pinia)
  // Needs the pinia that was made active just before, since it reaches for the auth store.
  signInAs(7)
  store = useTransTaskStore()
})
afterEach(() => {
  // Ends the scopes of the stores and with them their storage listeners and title polls, which
  // could otherwise still react during the next test.
  disposePinia(pinia)
  vi.restoreAllMocks()
  vi.useRealTimers()
})

describe('another account', () => {
  it('sees nothing of what was held, at once', async () => {
    const [folders, shared] = [useFolderStore(), useSharedRecordStore()]
    vi.spyOn(folderApi, 'getList').mockResolvedValue([{ id: 1, name: 'Board', icon: '' }])
    shared.upsertRecords([{ grantId: 3 }])
    await Promise.all([store.loadMainPage(), folders.fetchFolders()])
    // Nothing is awaited between this and the checks, so the stores have to be emptied
    // synchronously.
    signInAs(8)
    expect([store.mainTasks, folders.folders, shared.records]).toEqual([[], [], []])
    expect(store.getTaskById(1)).toBeNull()
  })

  // Two rows share the name `getPage`, and the index in the title tells them apart.
  it.each([
    ['getPage', () => store.loadMainPage()],
    ['getPage', () => store.reloadLoadedViews()],
    ['search', () => store.loadSearchTasks({ reset: true, keyword: 'a' })],
    ['getStarred', () => store.loadStarredTasks()],
    ['getRecent', () => store.loadRecentTasks()],
    ['getByFolder', () => store.loadFolderTasks(4)],
  ] as const)('gets no late answer of %s (%#)', async (call, load) => {
    // Gives `reloadLoadedViews` a page to ask for; with nothing loaded it would send no request
    // that could be late.
    await store.loadMainPage()
    const answer = pending<never>()
    vi.spyOn(api, call).mockReturnValue(answer.promise)
    const loading = load()
    signInAs(8)
    const isPaged = call === 'getPage' || call === 'search'
    // The service holds ids 1 to 100, so record 500 can reach the store through this late answer
    // alone.
    answer.resolve((isPaged ? pageOf([{ id: 500 }], 1, 40) : [{ id: 500 }]) as never)
    await loading
    expect(store.getTaskById(500)).toBeNull()
  })
})

describe('lists', () => {
  it('reloads every loaded page, and once more for a burst of requests', async () => {
    await store.loadMainPage()
    await store.loadMainPage()
    vi.mocked(api.getPage).mockClear()
    await Promise.all([1, 2, 3, 4].map(() => store.reloadLoadedViews()))
    // Four requests make two rounds over pages 1 and 2: the first request runs, and the other
    // three share one round after it.
    expect(vi.mocked(api.getPage).mock.calls.map(([page]) => page)).toEqual([1, 2, 1, 2])
    expect(store.mainTasks).toHaveLength(80)
  })

  it('searches once for quick typing, and drops the answer to an older text', async () => {
    const older = pending<ReturnType<typeof pageOf>>()
    const search = vi.spyOn(api, 'search').mockReturnValueOnce(older.promise)
    // Three texts in a row lead to one request, for the last of them and without its outer spaces.
    for (const text of ['p', 'po', ' port ']) store.setSearchKeyword(text)
    await vi.advanceTimersByTimeAsync(300)
    expect(search).toHaveBeenCalledExactlyOnceWith(1, 40, 'port')

    search.mockResolvedValue(pageOf([{ id: 2 }], 1, 40))
    store.setSearchKeyword('ports')
    await vi.advanceTimersByTimeAsync(300)
    // The older answer comes after the newer one, which is the order that would put record 1 on
    // the screen if answers were taken as they arrive.
    older.resolve(pageOf([{ id: 1 }], 1, 40))
    await vi.advanceTimersByTimeAsync(0)
    expect(idsOf(store.displayTasks)).toEqual([2])
  })

  it('offers to unstar only when every checked record is starred', () => {
    store.upsertTasks([{ id: 1, starred: true }, { id: 2 }])
    // The selection goes through {1}, {1, 2}, {1} and {1, 999}. Record 2 has no star and 999 is
    // not held at all, and either is enough to make `star` the first action.
    const firstActions = [1, 2, 2, 999].map((id) => {
      store.toggleTaskSelect(id)
      return store.availableBatchActions[0]
    })
    expect(firstActions).toEqual(['unstar', 'star', 'unstar', 'star'])
  })
})

describe('moving', () => {
  // Folder 4 is still empty, but loading it makes it one of the views that a move has to refresh.
  beforeEach(() => Promise.all([store.loadMainPage(), store.loadFolderTasks(4)]))

  it('sends one request however often it is asked, and survives one failed refresh', async () => {
    const warning = vi.spyOn(toast, 'warning')
    vi.mocked(api.getPage).mockRejectedValueOnce(new Error('offline'))
    // The repeated id and the second call both name record 1 while its move is still running. The
    // third call comes afterwards and names the folder where the record already is.
    const answers = await Promise.all([store.moveTasksToFolder([1, 1], 4), store.moveTasksToFolder([1], 5)])
    expect([...answers, await store.moveTasksToFolder([1], 4)]).toEqual([true, false, false])
    expect(api.moveToFolder).toHaveBeenCalledOnce()
    expect([store.mainTasks[0]?.id, idsOf(store.folderTasks(4))]).toEqual([2, [1]])
    expect(warning).not.toHaveBeenCalled()
  })

  it('counts as made, with a warning, when the lists cannot be refreshed', async () => {
    const warning = vi.spyOn(toast, 'warning').mockReturnValue(undefined as never)
    // Rejects each request and not just one, so asking again cannot help. The move itself has
    // reached the service and must still answer true.
    vi.mocked(api.getPage).mockRejectedValue(new Error('offline'))
    expect(await store.moveTasksToFolder([1], 4)).toBe(true)
    expect(warning).toHaveBeenCalledOnce()
  })

  it('returns the records of a deleted folder to the top of the list', async () => {
    await store.moveTasksToFolder([9], 4)
    // With the service out of reach, the new order has to come from what the store changes by
    // itself.
    vi.mocked(api.getPage).mockRejectedValue(new Error('offline'))
    await store.handleFolderDeleted(4)
    expect(store.mainTasks[0]).toMatchObject({ id: 9, folderId: null })
  })
})

describe('deleting', () => {
  beforeEach(() => store.loadMainPage())

  it('removes neither record nor sound unless the service says true', async () => {
    // Null is an answer and not a rejection, so the store has to check for true and may not settle
    // for the lack of an error.
    vi.mocked(api.batchDelete).mockResolvedValue(null)
    await expect(store.deleteTasks([1, 2])).rejects.toThrow('Task deletion was not confirmed')
    expect(store.mainTasks).toHaveLength(40)
    expect(cleanUp).not.toHaveBeenCalled()
  })

  // The outer brackets of a row hold the arguments, so `ids` is [1] in the first run and [1, 2] in
  // the second.
  it.each([[[1]], [[1, 2]]])('has succeeded for what was gone already (%j)', async (ids) => {
    const gone = Object.assign(new Error('status 404'), { response: { status: 404 } })
    vi.mocked(api.batchDelete).mockRejectedValue(gone)
    // Record 1 is reported as gone and counts as deleted, and record 2, where there is one, is
    // deleted in the usual way.
    const single = vi.spyOn(api, 'delete').mockRejectedValueOnce(gone).mockResolvedValue(true)
    await store.deleteTasks(ids)
    expect(single.mock.calls.map(([id]) => id)).toEqual(ids)
    expect(cleanUp).toHaveBeenCalledWith(ids)
    expect(store.mainTasks[0]?.id).toBe(ids.length + 1)

    // Any other failure has to reach the caller. The one clean-up counted below is still that of
    // the deletion above.
    single.mockRejectedValue(new Error('offline'))
    await expect(store.deleteTasks([3, 4])).rejects.toThrow('offline')
    expect(cleanUp).toHaveBeenCalledOnce()
  })

  it('counts as far as it came when a batch breaks off', async () => {
    vi.mocked(api.batchDelete).mockRejectedValue(Object.assign(new Error(), { response: { status: 404 } }))
    // Record 1 is deleted and the next request fails, so both the clean-up and the list must
    // reflect record 1 and nothing else.
    vi.spyOn(api, 'delete').mockResolvedValueOnce(true).mockRejectedValue(new Error('offline'))
    await expect(store.deleteTasks([1, 2, 3])).rejects.toThrow('offline')
    // The nesting reads as one call with one argument, the list [1].
    expect(cleanUp.mock.calls).toEqual([[[1]]])
    expect(store.mainTasks[0]?.id).toBe(2)
  })

  it('skips no record on the pages that follow', async () => {
    // Moves the pages of the service: its page 2 now begins with record 43 and no longer with 41,
    // so simply going on to the next page would lose 41 and 42.
    await store.deleteTasks([1, 2])
    expect(cleanUp).toHaveBeenCalledWith([1, 2])
    expect(store.selectedTaskId).toBe(3)
    while (store.visibleTaskHasMore) await store.loadMainPage()
    expect(idsOf(store.mainTasks)).toEqual(idsOf(stored))
  })

  it('is not undone by a list that was asked for earlier', async () => {
    // `before` is cut before the deletion and so still holds records 1 and 2, like an answer that
    // the service had prepared earlier.
    const [answer, before] = [pending<ReturnType<typeof pageOf>>(), pageOf(stored, 1, 40)]
    vi.mocked(api.getPage).mockReturnValueOnce(answer.promise)
    const reloading = store.reloadLoadedViews()
    await store.deleteTasks([1, 2])
    answer.resolve(before)
    await reloading
    expect(store.mainTasks[0]?.id).toBe(3)
  })
})

describe('another window', () => {
  beforeEach(() => Promise.all([store.loadMainPage(), store.loadFolderTasks(4)]))

  it('takes the records that it deleted out of the selection', () => {
    for (const id of [1, 2]) store.toggleTaskSelect(id)
    // `sentAt` has to be there, since a notice that does not fit its schema is dropped unheard.
    hear('transTaskDeleted', JSON.stringify({ taskIds: [1], sentAt: 1 }))
    expect([[...store.selectedTaskIds], store.selectedTaskId]).toEqual([[2], 2])
  })

  it('stops the requests for a folder that it deleted', async () => {
    vi.mocked(api.getByFolder).mockClear()
    hear('transTaskFoldersChanged', JSON.stringify({ deletedId: 4, sentAt: 1 }))
    // Folder 4 was loaded before the test, so without the notice this reload would ask for it.
    await store.reloadLoadedViews()
    expect(api.getByFolder).not.toHaveBeenCalled()
  })
})

describe('titles', () => {
  beforeEach(() => store.loadMainPage())

  // Fourteen questions, eight of them 3 seconds apart and six 10 seconds apart, or a single one
  // when the service says that no title will come.
  it.each([
    [true, [3, 6, 9, 12, 15, 18, 21, 24, 34, 44, 54, 64, 74, 84]],
    [false, [3]],
  ])('with automatic titles %s, asks after %j seconds', async (autoTitleEnabled, expected) => {
    const [start, seconds] = [Date.now(), [] as number[]]
    vi.spyOn(api, 'getTaskTitleStatus').mockImplementation(async (id) => {
      seconds.push((Date.now() - start) / 1000)
      return { id, autoTitleEnabled }
    })
    store.startTaskAutoTitlePolling(1)
    // The second start finds a poll for the same record and must not double the questions.
    store.startTaskAutoTitlePolling(1)
    // Goes well past the last question at 84 seconds, so that a fifteenth would show.
    await vi.advanceTimersByTimeAsync(200_000)
    expect(seconds).toEqual(expected)
  })

  it('keeps a rename that was made while a poll was on its way', async () => {
    const answer = pending<Awaited<ReturnType<typeof api.getTaskTitleStatus>>>()
    vi.spyOn(api, 'getTaskTitleStatus').mockReturnValue(answer.promise)
    store.startTaskAutoTitlePolling(1)
    await vi.advanceTimersByTimeAsync(3000)
    await store.renameTask(1, { name: ' Mine ' })
    // The notice to the other windows is removed as soon as it is written, so the title does not
    // stay in storage.
    expect(Object.values(localStorage).join()).not.toContain('Mine')
    answer.resolve({ id: 1, name: 'Automatic', useCustomName: true })
    await vi.advanceTimersByTimeAsync(0)
    // Revision 1 is the rename alone; the late answer was dropped.
    expect(store.getTitleState(1)).toMatchObject({ name: 'Mine', useCustomName: true, revision: 1 })
  })

  it('takes the rename of another window and ignores damaged notices', () => {
    // The first is no JSON, the second no object, and the third has a number for a name. Revision
    // 1 below shows that none of them counted as a change.
    for (const damaged of ['{', 'null', '{"taskId":1,"name":5}']) hear('transTaskTitleChanged', damaged)
    hear(
      'transTaskTitleChanged',
      JSON.stringify({ taskId: 1, name: 'Theirs', useCustomName: true, sentAt: 5 }),
    )
    expect(store.getTitleState(1)).toMatchObject({ name: 'Theirs', revision: 1 })
  })

  it('keeps the new name of a shared record when an older page arrives, and follows its removal', async () => {
    const shared = useSharedRecordStore()
    const old = { grantId: 3, name: 'Old', useCustomName: true }
    const answer = pending<Awaited<ReturnType<typeof sharedRecordApi.getSharedRecords>>>()
    vi.spyOn(sharedRecordApi, 'getSharedRecords').mockReturnValue(answer.promise)
    vi.spyOn(sharedRecordApi, 'renameSharedRecord').mockResolvedValue({})
    shared.upsertRecords([old, { grantId: 4 }])
    // The page is asked for before the rename and answered after it, so it still brings the old
    // name.
    const loading = shared.loadFirstPage()
    await shared.renameRecord(3, 'New')
    answer.resolve({ records: [old], current: 1, pages: 1 })
    expect(await loading).toMatchObject([{ grantId: 3, name: 'New' }])

    hear('speechShareRecordDeleted', JSON.stringify({ grantId: 3, sentAt: 1 }))
    expect(shared.records).toEqual([])
  })
})
