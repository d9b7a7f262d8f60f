import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { toast } from '@/kit/toast'
import { createCallState } from '../runtime/state'
import { usePeerPresence } from './usePeerPresence'

it('speaks of an unstable network only once there was a connection to lose', () => {
  const call = createCallState()
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const { notice } = scope.run(() => usePeerPresence(call, () => 'Li'))!
  const steps = [
    { localConnectionState: 'connecting' },
    { localConnectionState: 'connected', callStartedAt: 1 },
    { localConnectionState: 'reconnecting' },
    { localConnectionState: 'connected', migrating: true },
  ] as const
  const isTold = steps.map((step) => (Object.assign(call, step), notice.value !== ''))
  expect(isTold).toEqual([false, false, true, true])
})

it('says once that the other side has joined, however often the panels come back', () => {
  const say = vi.spyOn(toast, 'success')
  const call = Object.assign(createCallState(), { peerState: 'connected' })
  for (let visits = 0; visits < 2; visits += 1) {
    const scope = effectScope()
    scope.run(() => usePeerPresence(call, () => 'Li'))
    scope.stop()
  }
  expect(say).toHaveBeenCalledOnce()
})
