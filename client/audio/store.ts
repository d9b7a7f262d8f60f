/*
 * Offers the capture code to the app as one Pinia store. `createAudioStream` supplies the shared
 * state and the operations that change it; the store passes the operations on and wraps the state
 * in computed values, so readers follow each change but can't assign to it. The state object
 * itself isn't returned, which leaves the operations as the way to change anything from outside.
 */
import { defineStore } from 'pinia'
import { computed } from 'vue'
import { createAudioStream } from './createAudioStream'
import type { AudioStreamMembers } from './members'
import { describeAudio, describeSources, isInputRecovering } from './state'

/** The one owner of audio capture: what is captured, from where, and who gets the frames. */
export const useAudioStreamStore = defineStore('audioStream', (): AudioStreamMembers => {
  // Pinia runs this setup once per Pinia instance, so all components under one instance share a
  // single capture.
  const { state, operations } = createAudioStream()
  // `describeAudio` reads the volume, so `getAudioState` yields a new object whenever the level
  // changes; `getAudioSourceState` doesn't read it and stays the same object meanwhile.
  return {
    ...operations,
    systemAudioAvailable: computed(() => state.systemAudioAvailable),
    isMicrophoneRecovering: computed(() => isInputRecovering(state)),
    isInputLost: computed(() => state.isInputLost),
    microphoneObstacle: computed(() => state.microphoneObstacle),
    microphoneSources: computed(() => state.microphoneSources),
    speakerSources: computed(() => state.speakerSources),
    currentMicrophoneId: computed(() => state.currentMicrophoneId),
    currentSpeakerId: computed(() => state.currentSpeakerId),
    currentActualDeviceName: computed(() => state.currentActualDeviceName),
    nativeMacVoiceMicActive: computed(() => state.nativeMacVoiceMicActive),
    nativeWindowsSystemAudioActive: computed(() => state.nativeWindowsSystemAudioActive),
    nativeMacVoiceMicFallbackReason: computed(() => state.nativeMacVoiceMicFallbackReason),
    nativeMacVoiceMicFallbackMessage: computed(() => state.nativeMacVoiceMicFallbackMessage),
    getCurrentVolume: computed(() => state.volume),
    getMicrophoneVolume: computed(() => state.microphoneVolume),
    getSystemVolume: computed(() => state.systemVolume),
    getSystemAudioDetected: computed(() => state.systemAudioDetected),
    getIsSystemDetecting: computed(() => state.isSystemDetecting),
    getCurrentSystemAudioSourceType: computed(() => state.currentSystemAudioSourceType),
    getAudioSourceState: computed(() => describeSources(state)),
    getIsRecording: computed(() => state.recordingState === 'RECORDING'),
    getDeviceState: computed(() => state.deviceState),
    getRecordingState: computed(() => state.recordingState),
    getAudioState: computed(() => describeAudio(state)),
  }
})
