/** Keeps the titles of recordings in step with their records on the service. */
import type { Ref } from 'vue'
import type { RecordingListRow } from '@shared/desktop/recordings'
import type { TransTask } from '@shared/service/records'
import { createLatest } from '@shared/util/latest'
import { readCredentials } from '@/core/credentials'
import { transTaskApi } from '../../api/transTaskApi'
import { warnOnly } from '../bridge/log'
import { isInWorkspace, type WorkspaceId, workspaceKey } from '../bridge/scope'
import type { MetadataCache } from './metadataCache'
import type { OpenLibrary, RecordingCleanupOwner, RecordingOwner } from './owner'
import { refreshRecordingTitles } from './titleSync'

const REQUEST_TIMEOUT_MS = 10_000

interface TitleOptions {
  owner: RecordingOwner
  cache: MetadataCache
  rows: Ref<RecordingListRow[]>
  inaccessible: Ref<Record<string, boolean>>
  onMissing(owner: RecordingCleanupOwner, taskIds: number[]): void
  /** A task that was never ended here, as after a crash, has turned out to be over. */
  onEnded(): void
}

export function createTitles({ owner, cache, rows, inaccessible, onMissing, onEnded }: TitleOptions) {
  const syncs = createLatest()
  // A sync belongs to the owner under whom it began, so a new owner ends it.
  owner.onOwnerChange(syncs.cancel)

  // An answer that contains a task proves that its record can be reached, so the inaccessible mark
  // is taken off each of its rows in the current workspace.
  function found(tasks: TransTask[]): void {
    cache.put(tasks)
    const taskIds = new Set(tasks.map((task) => task.id))
    for (const row of rows.value) {
      if (owner.isOfWorkspace(row) && taskIds.has(row.taskId)) delete inaccessible.value[row.id]
    }
  }

  async function sync({ bridge, scope }: OpenLibrary): Promise<void> {
    // Taken before the request, so that missing tasks are reported for the owner who asked, even
    // if another one is active when the answer comes.
    const asker = owner.snapshotCleanupOwner()
    const credentialSnapshot = readCredentials()
    const { token, userId, region } = credentialSnapshot
    // To another account every task is missing, and that would delete all the sound.
    if (!asker || !token || userId !== String(asker.userId) || region !== asker.region) return
    await refreshRecordingTitles({
      rows: rows.value,
      workspaceId: asker.workspaceId,
      current: syncs.begin(),
      // The request carries the credentials and workspace checked above, not those in force when a
      // later batch is sent.
      fetch: (taskIds) =>
        transTaskApi.getRecordingMetadata(taskIds, {
          auxiliaryRequest: true,
          credentialSnapshot,
          accountContextSnapshot: asker.workspaceId,
          showError: false,
          showLoading: false,
          timeout: REQUEST_TIMEOUT_MS,
        }),
      found,
      missing: (taskIds) => onMissing(asker, taskIds),
      updateTitle: (row, title, isFinal) => bridge.updateTitle(scope, row.id, title, isFinal),
      // onEnded runs only once the bridge has accepted the end. A rejection skips it and is logged
      // by the caller.
      ended: (taskId) => bridge.taskEnded(scope, taskId).then(onEnded),
    })
  }

  // Reads the list from the bridge instead of using rows, so recordings that are not in rows get
  // the new title too. The title is written as final.
  async function writeTitle(library: OpenLibrary, taskId: number, title: string, workspaceId: WorkspaceId) {
    const listed = await library.bridge.list(library.scope)
    for (const { id } of listed.filter((row) => row.taskId === taskId && isInWorkspace(row, workspaceId))) {
      // Each write is awaited, so the library may have changed since the last one.
      if (!library.isCurrent()) return
      await library.bridge.updateTitle(library.scope, id, title, true)
      // Rows are looked up by id in the present value, since the list may have been replaced
      // during the write. Nothing changes if the id is no longer there.
      rows.value = rows.value.map((row) => (row.id === id ? { ...row, title } : row))
    }
  }

  /** After the user has renamed a record. */
  async function updateTaskTitle(
    taskId: number,
    name: string,
    workspaceId: WorkspaceId,
    userId: number | null,
  ) {
    const library = owner.openLibrary()
    // Without an open library the left side is undefined, which differs from a number and from
    // null alike, so this also covers that case.
    if (library?.scope.userId !== userId) return
    if (workspaceKey(workspaceId) === workspaceKey(owner.workspaceId.value)) {
      // A running sync may hold the name from before the renaming and would write it over the new
      // one. Syncs and cache concern the current workspace, so a renaming in another one leaves
      // them alone and goes straight to the recordings.
      syncs.cancel()
      cache.rename(taskId, name)
    }
    await writeTitle(library, taskId, name, workspaceId).catch(warnOnly('renaming a recording'))
  }

  return { sync, updateTaskTitle }
}
