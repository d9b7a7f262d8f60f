import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { request } from '@/core/http'
import { tokenOf } from '@/core/http/testing/fakeService'
import { useUserTimeCreditStore } from './store'

it('loads what failed without a network once the network is back', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const get = vi
    .spyOn(request, 'get')
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue({ totalUsedTime: 7 })
  setActivePinia(createPinia())
  const usage = useUserTimeCreditStore()
  await usage.getUserCreditStatistics()
  expect(usage.loadFailed).toBe(true)

  window.dispatchEvent(new Event('online'))
  await expect.poll(() => usage.creditStatistics.totalUsedTime).toBe(7)
  window.dispatchEvent(new Event('online'))
  expect(get).toHaveBeenCalledTimes(2)
})

it('asks anew what is left when another account or workspace takes over', async () => {
  const get = vi.spyOn(request, 'get').mockReset().mockResolvedValue({ totalUsedTime: 1 })
  setActivePinia(createPinia())
  useUserTimeCreditStore()
  for (const id of [1, 2]) {
    useAuthStore().syncCredentials({
      version: 1,
      token: tokenOf({ id }),
      userId: String(id),
      region: 'global',
    })
    await nextTick()
  }
  useAccountContextStore().$patch({ currentContextType: 'enterprise', currentEnterpriseAccountId: 5 })
  await nextTick()
  expect(get).toHaveBeenCalledTimes(3)
})
