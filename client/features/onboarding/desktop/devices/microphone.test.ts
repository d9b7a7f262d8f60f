import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { sleep } from '@shared/util/time'
import { type Device, preferredHeadsetInput } from './headset'
import type { MicrophoneOptions } from './microphoneChoice'
import { microphoneLevelMeter } from './microphoneLevelMeter'
import { microphoneTroubleKey } from './permissions'

const input = (deviceId: string, label: string, groupId = ''): Device => ({
  deviceId,
  label,
  groupId,
  kind: 'audioinput',
})
const HEADSET_OUTPUT: Device = { deviceId: 'out', label: 'Headphones', groupId: 'g', kind: 'audiooutput' }
const BUILT_IN = [input('default', 'Default'), input('built-in', 'Built-in')]

afterEach(() => void vi.unstubAllGlobals())

// `HEADSET_OUTPUT` is in group `g`, so a lone input of that group is taken even when its label,
// like `USB Audio`, names no headset. With two inputs in the group the expected answer is none,
// not the first of them.
it.each<[string, Device[], string | undefined]>([
  ['the input in the group of a headset’s output', [...BUILT_IN, input('usb', 'USB Audio', 'g')], 'usb'],
  ['none of two inputs in that group', [input('a', 'Line', 'g'), input('b', 'Mic', 'g')], undefined],
  ['no virtual device', [input('v', 'Virtual Headset')], undefined],
  [
    'the headset behind the default',
    [input('default', 'Default', 'h'), input('a', 'Earbuds'), input('b', 'Headset', 'h')],
    'b',
  ],
])('takes %s', (_, inputs, expected) => {
  expect(preferredHeadsetInput([...inputs, HEADSET_OUTPUT], inputs)?.deviceId).toBe(expected)
})

/**
 * Each sample is 0.1, so the root mean square is 0.1 too, and the meter's factor of 300 makes that
 * a volume of 30.
 */
class FakeContext {
  createAnalyser = () => ({ getFloatTimeDomainData: (samples: Float32Array) => samples.fill(0.1) })
  createMediaStreamSource = () => ({ connect: () => undefined })
  resume = async () => undefined
  close = async () => undefined
}

function openMeter(plugged: Device[], options: MicrophoneOptions, refusal?: Error) {
  // Holds each open track with the device id it was asked for, or an empty string where none was
  // named. `stop` removes the track, so what remains is what the meter still keeps open.
  const live = new Map<EventTarget, string>()
  const mediaDevices = Object.assign(new EventTarget(), {
    enumerateDevices: async () => [...plugged],
    async getUserMedia({ audio }: { audio: { deviceId?: { exact: string } } }) {
      // The delay leaves time for a test to change the choice or end the scope while the
      // microphone is still opening.
      await sleep(5)
      if (refusal) throw refusal
      const track: EventTarget = Object.assign(new EventTarget(), { stop: () => live.delete(track) })
      live.set(track, audio.deviceId?.exact ?? '')
      return { getTracks: () => [track] }
    },
  })
  vi.stubGlobal('navigator', { mediaDevices })
  vi.stubGlobal('AudioContext', FakeContext)
  const isActive = ref(true)
  const onError = vi.fn<(wasRefused: boolean, error: unknown) => void>()
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const meter = scope.run(() => microphoneLevelMeter(() => isActive.value, onError, options))!
  // Compares the whole list, so a second microphone left open fails the test as surely as a
  // missing one.
  const expectOpen = (...ids: string[]) => vi.waitFor(() => expect([...live.values()]).toEqual(ids))
  return { meter, live, scope, onError, expectOpen }
}

it('guesses the headset until the user chooses, and keeps one microphone open at a time', async () => {
  const { meter, expectOpen } = openMeter([...BUILT_IN, input('pods', 'AirPods')], {
    useBrowserDefault: true,
    preferHeadset: true,
  })
  await expectOpen('pods')
  await vi.waitFor(() => expect(meter.volume.value).toBeCloseTo(30))
  // An explicit choice ends the guessing. Without that, the refresh below would select the AirPods
  // again.
  meter.select('default')
  await expectOpen('default')
  await meter.refreshDevices()
  expect(meter.selected.value).toBe('default')
})

it('falls back from an unplugged microphone without a message', async () => {
  const plugged = [...BUILT_IN, input('usb', 'USB Audio')]
  const { meter, live, onError, expectOpen } = openMeter(plugged, { initialDevice: 'usb' })
  await vi.waitFor(() => expect(meter.ready.value).toBe(true))
  // The device leaves the list before its track ends, because the meter reads the list again on
  // `ended` and only gives up a choice that is no longer there.
  plugged.pop()
  for (const track of live.keys()) track.dispatchEvent(new Event('ended'))
  await expectOpen('')
  expect(onError).not.toHaveBeenCalled()
})

it('tells a refusal once', async () => {
  const refusal = Object.assign(new Error('no'), { name: 'NotAllowedError' })
  const { onError } = openMeter(BUILT_IN, {}, refusal)
  await vi.waitFor(() => expect(onError.mock.calls).toEqual([[true, refusal]]))
})

it.each([
  ['that there is none', 'NotFoundError', 'uiText.audioNoMicrophone'],
  ['where a browser allows it again', 'NotAllowedError', 'permission.microphoneDeniedInBrowser'],
  ['nothing of its own while another program has it', 'NotReadableError', undefined],
])('says of a silent microphone %s', (_, name, key) => {
  expect(microphoneTroubleKey(Object.assign(new Error('no'), { name }))).toBe(key)
})

it('lets go of a microphone that opens after the step has gone', async () => {
  const { scope, live } = openMeter(BUILT_IN, {})
  // The scope ends while `getUserMedia` still waits its 5 ms, so the track appears only afterwards
  // and has to be stopped by the start that asked for it.
  scope.stop()
  await sleep(20)
  expect(live.size).toBe(0)
})
