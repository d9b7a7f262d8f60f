/*
 * Checks the translation between device ids and phone selections, and what an observed operation
 * hands to its caller and to the recorder. The operation cases share one fake recorder, which each
 * case connects to the phone's port and the cleanup takes away again.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { connectPort } from '@/core/port'
import { isAndroidInputRouteId, mobileAudioSelectionToDeviceId, parseMobileAudioDeviceId } from './deviceIds'
import { runObservedAudioOperation } from './observedOperation'
import { phoneAudioPort } from './port'

it('keeps the phone’s inputs in the same lists as the page’s own devices', () => {
  for (const id of [undefined, null, '', 'default'])
    expect(parseMobileAudioDeviceId(id)).toEqual({ kind: 'system' })
  for (const id of ['mobile-native:phone', 'mobile-native:a:b']) {
    expect(mobileAudioSelectionToDeviceId(parseMobileAudioDeviceId(id))).toBe(id)
  }
  // This prefix is still recognised as an Android route, yet parsing it throws instead of quietly
  // falling back to the system's choice.
  expect(() => parseMobileAudioDeviceId('android-input:1')).toThrow('mobile_audio_legacy_device_unavailable')
  expect([isAndroidInputRouteId('android-input:1'), isAndroidInputRouteId(null)]).toEqual([true, false])
})

describe('an observed operation', () => {
  const record = { id: 1, action: 'task_pause' }
  const recorder = {
    begin: vi.fn(() => record),
    finish: vi.fn(),
    phase() {},
    native() {},
    system() {},
    resetObservation() {},
  }
  afterEach(() => {
    connectPort(phoneAudioPort, { getAudioOperationRecorder: () => null })
    recorder.finish.mockClear()
  })

  it.each<[string, () => Promise<unknown>, unknown]>([
    ['a result', async () => 'done', undefined],
    ['a refusal', async () => false, { code: 'operation_returned_false' }],
    ['a failure without a reason', () => Promise.reject(), { code: 'unknown' }],
  ])('ends with %s, for its caller and for the record', async (_what, body, failure) => {
    connectPort(phoneAudioPort, { getAudioOperationRecorder: () => recorder })
    // The state cannot be read until the body has run. So the record has to begin with an empty
    // object, and the unreadable state must not stop the operation.
    let isBroken = true
    const readState = (): { task: string } => {
      if (isBroken) throw new Error('no store yet')
      return { task: 'paused' }
    }
    const outcome = runObservedAudioOperation('task_pause', readState, (given) => {
      expect(given).toBe(record)
      isBroken = false
      return body()
    })
    // The body runs once more on its own here, to show how it settles without being observed. The
    // observed call must settle in the same way, with the same value or the same reason.
    const [own, seen] = await Promise.allSettled([body(), outcome])
    expect(seen).toEqual(own)
    expect(recorder.begin).toHaveBeenLastCalledWith('task_pause', {})
    expect(recorder.finish).toHaveBeenCalledExactlyOnceWith(record, { task: 'paused' }, failure)
  })
})
