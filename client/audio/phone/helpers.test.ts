import { describe, expect, it } from 'vitest'
import {
  createWallClockSampler,
  isAndroidInputRouteId,
  mobileAudioSelectionToDeviceId,
  parseMobileAudioDeviceId,
} from './index'

it('keeps the phone’s inputs in the same lists as the page’s own devices', () => {
  for (const id of [undefined, null, '', 'default'])
    expect(parseMobileAudioDeviceId(id)).toEqual({ kind: 'system' })
  for (const id of ['mobile-native:phone', 'mobile-native:a:b']) {
    expect(mobileAudioSelectionToDeviceId(parseMobileAudioDeviceId(id))).toBe(id)
  }
  expect(() => parseMobileAudioDeviceId('android-input:1')).toThrow('mobile_audio_legacy_device_unavailable')
  expect([isAndroidInputRouteId('android-input:1'), isAndroidInputRouteId(null)]).toEqual([true, false])
})

describe('the wall clock sampler', () => {
  it('loses no part of a second, and counts running time apart', () => {
    let now = 0
    const sampler = createWallClockSampler(() => now)
    const after = (ms: number, running: boolean): object => {
      now += ms
      return sampler.sample(running)
    }
    expect(after(1500, true)).toEqual({ elapsed: 1, remaining: 1 })
    expect(after(1500, true)).toEqual({ elapsed: 2, remaining: 2 })
    expect(after(90_400, false)).toEqual({ elapsed: 0, remaining: 90 })
    sampler.anchor()
    expect(after(700, true)).toEqual({ elapsed: 0, remaining: 0 })
    sampler.calibrate()
    expect(after(300, true)).toEqual({ elapsed: 0, remaining: 1 })
    expect(after(-5000, true)).toEqual({ elapsed: 0, remaining: 0 })
  })
})
