import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { request } from '@/core/http'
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
