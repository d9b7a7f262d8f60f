/** The service's records of the recorded tasks, kept for each owner so that titles show without a network. */
import * as v from 'valibot'
import { computed, shallowRef } from 'vue'
import type { RecordingListRow } from '@shared/desktop/recordings'
import { type TransTask, transTask } from '@shared/service/records'
import { readStored, removeLocalText, writeLocalMark } from '@/core/platform'
import { t } from '@/locales'
import { getTaskDisplayName, getTaskModeNameSuffix } from '@/realtime/speakers'
import type { RecordingOwner } from './owner'

const storedTasks = v.record(v.string(), transTask)

export function createMetadataCache(owner: RecordingOwner) {
  const metadataKey = computed(() => owner.key.value && `recordingMetadata.v1:${owner.key.value}`)
  const tasks = shallowRef<Record<string, TransTask>>({})
  // The key whose records are in `tasks`. Empty means that nothing is loaded, and `save` then
  // writes nothing, so an unread store is not overwritten with a partial list.
  let loadedKey = ''

  // Forgets only the copy in memory; the stored text waits for the owner to return.
  owner.onOwnerChange(() => {
    loadedKey = ''
    tasks.value = {}
  })

  function load(): void {
    // Repeated calls cost nothing, and without a library both keys are empty, so nothing is read.
    if (loadedKey === metadataKey.value) return
    loadedKey = metadataKey.value
    tasks.value = readStored(loadedKey, storedTasks) ?? {}
  }

  // Replaces the whole record with the given list. Of two entries with one id the later wins,
  // which is how `put` updates: it appends the new ones to the old.
  function save(list: TransTask[]): void {
    if (!loadedKey) return
    tasks.value = Object.fromEntries(list.map((task) => [task.id, task]))
    if (list.length > 0) writeLocalMark(loadedKey, JSON.stringify(tasks.value))
    else removeLocalText(loadedKey)
  }

  function put(found: TransTask[]): void {
    if (found.length > 0) save([...Object.values(tasks.value), ...found])
  }

  // Drops records whose task has no recording left in this workspace, and writes only if there
  // were such. An empty result removes the stored key altogether.
  function keepOnly(rows: readonly RecordingListRow[]): void {
    const recorded = new Set(rows.filter(owner.isOfWorkspace).map((row) => row.taskId))
    const all = Object.values(tasks.value)
    const kept = all.filter((task) => recorded.has(task.id))
    if (kept.length < all.length) save(kept)
  }

  /** Loads first: the stored name would otherwise come back when the recordings are next opened. */
  function rename(taskId: number, name: string): void {
    load()
    const task = tasks.value[taskId]
    if (task) put([{ ...task, name, useCustomName: true }])
  }

  // The records are those of the current workspace, so a row from another one gets none and shows
  // the title saved with the recording.
  const taskOf = (row: RecordingListRow) => (owner.isOfWorkspace(row) ? tasks.value[row.taskId] : undefined)

  function displayTitle(row: RecordingListRow): string {
    const task = taskOf(row)
    // A record counts as named with a non-empty custom name or a start time above 0. Otherwise the
    // title of the row is used, and if that is empty too, the untitled text.
    const isNamed = task && ((task.useCustomName && task.name) || (task.startTime ?? 0) > 0)
    return (isNamed ? getTaskDisplayName(task) : row.title) || t('recordings.untitled')
  }

  function displayMode(row: RecordingListRow): string {
    const task = taskOf(row)
    if (!task) return ''
    return getTaskModeNameSuffix(task) || (task.modeCode === 'pair' ? 'Two-way' : '')
  }

  return { metadataKey, load, put, keepOnly, rename, displayTitle, displayMode }
}

export type MetadataCache = ReturnType<typeof createMetadataCache>
