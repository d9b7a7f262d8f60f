/** Loading the views. No load rejects: a failure is logged, and the view keeps what it had. */
import { reactive } from 'vue'
import type { TransTask } from '@shared/service/records'
import { createLatest } from '@shared/util/latest'
import { transTaskApi } from '../api/transTaskApi'
import { emptyPagedView, type Library } from './library'
import {
  applyViewsSnapshot,
  collectLoadedViews,
  loadFolders,
  MAIN_PAGE_SIZE,
  type RecordViewsSnapshot,
  runWithSingleRetry,
  withPage,
} from './snapshots'

/**
 * The main list loads page by page under its own latest-load check. The other views go through
 * loadViews, which writes a whole snapshot into the library and drops it if the session has
 * changed meanwhile.
 */
export function createLoading(library: Library) {
  const { main, starred, recent, folderIdsMap, session, tasksOf } = library
  const loadingFolderIds = reactive(new Set<number>())
  const mainLoads = createLatest()
  // Calls that come during a reload only leave a mark here; the loop in reloadLoadedViews picks it
  // up.
  let reload: 'idle' | 'running' | 'wantedAgain' = 'idle'

  async function loadMainPage({ reset = false } = {}): Promise<TransTask[]> {
    if (reset) Object.assign(main, emptyPagedView())
    // An empty answer can mean that a load is already running or that the last page was reached,
    // not just that the list is empty.
    if (main.loading || !main.hasMore) return []
    const isCurrent = mainLoads.begin()
    main.loading = true
    try {
      const page = await transTaskApi.getPage(main.nextPage, MAIN_PAGE_SIZE)
      // A load that is no longer current writes nothing, and below it leaves the loading flag
      // alone, which may by then belong to a later load.
      if (!isCurrent()) return []
      library.upsertTasks(page.records)
      Object.assign(main, withPage(main, page))
      // Records must be in the library before this runs. An existing selection stays, even if this
      // page does not hold it.
      if (library.selectedTaskId.value === null) library.repairSelection()
      return page.records
    } catch (error) {
      console.error('[TransTask] the list was not loaded:', error)
      return []
    } finally {
      if (isCurrent()) main.loading = false
    }
  }

  async function loadViews(
    name: string,
    collect: () => Promise<RecordViewsSnapshot>,
    setLoading?: (isLoading: boolean) => void,
  ): Promise<void> {
    // The check is for the session, not for the newest load, so different views can load side by
    // side without cancelling one another.
    const isCurrent = session.hold()
    setLoading?.(true)
    try {
      const snapshot = await collect()
      if (isCurrent()) applyViewsSnapshot(library, snapshot)
    } catch (error) {
      console.error(`[TransTask] ${name} could not be loaded:`, error)
    } finally {
      if (isCurrent()) setLoading?.(false)
    }
  }

  const folderTasks = (folderId: number): TransTask[] => tasksOf(folderIdsMap.get(folderId))

  async function loadFolderTasks(folderId: number, { force = false } = {}): Promise<TransTask[]> {
    // A key in the map means loaded, so an empty folder is not asked for again unless forced.
    // While the folder is loading, a further call, even a forced one, returns at once with what is
    // held.
    if (!loadingFolderIds.has(folderId) && (force || !folderIdsMap.has(folderId))) {
      await loadViews(
        'a folder',
        async () => ({ folders: await loadFolders([folderId]) }),
        (isLoading) => loadingFolderIds[isLoading ? 'add' : 'delete'](folderId),
      )
    }
    return folderTasks(folderId)
  }

  async function loadStarredTasks({ force = false } = {}): Promise<TransTask[]> {
    // Forcing skips the loaded check but still starts no second request beside a running one.
    if (!starred.loading && (force || !starred.loaded)) {
      await loadViews(
        'the starred records',
        async () => ({ starred: await transTaskApi.getStarred() }),
        (isLoading) => (starred.loading = isLoading),
      )
    }
    return tasksOf(starred.ids)
  }

  // There is no loaded check here: a call asks the service again unless a request is still
  // running.
  async function loadRecentTasks(): Promise<TransTask[]> {
    if (!recent.loading) {
      await loadViews(
        'the recent records',
        async () => ({ recent: await transTaskApi.getRecent() }),
        (isLoading) => (recent.loading = isLoading),
      )
    }
    return tasksOf(recent.ids)
  }

  /** Any number of calls during a reload gives one more. */
  async function reloadLoadedViews(): Promise<void> {
    // This caller returns at once and does not wait for the extra round.
    if (reload !== 'idle') {
      reload = 'wantedAgain'
      return
    }
    // Three calls during the first round set the mark three times but cause one second round. As
    // loadViews catches failures, the state gets back to idle.
    do {
      reload = 'running'
      await loadViews('the open lists', () => runWithSingleRetry(() => collectLoadedViews(library)))
    } while (reload !== 'running')
    reload = 'idle'
  }

  return {
    exposed: {
      loadingFolderIds,
      folderTasks,
      loadMainPage,
      loadFolderTasks,
      loadStarredTasks,
      loadRecentTasks,
      reloadLoadedViews,
    },
    // A folder load from an ended session leaves its flag set, so the flags are cleared here; a
    // leftover id would keep that folder from loading again.
    reset(): void {
      mainLoads.cancel()
      loadingFolderIds.clear()
    },
  }
}

export type Loading = ReturnType<typeof createLoading>['exposed']
