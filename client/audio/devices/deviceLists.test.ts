/*
 * Checks how microphones and speakers are listed, how the two are paired on an iPhone, and which
 * hints are read from device labels. The listing tests run createDeviceLists over a stubbed
 * enumerateDevices and a fresh capture state, and one shared spy shows whether the chosen speaker
 * was given up. The pairing and label tests call their functions directly with plain data.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createCaptureState, type CaptureState } from '../state'
import type { AudioDeviceOption } from '../types'
import { createDeviceLists, type DeviceLists } from './deviceLists'
import { describeVirtualDeviceHints } from './labels'
import { bindSpeakersToMicrophones, isReceiver } from './speakerBindings'

let devices: Partial<MediaDeviceInfo>[]
let state: CaptureState
let lists: DeviceLists
const selectDefaultSpeaker = vi.fn(async () => {})

beforeEach(() => {
  // The stub reads `devices` when it is called, so a test can change the hardware between two
  // listings by assigning a new array.
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices: async () => devices } })
  // The spy is shared by all tests here, so its calls are cleared or the "not called" checks would
  // see those of an earlier test.
  selectDefaultSpeaker.mockClear()
  state = createCaptureState()
  lists = createDeviceLists(state, { buildAudioDiagnosticSnapshot: () => ({}), selectDefaultSpeaker })
})
afterEach(() => vi.unstubAllGlobals())

const output = (deviceId: string, label: string) => ({ kind: 'audiooutput', deviceId, label }) as const
const input = (deviceId: string, label = deviceId) =>
  ({ kind: 'audioinput', deviceId, label, groupId: '' }) as const

it('lists microphones with the default first', async () => {
  devices = [input('a'), output('s', 'S'), input('default'), input('b')]
  expect((await lists.getMicrophoneSources()).map(({ deviceId }) => deviceId)).toEqual(['default', 'a', 'b'])
})

describe('speakers', () => {
  it('lists each once, under the chosen id where two are alike', async () => {
    // 'a' and 'b' both normalise to "desk speaker" and share one entry, which the first keeps. 'c'
    // has no label, so it is keyed by its id and shown under the text for unknown devices.
    devices = [
      output('default', 'Default'),
      output('a', 'Desk Speaker'),
      output('b', ' desk  speaker '),
      output('c', ''),
    ]
    expect(await lists.getSpeakerSources()).toEqual([
      { deviceId: 'default', label: 'Default Speaker' },
      { deviceId: 'a', label: 'Desk Speaker' },
      { deviceId: 'c', label: 'Unknown Device' },
    ])
    // With 'b' chosen it replaces 'a' in the same map slot, so the order holds. Being listed, it
    // is not given up.
    state.currentSpeakerId = 'b'
    expect((await lists.getSpeakerSources()).map(({ deviceId }) => deviceId)).toEqual(['default', 'b', 'c'])
    expect(selectDefaultSpeaker).not.toHaveBeenCalled()
  })

  it('gives up a chosen speaker that is gone, but not one whose id the browser still hides', async () => {
    state.currentSpeakerId = 'mine'
    // An output with an empty id adds nothing, which leaves the default entry alone and counts as
    // hidden ids.
    devices = [output('', '')]
    await lists.getSpeakerSources()
    expect(selectDefaultSpeaker).not.toHaveBeenCalled()
    devices = [output('default', 'Default'), output('other', 'Other')]
    await lists.getSpeakerSources()
    expect(selectDefaultSpeaker).toHaveBeenCalledOnce()
  })

  it('always offers the default', async () => {
    vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices: () => Promise.reject(new Error('no')) } })
    expect(await lists.getSpeakerSources()).toEqual([{ deviceId: 'default', label: 'Default Speaker' }])
  })
})

it("pairs an iPhone's microphones with the speakers that belong to them", () => {
  const option = (deviceId: string, label: string): AudioDeviceOption => ({ deviceId, label })
  // 'default' carries the same label as the buds, yet the entry with its own id is expected. A
  // microphone without a label or a match gets null.
  const bindings = bindSpeakersToMicrophones(
    [option('m1', 'iPhone麦克风'), option('m2', 'My  Buds'), option('m3', ''), option('m4', 'Camera')],
    [option('default', 'My Buds'), option('buds', 'my buds'), option('builtin_speaker', 'Speaker')],
  )
  expect(bindings.map(({ speakerDeviceId }) => speakerDeviceId)).toEqual([
    'builtin_speaker',
    'buds',
    null,
    null,
  ])
  expect([isReceiver('Any', 'BUILTIN_EARPIECE'), isReceiver('听筒'), isReceiver('Speaker')]).toEqual([
    true,
    true,
    false,
  ])
})

it.each([
  ['CABLE Output (VB-Audio Virtual Cable)', ['vb_cable', 'cable_output']],
  ['Cablevision', []],
  ['Communications - Realtek Audio', ['realtek', 'communications']],
])('finds the hints in "%s"', (label, hints) => {
  // The names come out in the order of the hint table, so realtek precedes communications whatever
  // the label's word order.
  const found = Object.entries(describeVirtualDeviceHints(label, 'x')).filter(([, isHinted]) => isHinted)
  expect(found.map(([name]) => name)).toEqual(hints.map((hint) => `x_hint_${hint}`))
})
