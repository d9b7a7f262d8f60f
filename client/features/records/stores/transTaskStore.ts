/*
 * Builds the store of the user's records from parts that share one `library`. The library holds
 * each record once by its id and the views hold ids, so the lists offered here look their records
 * up through `tasksOf`. A change goes out through `announce`, which raises `refreshTrigger` and
 * tells the other windows; a notice from one of them raises it too and reloads the loaded views. A
 * change of owner runs `resetAll` without any exception.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { createChanges } from './changes'
import { createLibrary, emptyListView, emptyPagedView, type Library } from './library'
import { useLinkedRecordings } from './linkedRecordings'
import { createLoading } from './loading'
import { createMoves } from './moves'
import { useRecordOwner } from './owner'
import { createSearch } from './search'
import { createSelection } from './selection'
import { createTitlePolling } from './titlePolling'
import { ownedLocator, type RecordTitleState, titleStateOf } from './titles'
import { refreshNotice } from './windowNotices'

/** The records of the signed-in user in the current workspace. */
export const useTransTaskStore = defineStore('transTask', () => {
  const owner = useRecordOwner()
  // `polling` is declared further down, so this callback may run only after the setup has got past
  // that line; called any earlier it would throw.
  const library: Library = createLibrary((id) => polling.stop(id))
  const { taskMap, titleRevisions, main, starred, recent, tasksOf } = library
  const polling = createTitlePolling({ get: (id) => taskMap.get(id), patch: library.patchTask })
  const loading = createLoading(library)
  const { reloadLoadedViews } = loading.exposed
  const search = createSearch(library)
  const selection = createSelection(library, loading.exposed)
  const moves = createMoves(library, announce, reloadLoadedViews)
  const changes = createChanges({
    library,
    owner,
    recordings: useLinkedRecordings(owner),
    stopPolling: polling.stop,
    announce,
    reloadLoadedViews,
  })

  /** Grows with every change, made here or in another window. */
  const refreshTrigger = ref(0)
  // Two changes within millisecond 1000 send 1000 and 1001, and a clock that is set back cannot
  // make the value repeat.
  let announcedAt = 0

  function announce(): void {
    refreshTrigger.value += 1
    // The other windows hear only of a value that differs from the last.
    announcedAt = Math.max(Date.now(), announcedAt + 1)
    refreshNotice.send(announcedAt)
  }

  // Raises the trigger by itself and not through `announce`, which would send a notice in return
  // and keep the windows answering each other.
  refreshNotice.listen(() => {
    refreshTrigger.value += 1
    void reloadLoadedViews()
  })

  function resetAll({ preserveAutoTitlePolling = false, preserveRecentTasks = false } = {}): void {
    if (!preserveAutoTitlePolling) polling.stopAll()
    library.session.cancel()
    for (const part of [loading, search, moves]) part.reset()
    // Has to come before the loop below, which spares the records that `recent.ids` still names.
    // Kept recent tasks thus keep their records and title revisions.
    Object.assign(recent, preserveRecentTasks ? { loading: false } : emptyListView())
    for (const held of [taskMap, titleRevisions]) {
      // Deleting entries of a Map while walking through its keys is allowed and skips none of the
      // others.
      for (const id of held.keys()) if (!recent.ids.includes(id)) held.delete(id)
    }
    Object.assign(main, emptyPagedView())
    Object.assign(starred, emptyListView())
    library.folderIdsMap.clear()
    library.deletedIds.clear()
    selection.exitMultiSelect()
    selection.selectTask(null)
  }
  owner.onChange(() => resetAll())

  // Null means that the record is not held; a held one whose title has no counted change has
  // revision 0.
  function getTitleState(id: number): RecordTitleState | null {
    const task = taskMap.get(id)
    return task ? titleStateOf(ownedLocator(id), task, titleRevisions.get(id) ?? 0) : null
  }

  // The list, its loading flag and its `hasMore` all follow this one choice, so they cannot
  // describe different views.
  const visible = computed(() => (search.exposed.isSearching.value ? library.search : main))

  return {
    ...loading.exposed,
    ...search.exposed,
    ...selection,
    ...changes,
    refreshTrigger,
    mainTasks: computed(() => tasksOf(main.ids)),
    starredTasks: computed(() => tasksOf(starred.ids)),
    recentTasks: computed(() => tasksOf(recent.ids)),
    recentLoaded: computed(() => recent.loaded),
    recentLoading: computed(() => recent.loading),
    displayTasks: computed(() => tasksOf(visible.value.ids)),
    visibleTaskLoading: computed(() => visible.value.loading),
    visibleTaskHasMore: computed(() => visible.value.hasMore),
    getTaskById: (id: number) => taskMap.get(id) ?? null,
    getTitleState,
    upsertTasks: library.upsertTasks,
    patchTask: library.patchTask,
    moveTasksToFolder: moves.moveTasksToFolder,
    startTaskAutoTitlePolling: polling.start,
    stopTaskAutoTitlePolling: polling.stop,
    // Tells the other windows first, so they do not wait for the reload here, whose promise goes
    // to the caller.
    triggerRefresh(): Promise<void> {
      announce()
      return reloadLoadedViews()
    },
    resetAll,
  }
})
