/** Moving records between folders, and reloading just the lists that a move touches. */
import { createLatest } from '@shared/util/latest'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { transTaskApi } from '../api/transTaskApi'
import type { Library } from './library'
import { applyViewsSnapshot, loadFolders, loadMainPages, runWithSingleRetry } from './snapshots'

/**
 * null means outside of all folders.
 */
type Target = number | null

/**
 * What to fetch again after a move, plus the new folder of each record for when the fetched lists
 * cannot be used.
 */
interface MovePlan {
  folderIds: number[]
  mainPageCount: number
  taskFolderUpdates: Map<number, Target>
}

/**
 * Has to run before the request, while the library still tells where the records come from. Moving
 * records from folder 3 and from no folder into 7 touches 3, null and 7: of the folders, those
 * already loaded are fetched again, and the main list with as many pages as it had.
 */
function planTaskMove(library: Library, ids: number[], target: Target): MovePlan {
  const sources = library.tasksOf(ids).map((task) => task.folderId ?? null)
  const touched = new Set([...sources, target])
  return {
    folderIds: [...library.folderIdsMap.keys()].filter((folderId) => touched.has(folderId)),
    mainPageCount: sources.length > 0 && touched.has(null) ? library.main.loadedPages : 0,
    taskFolderUpdates: new Map(ids.map((id) => [id, target])),
  }
}

async function reloadAfterMove({ mainPageCount, folderIds, taskFolderUpdates }: MovePlan) {
  // Both parts are needed: if one fails, the whole snapshot fails and nothing is half applied.
  const [main, folders] = await Promise.all([loadMainPages(mainPageCount), loadFolders(folderIds)])
  return { main, folders, taskFolderUpdates }
}

export function createMoves(library: Library, announce: () => void, reloadLoadedViews: () => Promise<void>) {
  const moves = createLatest()
  // The ids of moves under way. A reset puts a new set here rather than emptying the old one.
  let moving = new Set<number>()

  // A record that the library does not hold counts as not there, so its move is still sent.
  const isIn = (id: number, target: Target): boolean =>
    library.taskMap.has(id) && (library.taskMap.get(id)?.folderId ?? null) === target

  async function refresh(plan: MovePlan, isNewest: () => boolean, isHeld: () => boolean): Promise<void> {
    try {
      const snapshot = await runWithSingleRetry(() => reloadAfterMove(plan))
      // The session may have changed during the fetch; then the lists belong to it no longer.
      if (!isHeld()) return
      if (isNewest()) {
        applyViewsSnapshot(library, snapshot)
        announce()
        return
      }
      // A newer move has begun, so the lists fetched for this one may be out of date. Only the
      // folder changes are kept, and the open lists are loaded afresh.
      applyViewsSnapshot(library, { taskFolderUpdates: plan.taskFolderUpdates })
      await reloadLoadedViews()
    } catch (error) {
      console.error('[TransTask] the lists were not refreshed after a move:', error)
      // The move itself has succeeded by now, so a failed refresh gives at most a warning and the
      // caller still gets true.
      announce()
      if (isNewest()) toast.warning(t('transTaskPage.moveRefreshFailed'))
    }
  }

  /** False when there was nothing to move. */
  async function moveTasksToFolder(taskIds: readonly number[], target: Target): Promise<boolean> {
    const ids = [...new Set(taskIds)]
    // An empty list also ends here, since every holds for no ids. One id that is still moving
    // refuses the whole batch.
    if (ids.every((id) => isIn(id, target)) || ids.some((id) => moving.has(id))) return false
    const plan = planTaskMove(library, ids, target)
    // The set is kept by reference, so that after a reset the cleanup below cannot remove an id
    // that a later move has put into the new set.
    const [isNewest, isHeld, inFlight] = [moves.begin(), library.session.hold(), moving]
    for (const id of ids) inFlight.add(id)
    try {
      await (ids.length === 1
        ? transTaskApi.moveToFolder(ids[0]!, target)
        : transTaskApi.batchMoveToFolder(ids, target))
      // A failed request rejects to the caller before this point; the ids are released either way.
      if (isHeld()) await refresh(plan, isNewest, isHeld)
      return true
    } finally {
      for (const id of ids) inFlight.delete(id)
    }
  }

  function reset(): void {
    moves.cancel()
    moving = new Set()
  }

  return { moveTasksToFolder, reset }
}
