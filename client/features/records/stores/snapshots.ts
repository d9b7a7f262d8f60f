/** Views are loaded again as a whole and then put in place in one step, so that no list flickers. */
import type { TransTask, TransTaskPageResult } from '@shared/service/records'
import { transTaskApi } from '../api/transTaskApi'
import { appendUniqueIds, idsOf } from './idLists'
import { emptyPagedView, type Library, type PagedView } from './library'

export const MAIN_PAGE_SIZE = 40

/**
 * Leaves out `loading`, so that putting a freshly built paging state into a view does not change
 * whether that view counts as loading.
 */
type Paging = Omit<PagedView, 'loading'>
type LoadedPages = { tasks: TransTask[]; paging: Paging }

export interface RecordViewsSnapshot {
  main?: LoadedPages
  search?: LoadedPages & { keyword: string }
  folders?: { folderId: number; tasks: TransTask[] }[]
  starred?: TransTask[]
  recent?: TransTask[]
  /** The new folder of each moved record. */
  taskFolderUpdates?: Map<number, number | null>
}

/**
 * Hands the operation itself to `catch`, so a first rejection starts it again and a second one
 * reaches the caller. The operation must bear being run twice.
 */
export const runWithSingleRetry = <T>(operation: () => Promise<T>): Promise<T> => operation().catch(operation)

/** The view once its next page has arrived. */
export function withPage(view: Paging, page: TransTaskPageResult): Paging {
  // An answer without a page number counts as the page that was due. For 100 records at 40 a page,
  // page 2 of 3 gives `hasMore` true and `nextPage` 3, while page 3 gives false and 4.
  const current = page.current || view.nextPage
  return {
    ids: appendUniqueIds(view.ids, idsOf(page.records)),
    hasMore: current < page.pages,
    nextPage: current + 1,
    loadedPages: Math.max(view.loadedPages, current),
  }
}

/**
 * Asks for one page after another, since each answer decides whether another is needed: the loop
 * ends early when the service now has fewer pages than were loaded.
 */
async function loadPages(count: number, ask: (page: number) => Promise<TransTaskPageResult>) {
  const loaded: LoadedPages = { tasks: [], paging: emptyPagedView() }
  for (let number = 1; number <= count && loaded.paging.hasMore; number += 1) {
    const page = await ask(number)
    loaded.tasks.push(...page.records)
    loaded.paging = withPage(loaded.paging, page)
  }
  return loaded
}

export const loadMainPages = async (count: number) =>
  count > 0 ? loadPages(count, (page) => transTaskApi.getPage(page, MAIN_PAGE_SIZE)) : undefined

async function loadSearchPages(count: number, keyword: string) {
  if (count <= 0) return undefined
  return {
    keyword,
    ...(await loadPages(count, (page) => transTaskApi.search(page, MAIN_PAGE_SIZE, keyword))),
  }
}

export const loadFolders = (folderIds: Iterable<number>) =>
  Promise.all(
    [...folderIds].map(async (folderId) => ({ folderId, tasks: await transTaskApi.getByFolder(folderId) })),
  )

/**
 * Asks side by side for just those views that were loaded before. One rejected request rejects the
 * whole, so a partial snapshot never comes out.
 */
export async function collectLoadedViews(library: Library): Promise<RecordViewsSnapshot> {
  const [main, search, folders, starred, recent] = await Promise.all([
    loadMainPages(library.main.loadedPages),
    loadSearchPages(library.search.loadedPages, library.search.keyword),
    loadFolders(library.folderIdsMap.keys()),
    library.starred.loaded ? transTaskApi.getStarred() : undefined,
    library.recent.loaded ? transTaskApi.getRecent() : undefined,
  ])
  return { main, search, folders, starred, recent }
}

/**
 * Awaits nothing, so no other code can run between the first view that is replaced and the last.
 */
export function applyViewsSnapshot(library: Library, snapshot: RecordViewsSnapshot): void {
  const { main, search, folders = [], starred, recent, taskFolderUpdates = [] } = snapshot
  const lists = [main?.tasks, search?.tasks, ...folders.map(({ tasks }) => tasks), starred, recent]
  library.upsertTasks(lists.flatMap((tasks) => tasks ?? []))
  // Comes after the upsert, because a list may have been answered before the move and would bring
  // the old folder back.
  for (const [id, folderId] of taskFolderUpdates) library.patchTask(id, { folderId })

  if (main) Object.assign(library.main, main.paging)
  // The text may have changed while the pages were on their way, and results for the old one are
  // then left out. Without a search in the snapshot the comparison fails as well.
  if (search?.keyword === library.search.keyword) Object.assign(library.search, search.paging)
  for (const { folderId, tasks } of folders) library.folderIdsMap.set(folderId, idsOf(tasks))
  if (starred) Object.assign(library.starred, { ids: idsOf(starred), loaded: true })
  if (recent) Object.assign(library.recent, { ids: idsOf(recent), loaded: true })
  // Has to run last, so that it finds the new lists in place.
  library.repairSelection()
}
