import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { computed, effectScope, reactive, ref } from 'vue'
import { useAccountContextStore } from '@/core/account'
import { BusinessError } from '@/core/http'
import { toast } from '@/kit/toast'
import { normaliseOwnedTaskDetail } from '../stores/recordDetail'
import { useTransTaskStore } from '../stores/transTaskStore'
import { useLinkedRecord } from './useLinkedRecord'

const recordings = reactive({ scope: { userId: 7 }, inaccessible: {} })
vi.mock('../recordings/store', () => ({ useLocalRecordingsStore: () => recordings }))
afterEach(() => vi.restoreAllMocks())

function setUp(workspaceId: number | null = null) {
  setActivePinia(createPinia())
  recordings.inaccessible = {}
  const isShown = ref(true)
  const manager = { revealFolder: vi.fn(async () => {}), requestScrollToFolder: vi.fn() }
  const load = vi.fn(async () => {
    useTransTaskStore().selectTask(5)
    return normaliseOwnedTaskDetail({ id: 5, folderId: 2 })
  })
  // onScopeDispose inside needs an active scope, which a component would otherwise provide.
  const linked = effectScope().run(() =>
    useLinkedRecord({
      manager,
      record: { load },
      section: {
        isShown: computed(() => isShown.value),
        showRecords: async () => void (isShown.value = false),
      },
      whenInitialised: async () => {},
      mayLeave: async () => true,
    }),
  )!
  const warning = vi.spyOn(toast, 'warning').mockReturnValue(undefined as never)
  const open = () => linked.openLinkedRecord({ id: 'r', taskId: 5, workspaceId } as never)
  return { ...linked, open, isShown, manager, load, warning }
}

it('shows the record in its folder', async () => {
  const { open, isShown, manager } = setUp()
  await open()
  expect(isShown.value).toBe(false)
  expect(manager.requestScrollToFolder).toHaveBeenCalledWith(2)
})

it.each([
  [404, { r: true }],
  [500, {}],
])('warns after a failure %d, and marks only a record that is gone', async (businessCode, marks) => {
  const { open, load, warning } = setUp()
  load.mockRejectedValue(new BusinessError('no', { businessCode }))
  await open()
  expect(warning).toHaveBeenCalledOnce()
  expect(recordings.inaccessible).toEqual(marks)
})

it.each([
  [false, 0],
  [true, 1],
])('stays out of a workspace that was left (switch confirmed: %s)', async (isConfirmed, warnings) => {
  const { open, switchQuestion, answerSwitch, load, warning, isShown } = setUp(501)
  const opening = open()
  // The question comes up only after mayLeave has answered, hence the polling. A refusal ends
  // quietly. After a yes, workspace 501 isn't among the known ones of the fresh account store,
  // which gives the one warning.
  await expect.poll(() => switchQuestion.value).not.toBeNull()
  answerSwitch(isConfirmed)
  await opening
  expect(warning).toHaveBeenCalledTimes(warnings)
  expect(load).not.toHaveBeenCalled()
  expect([isShown.value, useAccountContextStore().isEnterpriseContext]).toEqual([true, false])
})

it('loads nothing for a user who has gone meanwhile', async () => {
  const { open, load } = setUp()
  const opening = open()
  // The opening has noted user 7 before its first wait, so this change makes it outdated by the
  // time mayLeave answers.
  recordings.scope = { userId: 8 }
  await opening
  expect(load).not.toHaveBeenCalled()
})
