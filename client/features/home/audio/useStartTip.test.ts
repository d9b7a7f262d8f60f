/*
 * Runs the start tip in an effect scope of its own and reads the flag that shows it after each
 * change of the credit statistics. Storage is emptied before each test and the scope is stopped
 * after it, so neither a dismissal nor a watcher reaches the next one.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { effectScope, type EffectScope, nextTick } from 'vue'
import { pendingSetupDestinationHint, showSetupDestinationHint } from '@/kit'
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { tokenOf } from '@/core/http/testing/fakeService'
import { useUserTimeCreditStore } from '@/realtime/usage'
import { createStores } from '../testing/screen'
import { useStartTip } from './useStartTip'

let stores: ReturnType<typeof createStores>
let scope: EffectScope
let dismiss: () => void

beforeEach(() => {
  localStorage.clear()
  stores = createStores()
  scope = effectScope()
  dismiss = scope.run(useStartTip)!.dismissStartTip
})
afterEach(() => {
  scope.stop()
  stores.dispose()
  pendingSetupDestinationHint.value = null
})

/**
 * The tip watches the statistics by identity, so each call has to pass a new object, hence the
 * spreads of UNTOUCHED. The tick lets the watcher run before the flag is read.
 */
async function learn(statistics: { availableTime: number; totalUsedTime: number }): Promise<boolean> {
  useUserTimeCreditStore().creditStatistics = statistics
  await nextTick()
  return useUiStore().showStartGuidePop
}
const UNTOUCHED = { availableTime: 600, totalUsedTime: 0 }

it('points out the start only to signed-in users who have never used it, until they have seen it', async () => {
  expect(await learn({ ...UNTOUCHED })).toBe(false)
  const token = tokenOf({ id: 7, region: 'global' })
  useAuthStore().syncCredentials({ version: 1, token, userId: '7', region: 'global' })
  expect(await learn({ availableTime: 600, totalUsedTime: 5 })).toBe(false)
  expect(await learn({ availableTime: 0, totalUsedTime: 0 })).toBe(false)
  expect(await learn({ ...UNTOUCHED })).toBe(true)

  showSetupDestinationHint('firstTask', 1, '/global')
  await nextTick()
  expect(useUiStore().showStartGuidePop).toBe(false)
  expect(await learn({ ...UNTOUCHED })).toBe(false)
  // Clearing the hint does not raise the flag by itself; the new statistics on the next line do.
  pendingSetupDestinationHint.value = null
  expect(await learn({ ...UNTOUCHED })).toBe(true)

  dismiss()
  expect(await learn({ ...UNTOUCHED })).toBe(false)
})
