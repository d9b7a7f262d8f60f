import { expect, it, onTestFinished } from 'vitest'
import { effectScope } from 'vue'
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
