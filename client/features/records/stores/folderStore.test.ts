/*
 * Deletes a folder that the service answers with 404, and expects it to leave the list without a
 * toast.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it } from 'vitest'
import { fakeInterface, fakeService, ok, refused } from '@/core/http/testing/fakeService'
import { useFolderStore } from './folderStore'

it('deletes a folder that was gone already without a word about it', async () => {
  setActivePinia(createPinia())
  const { toasts } = fakeInterface()
  // The first answer serves the list, the second the deletion.
  fakeService(ok([{ id: 4, name: 'Board', icon: '' }]), refused(404, 'No such folder'))
  const store = useFolderStore()
  await store.fetchFolders()
  await store.deleteFolder(4)
  expect([store.folders, toasts]).toEqual([[], []])
})
