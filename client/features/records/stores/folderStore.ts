/*
 * Holds the folders of the current record owner and keeps them in step with the service and with
 * other windows. Each change goes to the service first, then into the list held here, and is then
 * announced through foldersNotice. A notice that comes in loads the whole list again. A load
 * belongs to the owner it began under: when the owner changes, it is cancelled and the list
 * emptied.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import type { FolderFields, TaskFolder } from '@shared/service/records'
import { createLatest } from '@shared/util/latest'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { folderApi } from '../api/folderApi'
import { acceptGone } from './acceptGone'
import { useRecordOwner } from './owner'
import { foldersNotice } from './windowNotices'

const MAX_FOLDERS = 50

export const useFolderStore = defineStore('folder', () => {
  // A shallow ref notices only a new array, so every change replaces the list instead of editing
  // it.
  const folders = shallowRef<TaskFolder[]>([])
  const loading = ref(false)
  const owner = useRecordOwner()
  const loads = createLatest()

  owner.onChange(() => {
    loads.cancel()
    folders.value = []
    // The cancelled load no longer clears the flag itself.
    loading.value = false
  })

  async function fetchFolders(): Promise<void> {
    const isCurrent = loads.begin()
    loading.value = true
    try {
      const loaded = await folderApi.getList()
      if (isCurrent()) folders.value = loaded
    } catch (error) {
      console.error('fetchFolders failed:', error)
      if (isCurrent()) toast.error(t('uiText.loadFoldersFailed'))
    } finally {
      // A load that was overtaken must not end the loading state of the newer one.
      if (isCurrent()) loading.value = false
    }
  }

  foldersNotice.listen(() => void fetchFolders())
  const announce = (deletedId?: number): void => foldersNotice.send({ deletedId, sentAt: Date.now() })

  async function createFolder(fields: FolderFields): Promise<TaskFolder> {
    const ownerKey = owner.recordOwnerKey()
    const folder = await folderApi.create(fields)
    // The folder is added only if the owner is still the one who asked for it.
    if (owner.recordOwnerKey() === ownerKey) {
      // A reload may have brought the folder in already, so it is filtered out before it is added.
      folders.value = [...folders.value.filter(({ id }) => id !== folder.id), folder]
    }
    announce()
    return folder
  }

  async function updateFolder(id: number, fields: FolderFields): Promise<void> {
    await folderApi.update(id, fields)
    folders.value = folders.value.map((folder) => (folder.id === id ? { ...folder, ...fields } : folder))
    announce()
  }

  async function deleteFolder(id: number): Promise<void> {
    // A folder that is already gone counts as deleted. Any other error is thrown on, and the list
    // stays as it was.
    await folderApi.delete(id).catch(acceptGone)
    folders.value = folders.value.filter((folder) => folder.id !== id)
    // The id tells listeners which folder to forget, while other changes are sent without one.
    announce(id)
  }

  // True from the 50th folder on.
  const isFull = computed(() => folders.value.length >= MAX_FOLDERS)
  return { folders, loading, isFull, fetchFolders, createFolder, updateFolder, deleteFolder }
})
