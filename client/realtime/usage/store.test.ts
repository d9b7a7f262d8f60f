/*
 * Runs the real store on a fresh Pinia, with only `request.get` replaced, to check when it asks
 * for the figures by itself. One test lets requests fail and moves fake time on; the other changes
 * the signed-in user and the workspace and counts requests.
 */
import { AxiosError } from 'axios'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { nextTick } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { request } from '@/core/http'
import { tokenOf } from '@/core/http/testing/fakeService'
import { useUserTimeCreditStore } from './store'

it('loads what failed during an outage, which the browser may not notice, once that is over', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const offline = new AxiosError('Network Error', AxiosError.ERR_NETWORK)
  vi.spyOn(request, 'get')
    .mockRejectedValueOnce(offline)
    .mockRejectedValueOnce(offline)
    .mockResolvedValue({ totalUsedTime: 7 })
  setActivePinia(createPinia())
  const usage = useUserTimeCreditStore()
  await usage.getUserCreditStatistics()
  expect(usage.loadFailed).toBe(true)
  // The async form also lets promises settle between the timers.
  await vi.advanceTimersByTimeAsync(3000)
  expect(usage.creditStatistics.totalUsedTime).toBe(7)
})

it('asks anew what is left when another account or workspace takes over', async () => {
  // The reset drops calls counted in the test before, which would spoil the total below.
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
    // The watcher runs once per tick, so without this wait both sign-ins would merge into one
    // request.
    await nextTick()
  }
  useAccountContextStore().$patch({ currentContextType: 'enterprise', currentEnterpriseAccountId: 5 })
  await nextTick()
  expect(get).toHaveBeenCalledTimes(3)
})
