/*
 * Enters the records page through the real useRecordsEntry and useOpenRecord, with the router
 * mocked and the record APIs replaced by spies. A test puts the link into the shared route object
 * first, then runs both composables inside an effect scope. The stores are real and get a new
 * Pinia for each entry, so workspace and credentials must be set before the scope runs.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, shallowRef } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { BusinessError } from '@/core/http'
import { tokenOf } from '@/core/http/testing/fakeService'
import { toast } from '@/kit/toast'
import { sharedRecordApi } from '../api/sharedRecordApi'
import { transTaskApi } from '../api/transTaskApi'
import { storedTask } from '../detail/testing/records'
import { useOpenRecord } from './useOpenRecord'
import { useRecordsEntry } from './useRecordsEntry'

const replace = vi.hoisted(() => vi.fn<() => void>())
/**
 * Hoisted because the mock factory below runs before ordinary constants exist. Each `useRoute`
 * call returns this same object, so a test only replaces its `query`.
 */
const route = vi.hoisted(() => ({ query: {} }))
vi.mock(import('vue-router'), async (original) => ({
  ...(await original()),
  useRoute: (() => route) as never,
  useRouter: (() => ({ replace })) as never,
}))
afterEach(() => vi.restoreAllMocks())

/** Follows a link to a shared record, as a member who works in an organisation. */
async function follow(found: Promise<never>) {
  // Must come before the scope runs: the entry reads the query once, during setup, and turns '3'
  // into grant id 3.
  route.query = { sharedGrantId: '3' }
  setActivePinia(createPinia())
  // Without a signed-in user the entry goes home and returns early, `entryLoading` stays true and
  // the wait below never succeeds.
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 7 }), userId: '7', region: 'global' })
  const account = useAccountContextStore()
  account.switchToEnterprise(501)
  vi.spyOn(console, 'error').mockReturnValue()
  const info = vi.spyOn(toast, 'info').mockReturnValue(undefined as never)
  vi.spyOn(sharedRecordApi, 'getSharedRecords').mockResolvedValue({ records: [] } as never)
  const load = vi.spyOn(sharedRecordApi, 'getSharedRecord').mockReturnValue(found)
  const scope = effectScope()
  const manager = { initialize: async () => {} } as never
  const { record, entry } = scope.run(() => {
    const opened = useOpenRecord(shallowRef(null))
    return { record: opened, entry: useRecordsEntry(manager, opened) }
  })!
  // A change of owner makes the first entry outdated, and only the current entry may clear this
  // flag.
  await vi.waitFor(() => expect(entry.entryLoading.value).toBe(false))
  return { account, record, load, told: info.mock.calls.length, close: () => scope.stop() }
}

it('stays in the organisation when a link leads to no record', async () => {
  const { account, record, told, close } = await follow(
    Promise.reject(new BusinessError('gone', { businessCode: 404 })),
  )
  // No detail was found, so the entry returns before it switches the workspace or shows the toast.
  expect([account.isEnterpriseContext, told]).toEqual([true, 0])
  expect(record.absence.value).toBe('withdrawn')
  close()
})

it('goes to the personal space with a shared record, which stays open', async () => {
  const { account, record, load, told, close } = await follow(
    Promise.resolve({ grantId: 3, sourceTaskId: 9, name: 'Customs' } as never),
  )
  expect([account.isEnterpriseContext, told]).toEqual([false, 1])
  // The owner change enters again with the followed grant id. One load shows that the record
  // already open isn't fetched twice.
  expect([record.detail.value?.title, load.mock.calls.length]).toEqual(['Customs', 1])
  close()
})

it('titles the record of a call that has just ended', async () => {
  // Set before the composables run, so that the timers of the title polling are fake as well.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  setActivePinia(createPinia())
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 7 }), userId: '7', region: 'global' })
  vi.spyOn(sharedRecordApi, 'getSharedRecords').mockResolvedValue({ records: [] } as never)
  vi.spyOn(transTaskApi, 'getTransTaskById').mockResolvedValue(storedTask())
  vi.spyOn(transTaskApi, 'getTaskTitleStatus').mockResolvedValue({
    id: 7,
    name: 'Customs',
    useCustomName: true,
  })
  // Polling starts only when there is both a valid id and this origin.
  route.query = { id: '7', from: 'translation-end' }
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const record = scope.run(() => {
    const opened = useOpenRecord(shallowRef(null))
    useRecordsEntry({ initialize: async () => {} } as never, opened)
    return opened
  })!
  await vi.advanceTimersByTimeAsync(4000)
  expect(record.title.value?.name).toBe('Customs')
})
