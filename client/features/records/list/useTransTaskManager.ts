/** Turns what a person does in the list into actions of the stores, and tells them when one fails. */
import { computed, reactive, ref, shallowRef } from 'vue'
import type { TaskFolder, TransTask } from '@shared/service/records'
import { useUiStore } from '@/core/ui'
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'
import { useFolderStore } from '../stores/folderStore'
import { isRecordRunning } from '../stores/runningRecord'
import type { BatchAction } from '../stores/selection'
import type { RecordLocator } from '../stores/titles'
import { useTransTaskStore } from '../stores/transTaskStore'

/** So many folders show until the list of folders is expanded. */
export const FIRST_FOLDERS = 3

/**
 * A rejection ends here as a log entry and a toast. Whoever awaits the result can't tell a failure
 * from a success, so steps that depend on success belong inside the action, as in move.
 */
async function reported(action: Promise<unknown>, failure: MessageKey): Promise<void> {
  try {
    await action
  } catch (error) {
    console.error('[TransTask]', t(failure), error)
    toast.error(t(failure))
  }
}

/** Which folders are open, and which one the list should bring into view. */
function useFolderReveal() {
  const tasks = useTransTaskStore()
  const folderStore = useFolderStore()
  const expandedFolderIds = reactive(new Set<number>())
  const isFolderListExpanded = ref(false)
  const scrollToFolderId = ref<number | null>(null)
  // Grows with every request, so that asking for the same folder twice is still a change that can
  // be watched, while scrollToFolderId would just keep its value.
  const scrollToFolderRequestVersion = ref(0)

  function uncoverFolder(folderId: number): void {
    // With a limit of 3, the fourth folder has index 3 and expands the list. An unknown folder
    // gives -1 and changes nothing.
    if (folderStore.folders.findIndex(({ id }) => id === folderId) >= FIRST_FOLDERS) {
      isFolderListExpanded.value = true
    }
  }

  function requestScrollToFolder(folderId: number): void {
    scrollToFolderId.value = folderId
    scrollToFolderRequestVersion.value += 1
  }

  // The folder opens before its records are there. Scrolling is left to the caller, who asks for
  // it after this promise, when the loading is over.
  async function revealFolder(folderId: number): Promise<void> {
    uncoverFolder(folderId)
    expandedFolderIds.add(folderId)
    await tasks.loadFolderTasks(folderId)
  }

  /** The record that is being revealed stands in its folder even when that list doesn't have it yet. */
  function tasksOfFolder(folderId: number): TransTask[] {
    // If record 5 is selected, lies in folder 2, and folder 2 is the one to scroll to, it is put
    // first unless listed already. Listed means the same object, not merely the same id. Other
    // folders, or no selected record, give the plain list.
    const listed = tasks.folderTasks(folderId)
    const current = folderId === scrollToFolderId.value ? tasks.selectedTask : null
    return current?.folderId === folderId && !listed.includes(current) ? [current, ...listed] : listed
  }

  return {
    expandedFolderIds,
    isFolderListExpanded,
    scrollToFolderId,
    scrollToFolderRequestVersion,
    tasksOfFolder,
    revealFolder,
    requestScrollToFolder,
    /** Closed, where `revealFolder` opens it. */
    showFolder(folderId: number): void {
      uncoverFolder(folderId)
      requestScrollToFolder(folderId)
    },
    async handleToggleFolderExpand(folderId: number): Promise<void> {
      // delete returns true if the folder was open, and that has closed it already. Only a folder
      // that was closed goes on to be revealed.
      if (!expandedFolderIds.delete(folderId)) await revealFolder(folderId)
    },
    handleToggleFolderListExpand: (): void => void (isFolderListExpanded.value = !isFolderListExpanded.value),
    // The request version isn't wound back: going from 1 to 0 and to 1 again within one tick would
    // look like no change to a watcher.
    closeFolders(): void {
      expandedFolderIds.clear()
      isFolderListExpanded.value = false
      scrollToFolderId.value = null
    },
  }
}

/** Which dialog is open, and for which folder or record. */
function useListDialogs() {
  const ui = useUiStore()
  const folderStore = useFolderStore()
  const state = {
    showFolderFormDialog: ref(false),
    editingFolder: shallowRef<TaskFolder | null>(null),
    showDeleteFolderDialog: ref(false),
    deletingFolderId: ref<number | null>(null),
    pendingDeleteTaskIds: shallowRef<number[]>([]),
    showRenameDialog: ref(false),
    renaming: shallowRef<{ locator: RecordLocator; title: string } | null>(null),
    removingGrantId: ref<number | null>(null),
  }

  // Null opens the same dialog for a new folder. The folder is set before the dialog shows.
  function handleEditFolder(folder: TaskFolder | null): void {
    state.editingFolder.value = folder
    state.showFolderFormDialog.value = true
  }

  // One running meeting stops the whole deletion: of 3 and 7 with 7 running, neither becomes
  // pending. Nothing is deleted here. The ids are only laid down for the confirmation, which opens
  // after every check has answered.
  async function confirmDeletion(ids: number[]): Promise<void> {
    // The service would end the meeting, and its transcript would be gone.
    if ((await Promise.all(ids.map(isRecordRunning))).includes(true)) {
      toast.warning(t('delete.meetingRunning'))
      return
    }
    state.pendingDeleteTaskIds.value = ids
    ui.showDeleteTransConfirmModal = true
  }

  return {
    ...state,
    handleEditFolder,
    confirmDeletion,
    handleCreateFolder(): void {
      if (folderStore.isFull) toast.warning(t('transTaskPage.folderLimitReached'))
      else handleEditFolder(null)
    },
    handleDeleteFolder(folderId: number): void {
      state.deletingFolderId.value = folderId
      state.showDeleteFolderDialog.value = true
    },
    onTransDelete: (task: Pick<TransTask, 'id'>) => confirmDeletion([task.id]),
    handleRename(locator: RecordLocator, title: string): void {
      state.renaming.value = { locator, title }
      state.showRenameDialog.value = true
    },
    // Only the flags are lowered, while editingFolder, renaming and the ids to delete keep their
    // last values until the next opening overwrites them. removingGrantId has no flag beside it,
    // so it is set to null itself.
    closeDialogs(): void {
      state.showFolderFormDialog.value = false
      state.showDeleteFolderDialog.value = false
      state.showRenameDialog.value = false
      state.removingGrantId.value = null
      ui.showDeleteTransConfirmModal = false
    },
  }
}

export function useTransTaskManager() {
  const tasks = useTransTaskStore()
  const folderStore = useFolderStore()
  const folders = useFolderReveal()
  const dialogs = useListDialogs()

  // A copy, so that checking or unchecking a record later doesn't alter the ids of an action under
  // way.
  const selection = (): number[] => [...tasks.selectedTaskIds]
  // With 3 and 7 checked, a drop concerns both of them, whatever ids it brings. Outside
  // multi-select, or with nothing checked, the dragged ids count.
  const selectionOr = (dragged: number[]): number[] =>
    tasks.isMultiSelectMode && tasks.selectedCount > 0 ? selection() : dragged

  // The order matters: folders, dialogs and lists are cleared first, and only then is the record
  // selected, so the reset can't undo the choice. The first page and the folders load side by side
  // at the end.
  async function initialize(taskId: number | null = null): Promise<void> {
    folders.closeFolders()
    dialogs.closeDialogs()
    tasks.resetAll({ preserveAutoTitlePolling: true, preserveRecentTasks: true })
    tasks.selectTask(taskId)
    await Promise.all([tasks.loadMainPage({ reset: true }), folderStore.fetchFolders()])
  }

  const loadMore = () => (tasks.isSearching ? tasks.loadSearchTasks() : tasks.loadMainPage())

  async function move(ids: number[], folderId: number | null): Promise<void> {
    // False ends the move without a success message and without opening a folder. A rejection
    // passes through to reported, which shows the failure.
    if (!(await tasks.moveTasksToFolder(ids, folderId))) return
    if (folderId !== null) {
      await folders.revealFolder(folderId)
      // Comes after the reveal, so that the folder is open and its records have been asked for
      // before the list scrolls.
      folders.requestScrollToFolder(folderId)
    }
    toast.success(t('transTaskPage.moveSuccess'))
  }
  const moveTo = (ids: number[], folderId: number | null) =>
    reported(move(ids, folderId), 'uiText.moveToFolderFailed')

  /** A group's checkbox has to know what the group holds. */
  async function handleToggleMultiSelect(): Promise<void> {
    // The mode starts before the loading, so the checkboxes needn't wait for it. Starred records
    // and all folders then load at the same time.
    if (tasks.isMultiSelectMode) return tasks.exitMultiSelect()
    tasks.enterMultiSelect()
    const folderLoads = folderStore.folders.map(({ id }) => tasks.loadFolderTasks(id))
    await Promise.all([tasks.loadStarredTasks(), ...folderLoads])
  }

  // Moving is left out of the type because it needs a target, and goes through
  // handleBatchMoveToFolderDirect. After the delete branch, 'star' sets the star and the remaining
  // action takes it away.
  async function handleBatchActionSelect(action: Exclude<BatchAction, 'move'>): Promise<void> {
    if (tasks.selectedCount === 0) return
    if (action === 'delete') return dialogs.confirmDeletion(selection())
    await reported(tasks.batchToggleStar(selection(), action === 'star'), 'transTaskPage.batchStarFailed')
  }

  // reactive unwraps the refs, so users read and write manager.showRenameDialog without .value.
  // Destructuring the result would cut plain values such as isFolderListExpanded off from later
  // changes.
  return reactive({
    ...folders,
    ...dialogs,
    canBatchReturnToRecordList: computed(() => selection().some((id) => tasks.getTaskById(id)?.folderId)),
    initialize,
    handleMainListLoadMore: loadMore,
    /** After an outage the folders may be missing too. */
    retryLoading(): void {
      void loadMore()
      // No folders at all looks the same as folders that never loaded, so both cases fetch them.
      if (folderStore.folders.length === 0) void folderStore.fetchFolders()
    },
    handleToggleMultiSelect,
    handleBatchActionSelect,
    handleBatchMoveToFolderDirect: (folderId: number | null) => moveTo(selection(), folderId),
    handleMoveToFolderDirect: (task: TransTask, folderId: number | null) => moveTo([task.id], folderId),
    handleDropToFolder: (folderId: number, ids: number[]) => moveTo(selectionOr(ids), folderId),
    handleDropToRecord: (ids: number[]) => reported(move(ids, null), 'uiText.moveBackFailed'),
    handleDropToStarred: (ids: number[]) =>
      reported(tasks.batchToggleStar(selectionOr(ids), true), 'uiText.starFailed'),
    handleToggleStar: (task: TransTask) => reported(tasks.toggleStar(task.id), 'uiText.starFailed'),
  })
}

export type TransTaskManager = ReturnType<typeof useTransTaskManager>
