/*
 * Wires the ways of capturing sound around one shared CaptureState. The order of construction
 * matters: the speaker choice comes first because the lists fall back on it, the lists then serve
 * the microphone opener and the phone's native capture, and the Mac system source is handed to the
 * general system source.
 */
import { createMacVoiceMic } from '../desktop/macVoiceMic'
import { createWindowsLoopback } from '../desktop/windowsLoopback'
import type { Foundation } from '../foundation'
import type { Sound } from '../graph/sound'
import { phoneAudioPort } from '../phone/port'
import { createPhoneTaskAudio } from '../phone/taskAudio'
import { createSpeakerChoice } from '../session/speaker'
import { createMacSystemAudio } from '../sources/macSystemAudio'
import { createSystemAudioSource } from '../sources/systemStream'
import type { CaptureState } from '../state'
import { createDeviceLists } from './deviceLists'
import { createMicrophoneOpener } from './microphone'

/**
 * Inferred from the factory, so a part added to the returned object shows up in this type by
 * itself.
 */
export type Devices = ReturnType<typeof createDevices>

/** What can be captured here, and how each is opened: by the page, by the desktop shell, by a phone. */
export function createDevices(state: CaptureState, parts: Foundation & Sound) {
  const selectSpeaker = createSpeakerChoice(state)
  // Null stands for no explicit speaker, which the rest of the state treats as the default.
  const lists = createDeviceLists(state, { ...parts, selectDefaultSpeaker: () => selectSpeaker(null) })
  const macSystem = createMacSystemAudio(state)
  return {
    selectSpeaker,
    lists,
    macSystem,
    microphone: createMicrophoneOpener(state, { ...parts, lists }),
    system: createSystemAudioSource(state, { ...parts, macSystem }),
    macMic: createMacVoiceMic(state, parts),
    windows: createWindowsLoopback(state, parts),
    taskAudio: createPhoneTaskAudio(state),
    nativeCapture: phoneAudioPort.createNativeCapture(state, { ...parts, lists }),
  }
}
