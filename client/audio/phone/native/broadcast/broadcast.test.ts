/*
 * Plays the phone's side of an iOS broadcast and checks what starting, stopping and relaying make
 * of it. The module keeps its plugin listeners for as long as it lives, so the tests share one
 * fake phone and the cleanup has to bring its state back. Time is faked, because the code under
 * test polls the status every 250 ms.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { NATIVE_FEATURE } from '@/core/platform'
import { connectPort } from '@/core/port'
import {
  iosBroadcastActive,
  iosBroadcastDeferredHandoff,
  iosBroadcastStartPending,
} from '../../broadcastState'
import { phoneAudioPort } from '../../port'
import { installPhone } from '../../testing'
import { createMobileAudioSession } from '../session/mobileSession'
import {
  abortIosBroadcastStart,
  cancelIosBroadcastStart,
  finishIosBroadcast,
  presentIosBroadcastPicker,
  startIosBroadcast,
  stopIosBroadcast,
} from './control'
import { onIosAppAudioLevel, onIosRealtimeEvent } from './relay'

/**
 * The mock factory below is lifted above the imports, so the function it uses has to be lifted
 * with it.
 */
const trackAnalyticsEvent = vi.hoisted(() => vi.fn())
vi.mock('@/core/analytics', async (original) => ({ ...(await original<object>()), trackAnalyticsEvent }))

// The page hears of one phone for as long as it lives.
const phone = installPhone('ios', [NATIVE_FEATURE.IOS_APP_AUDIO_CAPTURE])
const extension = phone.iosAppAudio
/**
 * Even with 0 ms this lets waiting promise callbacks run, which brings a start as far as its
 * picker without reaching the next poll.
 */
const run = (ms = 0): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)
const pickers = (): unknown[] => extension.callsOf('presentBroadcastPicker')

/**
 * A deferred handoff needs both of these: a session on the port and a status that says the
 * extension supports it.
 */
function captureNatively(): void {
  const session = createMobileAudioSession(phone.mobileAudio)
  connectPort(phoneAudioPort, { getMobileAudioSession: () => session })
  extension.status.supportsDeferredCaptureHandoff = true
}

beforeEach(() => vi.useFakeTimers())
// The second of faked time lets polls that are still under way see the ended broadcast. Only then
// are the recorded calls emptied, and real timers come back last.
afterEach(async () => {
  extension.endBroadcast()
  extension.status = { ...extension.status, appGroupAvailable: true, supportsDeferredCaptureHandoff: false }
  extension.handedOff = false
  connectPort(phoneAudioPort, { getMobileAudioSession: () => null })
  await run(1000)
  extension.calls.length = 0
  phone.mobileAudio.calls.length = 0
  vi.useRealTimers()
})

describe('starting the broadcast', () => {
  it('asks the user once, however many wait for it', async () => {
    // Both calls get the same pending promise, hence one picker. A minute without an answer does
    // not end the start, as it has no time limit.
    const starts = [startIosBroadcast(), startIosBroadcast()]
    await run(60_000)
    expect([pickers().length, iosBroadcastStartPending.value]).toEqual([1, true])
    // Asking for the picker again works only while a start is pending, and it counts as the second
    // picker call.
    expect(await presentIosBroadcastPicker()).toBe(true)
    extension.startBroadcast()
    await run(250)
    await Promise.all(starts)
    expect([iosBroadcastActive.value, iosBroadcastStartPending.value]).toEqual([true, false])

    // The broadcast is running, so this start ends without a picker: the count stays at 2, and
    // nothing is pending to present one for.
    await startIosBroadcast()
    expect([pickers().length, await presentIosBroadcastPicker()]).toEqual([2, false])
  })

  it('can be cancelled, even before the phone has answered at all', async () => {
    // With the status held back, the cancellation comes before the code knows whether a picker is
    // needed. It is noticed once the answer is there, and no picker may follow.
    const answer = extension.hold('getStatus')
    const start = startIosBroadcast()
    const failure = start.catch((error: unknown) => error)
    await run()
    expect(cancelIosBroadcastStart()).toBe(true)
    answer()
    expect(await failure).toMatchObject({
      name: 'IosAppAudioBroadcastCancelledError',
      message: 'Internal phone audio was cancelled',
      keptMicrophone: true,
    })
    expect([pickers(), cancelIosBroadcastStart()]).toEqual([[], false])
  })

  it.each([false, true])('clears up after a cancellation; handed off already: %s', async (handedOff) => {
    captureNatively()
    extension.handedOff = handedOff
    const failure = startIosBroadcast().catch((error: unknown) => error)
    await run()
    expect([pickers(), iosBroadcastDeferredHandoff.value]).toEqual([
      [{ keepCaptureUntilStarted: true }],
      true,
    ])
    // A fresh heartbeat counts as running. Without it the finish message would not be sent,
    // because finishing does nothing when no broadcast runs.
    if (handedOff) extension.status.heartbeatFresh = true
    await Promise.all([abortIosBroadcastStart(), run(500)])

    expect(await failure).toMatchObject({ keptMicrophone: true })
    const finish = { action: 'finish_broadcast', payload: { message: 'Internal phone audio was cancelled' } }
    expect(extension.callsOf('sendControl')).toEqual(handedOff ? [finish] : [])
    expect(phone.mobileAudio.callsOf('resumeAfterBroadcastPicker')).toHaveLength(1)
    expect([iosBroadcastStartPending.value, iosBroadcastDeferredHandoff.value]).toEqual([false, false])
  })

  it('tells what stands in its way, and gives the microphone back whatever else fails', async () => {
    captureNatively()
    // Taking back the start fails here too, but that is only logged: the caller still hears the
    // first failure, and the capture is still resumed.
    extension.refuse('cancelBroadcastStart', new Error('no idea'))
    const failure = expect(startIosBroadcast()).rejects.toThrow(
      "Couldn't connect to the internal phone audio",
    )
    // The missing app group is noticed by the polling behind the picker, as the status check
    // before the picker does not look at it.
    extension.status.appGroupAvailable = false
    await run(500)
    await failure
    expect(phone.mobileAudio.callsOf('resumeAfterBroadcastPicker')).toHaveLength(1)

    const { capabilities } = phone.rovaraDir
    phone.rovaraDir.capabilities = {}
    await expect(startIosBroadcast()).rejects.toThrow("This app version doesn't support")
    phone.rovaraDir.capabilities = capabilities
  })
})

it('ends a broadcast with a word to the user, or through the picker', async () => {
  expect(await finishIosBroadcast('done')).toBe(false)
  extension.startBroadcast()
  expect(await finishIosBroadcast('done', { waitForFinish: true })).toBe(true)
  expect(extension.callsOf('sendControl')).toEqual([
    { action: 'finish_broadcast', payload: { message: 'done' } },
  ])

  extension.startBroadcast()
  // Five seconds of a broadcast that goes on must not clear the session. That happens at the first
  // poll after the end, at most 250 ms later.
  const stopping = stopIosBroadcast()
  await run(5000)
  expect(extension.callsOf('clearRealtimeSession')).toEqual([])
  extension.endBroadcast()
  await run(250)
  await stopping
  expect(extension.callsOf('clearRealtimeSession')).toHaveLength(1)

  extension.startBroadcast()
  // The expectation is attached before time moves, so the rejection already has a handler when it
  // comes. The limit is 60,000 ms, and one more poll interval makes sure that a poll has seen it
  // pass.
  const ignored = expect(stopIosBroadcast()).rejects.toThrow('Stopping internal phone audio timed out')
  await run(60_250)
  await ignored
})

it('relays messages and levels, each to those who want them', async () => {
  const messages = vi.fn()
  const levels = vi.fn()
  const stops = [onIosRealtimeEvent(messages), onIosAppAudioLevel(levels)]
  await run()
  // A level of 140 is cut to 100, and one that is no number is dropped. Diagnostics and broken
  // JSON reach neither kind of listener.
  extension.say({ action: 'ios_app_audio_level', data: { level: 140 } })
  extension.say({ action: 'ios_app_audio_level', data: { level: 'loud' } })
  extension.say({ action: 'ios_app_audio_diagnostic', data: { phase: 'waiting' } })
  extension.emit('realtimeMessage', { messageJson: '{"action":' })
  extension.say({ action: 'pong' })
  expect(levels.mock.calls).toEqual([[100]])
  expect(messages.mock.calls).toEqual([[{ action: 'pong' }]])
  for (const stop of stops) stop()
  extension.say({ action: 'pong' })
  expect(messages).toHaveBeenCalledOnce()
})

it('reports lost messages once, when the app comes back', async () => {
  // The phone reports a running total. The second 3 is nothing new, but the state event without a
  // count starts again from 0, so that the lower 2 is reported as well.
  const comeBack = async (dropped: number): Promise<void> => {
    extension.status.eventQueueDroppedCount = dropped
    phone.app.setActive(false)
    phone.app.setActive(true)
    await run()
  }
  await comeBack(3)
  await comeBack(3)
  extension.emit('broadcastStateChanged', { broadcasting: true })
  await comeBack(2)
  expect(trackAnalyticsEvent.mock.calls.map(([, { dropped_count }]) => dropped_count)).toEqual([3, 2])
})
