/** The record that is open, and the records that are checked for a batch action. */
import { computed, ref } from 'vue'
import { idsOf } from './idLists'
import type { Library } from './library'
import type { Loading } from './loading'

export type BatchAction = 'star' | 'unstar' | 'move' | 'delete'

/**
 * Groups such as folders and starred records have no selected state of their own: it is worked out
 * from the checked ids, so a record in two groups counts in both.
 */
export function createSelection(library: Library, loading: Loading) {
  const { taskMap, starred, folderIdsMap, selectedTaskId, selectedTaskIds } = library
  const isMultiSelectMode = ref(false)

  // An empty group is ruled out first, as every would hold for it and an empty folder would look
  // checked.
  const isWhollySelected = (ids: number[]): boolean =>
    ids.length > 0 && ids.every((id) => selectedTaskIds.has(id))
  // Looks only at folders whose records are loaded; the others are in neither result.
  const foldersWhere = (holds: (ids: number[]) => boolean): Set<number> =>
    new Set([...folderIdsMap].flatMap(([folderId, ids]) => (holds(ids) ? [folderId] : [])))

  // A partly checked group is filled first: with 2 checked out of 1, 2 and 3, the first call adds
  // 1 and 3, and the next removes all three.
  function toggleGroup(ids: number[]): void {
    const change = isWhollySelected(ids) ? 'delete' : 'add'
    for (const id of ids) selectedTaskIds[change](id)
  }

  const availableBatchActions = computed<BatchAction[]>(() => {
    if (selectedTaskIds.size === 0) return []
    // One record that is not starred, or not in the library, is enough to offer starring for the
    // whole selection.
    const areStarred = [...selectedTaskIds].every((id) => taskMap.get(id)?.starred)
    return [areStarred ? 'unstar' : 'star', 'move', 'delete']
  })

  return {
    selectedTaskId,
    selectedTaskIds,
    isMultiSelectMode,
    availableBatchActions,
    selectedTask: computed(() => taskMap.get(selectedTaskId.value ?? Number.NaN) ?? null),
    selectedCount: computed(() => selectedTaskIds.size),
    selectableFolderIds: computed(() => foldersWhere((ids) => ids.length > 0)),
    fullySelectedFolderIds: computed(() => foldersWhere(isWhollySelected)),
    isStarredSelectable: computed(() => starred.loaded && starred.ids.length > 0),
    isStarredFullySelected: computed(() => starred.loaded && isWhollySelected(starred.ids)),
    selectTask: (id: number | null): void => void (selectedTaskId.value = id),
    enterMultiSelect: (): void => void (isMultiSelectMode.value = true),
    // Leaving the mode drops the checks too, so a later batch does not start with old ones.
    exitMultiSelect(): void {
      isMultiSelectMode.value = false
      selectedTaskIds.clear()
    },
    toggleTaskSelect: (id: number): void => toggleGroup([id]),
    // Checking a folder loads its records first if needed. A failed load does not reject, so the
    // toggle then works on what is held.
    toggleFolderSelect: async (folderId: number) =>
      toggleGroup(idsOf(await loading.loadFolderTasks(folderId))),
    toggleStarredSelect: async () => toggleGroup(idsOf(await loading.loadStarredTasks())),
  }
}
