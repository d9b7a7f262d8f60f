/*
 * Runs `usePeerPresence` in an effect scope of its own, without a component, and checks which
 * notices it gives as the state of the call changes. Steps are merged into one call object, so a
 * field keeps its value until a later step overwrites it. Stopping the scope ends the watchers, as
 * leaving the panels would.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { createCallState } from '../runtime/state'
import { usePeerPresence } from './usePeerPresence'

it('speaks of an unstable network only once there was a connection to lose', () => {
  const call = Object.assign(createCallState(), { peerState: 'connected' })
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const { notice, isUnsure } = scope.run(() => usePeerPresence(call, () => 'Li'))!
  const steps = [
    { localConnectionState: 'connecting' },
    { localConnectionState: 'connected', callStartedAt: 1 },
    { localConnectionState: 'reconnecting' },
    { localConnectionState: 'connected', migrating: true },
    { migrating: false, connectionState: 'connecting' },
    { connectionState: 'live' },
  ] as const
  // Merges the step and reads both values at once. The first step tells nothing, as
  // `callStartedAt` is not set yet; later a migration or a service connection that isn't live
  // counts as a loss even while the local connection stands.
  const isTold = steps.map((step) => (Object.assign(call, step), [notice.value !== null, isUnsure.value]))
  expect(isTold).toEqual([false, false, true, true, true, false].map((isLost) => [isLost, isLost]))
})

it('says one thing of the line at a time, and blames it for no silence of a muted microphone', () => {
  const call = Object.assign(createCallState(), {
    callStartedAt: 1,
    connectionState: 'live',
    isLosingSpeech: true,
  })
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const { notice } = scope.run(() => usePeerPresence(call, () => 'Li'))!
  const steps = [
    {},
    { localConnectionState: 'reconnecting' },
    { localConnectionState: 'connected', connectionState: 'peer_left' },
    { connectionState: 'live', micMuted: true },
  ]
  // `isLosingSpeech` stays true throughout, yet a reconnecting network and a peer who has left are
  // told in its place. With the microphone muted it gives no notice at all.
  expect(steps.map((step) => (Object.assign(call, step), notice.value?.text))).toEqual([
    t('transRecord.uplinkDropped'),
    t('callLink.networkReconnecting'),
    t('callLink.peerGone'),
    undefined,
  ])
})

it('says that nobody hears this side, unless another microphone takes over at once', async () => {
  // Set before the scope runs, so that the delay is counted by the faked clock.
  vi.useFakeTimers()
  const call = createCallState()
  const scope = effectScope()
  onTestFinished(() => (scope.stop(), void vi.useRealTimers()))
  const { isUnheard } = scope.run(() => usePeerPresence(call, () => 'Li'))!
  const isToldAfter = async (ms: number, inputUnavailable: boolean) => {
    call.inputUnavailable = inputUnavailable
    await vi.advanceTimersByTimeAsync(ms)
    return isUnheard.value
  }
  // The calls are awaited in turn and share one clock. An input missing for 200 ms is not told,
  // one missing for 1000 ms is, and the notice goes once an input is back.
  expect([
    await isToldAfter(200, true),
    await isToldAfter(1000, false),
    await isToldAfter(1000, true),
    await isToldAfter(1000, false),
  ]).toEqual([false, false, true, false])
})

it('says once that the other side has joined, however often the panels come back', () => {
  const say = vi.spyOn(toast, 'success')
  const call = Object.assign(createCallState(), { peerState: 'connected' })
  // Both visits share one call but not a scope, so what remembers the greeting has to outlive the
  // scope.
  for (let visits = 0; visits < 2; visits += 1) {
    const scope = effectScope()
    scope.run(() => usePeerPresence(call, () => 'Li'))
    scope.stop()
  }
  expect(say).toHaveBeenCalledOnce()
})
