/** Renaming, starring and deleting: sent first, then applied to what is held, then announced. */
import { readCredentials } from '@/core/credentials'
import type { ServiceCallOptions } from '@/core/http'
import { transTaskApi } from '../api/transTaskApi'
import { acceptGone } from './acceptGone'
import { appendUniqueIds, idsOf, prependUniqueIds, removeIds } from './idLists'
import type { Library, PagedView } from './library'
import type { RecordOwner } from './owner'
import { openRecordDraft } from './recordDraft'
import { MAIN_PAGE_SIZE } from './snapshots'
import { deletedNotice, foldersNotice, titleNotice } from './windowNotices'

/** The sound of a record that was kept on this device follows its title and its deletion. */
export interface LinkedRecordings {
  retitle(taskId: number, name: string): void
  /** Asked before a deletion is sent; the result is called once the service has confirmed it. */
  prepareCleanup(): (taskIds: number[]) => void
}

interface ChangeOptions {
  library: Library
  owner: RecordOwner
  recordings: LinkedRecordings
  stopPolling(taskId: number): void
  announce(): void
  reloadLoadedViews(): Promise<void>
}

/** Later records move up into the gap, so the next page begins earlier than it did. */
function dropFromPages(view: PagedView, ids: number[]): void {
  view.ids = removeIds(view.ids, ids)
  view.nextPage = Math.min(view.nextPage, Math.floor(view.ids.length / MAIN_PAGE_SIZE) + 1)
}

/** Adds to `deleted` what the service has confirmed, also when it fails half-way. */
async function sendDeletion(ids: number[], signed: ServiceCallOptions, deleted: number[]): Promise<void> {
  const isBatch = ids.length > 1
  try {
    const answer = await (isBatch
      ? transTaskApi.batchDelete(ids, signed)
      : transTaskApi.delete(ids[0]!, signed))
    if (answer !== true) throw new Error('Task deletion was not confirmed')
  } catch (error) {
    acceptGone(error)
    // The service deletes none of a batch when one of them is gone.
    if (isBatch) {
      for (const id of ids) await sendDeletion([id], signed, deleted)
      return
    }
  }
  deleted.push(...ids)
}

export function createChanges(options: ChangeOptions) {
  const { library, owner, recordings, stopPolling, announce, reloadLoadedViews } = options
  const { taskMap, titleRevisions, main, starred, recent, folderIdsMap, patchTask } = library

  function takeTitle(taskId: number, name: string, useCustomName: boolean, updateTime: number): void {
    titleRevisions.set(taskId, (titleRevisions.get(taskId) ?? 0) + 1)
    patchTask(taskId, { name, useCustomName, updateTime })
    stopPolling(taskId)
  }

  titleNotice.listen(({ taskId, name, useCustomName, sentAt }) => {
    takeTitle(taskId, name, useCustomName, sentAt)
    void reloadLoadedViews()
  })

  async function renameTask(taskId: number, title: { name: string; useCustomName?: boolean }): Promise<void> {
    const name = title.name.trim()
    await transTaskApi.rename(taskId, name)
    recordings.retitle(taskId, name)
    const sentAt = Date.now()
    takeTitle(taskId, name, true, sentAt)
    announce()
    titleNotice.send({ taskId, name, useCustomName: true, sentAt })
  }

  async function batchToggleStar(ids: number[], isStarred: boolean): Promise<void> {
    if (ids.length === 0) return
    await (ids.length === 1
      ? transTaskApi.toggleStar(ids[0]!, isStarred)
      : transTaskApi.batchToggleStar(ids, isStarred))
    for (const id of ids) patchTask(id, { starred: isStarred })
    if (starred.loaded) starred.ids = (isStarred ? prependUniqueIds : removeIds)(starred.ids, ids)
    announce()
  }

  async function toggleStar(id: number): Promise<void> {
    const held = taskMap.get(id)
    if (held) await batchToggleStar([id], !held.starred)
  }

  function dropFromFolders(ids: number[]): void {
    for (const [folderId, held] of folderIdsMap) folderIdsMap.set(folderId, removeIds(held, ids))
  }

  function forget(ids: number[]): void {
    for (const id of ids) {
      stopPolling(id)
      taskMap.delete(id)
      library.deletedIds.add(id)
    }
    for (const view of [main, library.search]) dropFromPages(view, ids)
    for (const view of [starred, recent]) view.ids = removeIds(view.ids, ids)
    dropFromFolders(ids)
    library.repairSelection()
  }

  // A reload alone would leave them open, and checked for a batch action that the service then refuses.
  deletedNotice.listen(({ taskIds }) => forget(taskIds))

  async function deleteTasks(taskIds: readonly number[]): Promise<void> {
    const ids = [...new Set(taskIds)]
    if (ids.length === 0) return
    const cleanUp = recordings.prepareCleanup()
    const ownerKey = owner.recordOwnerKey()
    const credentialSnapshot = readCredentials()
    if (credentialSnapshot.userId && credentialSnapshot.userId !== String(owner.userId())) {
      throw new Error('Task deletion account changed')
    }
    const signed = { credentialSnapshot, accountContextSnapshot: owner.workspaceId() }
    const deleted: number[] = []
    await sendDeletion(ids, signed, deleted).finally(() => {
      if (deleted.length === 0) return
      cleanUp(deleted)
      for (const id of deleted) openRecordDraft(id).clear()
      deletedNotice.send({ taskIds: deleted, sentAt: Date.now() })
      if (owner.recordOwnerKey() !== ownerKey) return
      forget(deleted)
      announce()
    })
  }

  /** The records of a folder that the service has deleted return to the main list. */
  function forgetFolder(folderId: number): void {
    const inFolder = [...taskMap.values()].filter((task) => task.folderId === folderId)
    const ids = idsOf(library.tasksOf(appendUniqueIds(folderIdsMap.get(folderId) ?? [], idsOf(inFolder))))
    for (const id of ids) patchTask(id, { folderId: null })
    if (main.loadedPages > 0) main.ids = appendUniqueIds(ids, main.ids)
    folderIdsMap.delete(folderId)
    dropFromFolders(ids)
    library.repairSelection()
  }

  // Every later reload would ask for the folder, and fail with it.
  foldersNotice.listen(({ deletedId }) => deletedId !== undefined && forgetFolder(deletedId))

  async function handleFolderDeleted(folderId: number): Promise<void> {
    forgetFolder(folderId)
    announce()
    await reloadLoadedViews()
  }

  return {
    renameTask,
    toggleStar,
    batchToggleStar,
    deleteTasks,
    /** They were deleted elsewhere. */
    forgetTasks: forget,
    handleFolderDeleted,
  }
}
