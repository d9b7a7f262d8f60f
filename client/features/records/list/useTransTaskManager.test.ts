/*
 * Runs the manager of the record list on fresh Pinia stores, with only the live meeting mocked.
 * One group of cases tries to delete the record of a meeting, alone and among checked ones, and
 * looks at whether the confirmation opens or a warning appears. The other test shows folders on
 * both sides of the FIRST_FOLDERS limit.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useUiStore } from '@/core/ui'
import { toast } from '@/kit/toast'
import { useFolderStore } from '../stores/folderStore'
import { useTransTaskStore } from '../stores/transTaskStore'
import { FIRST_FOLDERS, useTransTaskManager } from './useTransTaskManager'

/**
 * The mocked store hands out this one object, and each case writes its status into it. It is read
 * only when the store is called, because vi.mock is hoisted above this constant.
 */
const liveTask = { taskStatus: 'idle', currentTaskId: '7' }
vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => liveTask) as never,
}))

beforeEach(() => setActivePinia(createPinia()))
afterEach(() => vi.restoreAllMocks())

it.each([
  { meeting: 'running', taskStatus: 'running', isAsked: false },
  { meeting: 'paused', taskStatus: 'paused', isAsked: false },
  { meeting: 'ended', taskStatus: 'idle', isAsked: true },
] as const)('offers to delete the record of a meeting that is $meeting: $isAsked', async (row) => {
  const warning = vi.spyOn(toast, 'warning').mockReturnValue(undefined as never)
  const [ui, tasks, manager] = [useUiStore(), useTransTaskStore(), useTransTaskManager()]
  liveTask.taskStatus = row.taskStatus

  await manager.onTransDelete({ id: 7 })
  expect(ui.showDeleteTransConfirmModal).toBe(row.isAsked)
  ui.showDeleteTransConfirmModal = false

  // Record 3 has no meeting, but 7 among the checked ones is enough to hold back the whole batch.
  for (const id of [3, 7]) tasks.toggleTaskSelect(id)
  await manager.handleBatchActionSelect('delete')
  expect(ui.showDeleteTransConfirmModal).toBe(row.isAsked)
  expect(warning).toHaveBeenCalledTimes(row.isAsked ? 0 : 2)

  await manager.onTransDelete({ id: 3 })
  expect(ui.showDeleteTransConfirmModal).toBe(true)
})

it('shows a new folder, also behind the first ones', () => {
  const manager = useTransTaskManager()
  useFolderStore().folders = Array.from({ length: FIRST_FOLDERS + 1 }, (_, at) => ({
    id: at + 1,
    name: `Folder ${at + 1}`,
    icon: '',
  }))
  manager.showFolder(1)
  expect(manager.isFolderListExpanded).toBe(false)
  // The fourth folder has index 3, the first that the short list leaves out.
  manager.showFolder(FIRST_FOLDERS + 1)
  expect(manager.isFolderListExpanded).toBe(true)
  expect(manager.expandedFolderIds.size).toBe(0)
})
