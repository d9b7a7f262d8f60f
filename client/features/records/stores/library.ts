/** What the client holds of the records: one map of them, and each view as a list of ids into it. */
import { reactive, ref, shallowReactive } from 'vue'
import type { TransTask } from '@shared/service/records'
import { createLatest } from '@shared/util/latest'
import { mergeTaskRecord } from './titles'

export interface PagedView {
  ids: number[]
  nextPage: number
  hasMore: boolean
  loadedPages: number
  loading: boolean
}

export const emptyPagedView = (): PagedView => ({
  ids: [],
  nextPage: 1,
  hasMore: true,
  loadedPages: 0,
  loading: false,
})

export const emptyListView = () => ({ ids: [] as number[], loaded: false, loading: false })

/** `onTitled` hears of every incoming record that has its title. */
export function createLibrary(onTitled: (taskId: number) => void) {
  // A record is replaced, never changed, so a row is drawn again only when its own record is.
  const taskMap = shallowReactive(new Map<number, TransTask>())
  const titleRevisions = reactive(new Map<number, number>())
  /** A list that was asked for before a deletion must not bring the record back. */
  const deletedIds = new Set<number>()
  const main = shallowReactive(emptyPagedView())
  const selectedTaskId = ref<number | null>(null)
  const selectedTaskIds = reactive(new Set<number>())

  function upsertTasks(tasks: readonly TransTask[]): void {
    for (const task of tasks) {
      if (deletedIds.has(task.id)) continue
      taskMap.set(task.id, mergeTaskRecord(taskMap.get(task.id), task))
      if (task.useCustomName) onTitled(task.id)
    }
  }

  function patchTask(id: number, fields: Partial<TransTask>): void {
    const held = taskMap.get(id)
    if (held) taskMap.set(id, { ...held, ...fields })
  }

  function repairSelection(): void {
    for (const id of selectedTaskIds) if (!taskMap.has(id)) selectedTaskIds.delete(id)
    if (selectedTaskId.value !== null && taskMap.has(selectedTaskId.value)) return
    selectedTaskId.value = main.ids.find((id) => taskMap.has(id)) ?? null
  }

  return {
    taskMap,
    titleRevisions,
    deletedIds,
    main,
    /** `keyword` is the one whose results are held. */
    search: shallowReactive({ ...emptyPagedView(), keyword: '' }),
    starred: shallowReactive(emptyListView()),
    recent: shallowReactive(emptyListView()),
    /** A folder is in here once it has been loaded. */
    folderIdsMap: shallowReactive(new Map<number, number[]>()),
    searchKeyword: ref(''),
    selectedTaskId,
    selectedTaskIds,
    /** Cancelled by a reset: work that began before it changes nothing after it. */
    session: createLatest(),
    tasksOf: (ids: readonly number[] = []): TransTask[] => ids.flatMap((id) => taskMap.get(id) ?? []),
    upsertTasks,
    patchTask,
    repairSelection,
  }
}

export type Library = ReturnType<typeof createLibrary>
