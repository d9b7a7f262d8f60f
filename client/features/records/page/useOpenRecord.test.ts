/*
 * Drives the open record through real stores, with the API calls mocked. Each test creates the
 * composable in an effect scope, opens records by locator and reads back the selection, the detail
 * and the reason for an absence. The cases cover shared records that fail to load, deletion in
 * another window with and without unsaved edits, a retry after an outage, and a listed record that
 * no longer exists.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope, ref, shallowRef } from 'vue'
import { BusinessError } from '@/core/http'
import { toast } from '@/kit/toast'
import { sharedRecordApi } from '../api/sharedRecordApi'
import { transTaskApi } from '../api/transTaskApi'
import { storedTask } from '../detail/testing/records'
import type { WatchedEdit } from '../editing/editWatch'
import { ownedLocator, sharedLocator } from '../stores/titles'
import { useTransTaskStore } from '../stores/transTaskStore'
import { useOpenRecord } from './useOpenRecord'

afterEach(() => vi.restoreAllMocks())

/**
 * Has the form of a failed connection: a code, but no answer from the service.
 */
const unreachable = () => Object.assign(new Error('Network Error'), { code: 'ERR_NETWORK' })

it.each([
  [new BusinessError('gone', { businessCode: 404 }), 'withdrawn'],
  [unreachable(), 'not-loaded'],
])(
  'blames the host for a shared record that is missing only on the service’s word (%s)',
  async (error, absence) => {
    setActivePinia(createPinia())
    vi.spyOn(console, 'error').mockReturnValue()
    vi.spyOn(sharedRecordApi, 'getSharedRecord').mockRejectedValue(error)
    const scope = effectScope()
    const record = scope.run(() => useOpenRecord(shallowRef(null)))!
    // open catches the rejection itself, so the await passes and the outcome can be read from
    // absence.
    await record.open(sharedLocator(3))
    expect(record.absence.value).toBe(absence)
    scope.stop()
  },
)

/**
 * Browsers send storage events only to the other windows, so the test dispatches one by hand.
 */
function deleteElsewhere(...taskIds: number[]): void {
  const newValue = JSON.stringify({ taskIds, sentAt: 1 })
  window.dispatchEvent(new StorageEvent('storage', { key: 'transTaskDeleted', newValue }))
}

it('leaves the record that another window deletes, unless it is being corrected', async () => {
  setActivePinia(createPinia())
  vi.spyOn(transTaskApi, 'getTransTaskById').mockImplementation(async (id) => storedTask({ id }))
  const told = vi.spyOn(toast, 'info').mockReturnValue(undefined as never)
  const scope = effectScope()
  const isUnsaved = ref(true)
  // Just the two refs that are read here. cancel can be left out, since it is called only for
  // unsaved edits, and the one deletion that gets that far comes after isUnsaved has turned false.
  const edit = { isUnsaved, isRecordGone: ref(false) } as unknown as WatchedEdit
  const record = scope.run(() => useOpenRecord(shallowRef(edit)))!
  const state = () => [record.detail.value?.taskId, record.isDeleted.value, told.mock.calls.length]
  await record.open(ownedLocator(7))
  deleteElsewhere(8)
  expect(state()).toEqual([7, false, 0])
  // 7 is the open record and has unsaved edits, so it stays in view with the flag raised and no
  // toast. The notice about 8 alone had no effect.
  deleteElsewhere(7, 8)
  expect(state()).toEqual([7, true, 0])

  // Opening another record lowers the flag again.
  await record.open(ownedLocator(9))
  expect(state()).toEqual([9, false, 0])
  // With nothing unsaved, the same notice closes the record and tells the person once.
  isUnsaved.value = false
  deleteElsewhere(9)
  expect(state()).toEqual([undefined, false, 1])
  scope.stop()
})

it('loads a record that was out of reach when asked again, and gives the one before it back meanwhile', async () => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockReturnValue()
  const answer = vi
    .spyOn(transTaskApi, 'getTransTaskById')
    .mockImplementation(async (id) => storedTask({ id }))
  const scope = effectScope()
  const record = scope.run(() => useOpenRecord(shallowRef(null)))!
  const state = () => [
    record.selection.value.selectedTaskId,
    record.detail.value?.taskId,
    record.absence.value,
  ]
  await record.open(ownedLocator(7))
  // A star set after the loading. Showing 7 again must not write the older loaded state over it,
  // which the last look at the store confirms.
  useTransTaskStore().patchTask(7, { starred: true })
  // Every call fails from here on, so 7 can only come back from what was loaded before.
  answer.mockRejectedValue(unreachable())
  await record.open(ownedLocator(8))
  expect(state()).toEqual([8, undefined, 'not-loaded'])
  await record.open(ownedLocator(7))
  expect(state()).toEqual([7, 7, null])
  expect(useTransTaskStore().getTaskById(7)?.starred).toBe(true)
  await record.open(ownedLocator(8))
  answer.mockImplementation(async (id) => storedTask({ id }))
  // 8 is already the open record, and open would normally return at once. The error of the last
  // attempt is what lets it load again.
  await record.retry()
  expect(state()).toEqual([8, 8, null])
  // For an owned record a 404 leaves absence at null, where the outage gave 'not-loaded'. The
  // selection stays on 9 all the same.
  answer.mockRejectedValue(new BusinessError('gone', { businessCode: 404 }))
  await record.open(ownedLocator(9))
  expect(state()).toEqual([9, undefined, null])
  scope.stop()
})

it('says of a record in the list that it is gone, and reads the list anew', async () => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockReturnValue()
  const told = vi.spyOn(toast, 'error').mockReturnValue(undefined as never)
  const gone = new BusinessError('gone', { businessCode: 404, responseMessage: 'It no longer exists' })
  vi.spyOn(transTaskApi, 'getTransTaskById').mockRejectedValue(gone)
  const pages = vi.spyOn(transTaskApi, 'getPage')
  // Only the first call gets 8 and 9. Each later one gets 8 alone, so the list shows whether it
  // was read anew.
  pages.mockResolvedValueOnce({ records: [{ id: 8 }, { id: 9 }], current: 1, pages: 1 })
  pages.mockResolvedValue({ records: [{ id: 8 }], current: 1, pages: 1 })
  const tasks = useTransTaskStore()
  await tasks.loadMainPage()
  const scope = effectScope()
  const record = scope.run(() => useOpenRecord(shallowRef(null)))!
  await record.open(ownedLocator(9))
  // open doesn't wait for the lists to reload, so the test has to.
  await vi.waitFor(() => expect(tasks.mainTasks.map(({ id }) => id)).toEqual([8]))
  expect(told.mock.calls).toEqual([['It no longer exists']])
  scope.stop()
})
