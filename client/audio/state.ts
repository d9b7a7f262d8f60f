import { shallowReactive } from 'vue'
import { iosBroadcastActive } from './phone/broadcastState'
import { isBrowser, isIosApp } from '@/core/platform'
import { isLiveStream } from './streams'
import type {
  AudioDeviceOption,
  AudioDeviceState,
  AudioObservationState,
  AudioRecordingState,
  AudioSourceState,
  AudioSourceType,
  AudioState,
  IosMicrophoneSpeakerBinding,
  MacVoiceMicFallbackReason,
  RealtimePcmCaptureMode,
  SystemAudioSourceType,
} from './types'

/** Everything the parts of the store share. Frames never come near it. */
export interface CaptureState {
  deviceState: AudioDeviceState
  recordingState: AudioRecordingState
  captureMode: RealtimePcmCaptureMode
  initialized: boolean

  // What the user chose
  microphoneEnabled: boolean
  systemEnabled: boolean
  currentMicrophoneId: string | null
  currentSpeakerId: string | null

  // What is open
  currentSourceType: AudioSourceType | null
  currentSystemAudioSourceType: SystemAudioSourceType
  currentActualDeviceName: string | null
  audioContext: AudioContext | null
  /** Feeds the capture node. */
  activeStream: MediaStream | null
  /** Kept for reuse, because opening system audio again would ask the user again. */
  lastValidSystemStream: MediaStream | null
  /** The microphone inside a mixed source. */
  cachedMicrophoneStream: MediaStream | null
  /** The clone that listens for any sound at all. */
  detectionSystemStream: MediaStream | null

  // What there is
  microphoneSources: AudioDeviceOption[]
  speakerSources: AudioDeviceOption[]
  iosSpeakerBindings: IosMicrophoneSpeakerBinding[]
  systemAudioAvailable: boolean

  // Native sources of the desktop shell
  nativeMacVoiceMicActive: boolean
  nativeMacVoiceMicFallbackReason: MacVoiceMicFallbackReason | null
  nativeMacVoiceMicFallbackMessage: string | null
  nativeWindowsSystemAudioActive: boolean
  nativeWindowsSystemAudioTargetPid: number | null
  macExcludedSystemAudioActive: boolean

  // What is going on
  isSwitchingAudioSource: boolean
  isSelectingMicrophone: boolean
  /** The browser's share picker is open. */
  isPickingShare: boolean
  /** The audio graph is being resumed. */
  isRecovering: boolean
  isAudioStreamRecovering: boolean
  isAppInBackground: boolean
  /** An input track stayed muted: something else took the microphone. */
  audioConflictByMuted: boolean
  /** The last conflict was raised because no source is left, not because somebody else took it. */
  isInputLost: boolean
  /** The refused permission or missing microphone on which the last opening failed. */
  microphoneObstacle: Error | null
  /** Held while device changes must wait. */
  deviceChangeLock: boolean
  /** What the page closed and opens again when it comes back: a device id, or `DEFAULT_MICROPHONE`. */
  pendingMicrophoneRestore: string | null

  // Levels, 0 to 100
  volume: number
  microphoneVolume: number
  systemVolume: number
  systemAudioDetected: boolean
  isSystemDetecting: boolean

  // Phone shells
  /** The phone's native session owns the microphone. */
  nativeOwnerActive: boolean
  /** The native microphone has to be opened again after an interruption. */
  needsResume: boolean
  pendingInterruptionId: string | null
  androidReconnectRetained: boolean
}

/** Stands for the system's default where a device id is remembered. */
export const DEFAULT_MICROPHONE = 'DEFAULT'

export function createCaptureState(): CaptureState {
  return shallowReactive<CaptureState>({
    deviceState: 'NO_DEVICE',
    recordingState: 'IDLE',
    captureMode: 'legacy',
    initialized: false,
    microphoneEnabled: false,
    systemEnabled: false,
    currentMicrophoneId: null,
    currentSpeakerId: null,
    currentSourceType: null,
    currentSystemAudioSourceType: 'unknown',
    currentActualDeviceName: null,
    audioContext: null,
    activeStream: null,
    lastValidSystemStream: null,
    cachedMicrophoneStream: null,
    detectionSystemStream: null,
    microphoneSources: [],
    speakerSources: [],
    iosSpeakerBindings: [],
    systemAudioAvailable: true,
    nativeMacVoiceMicActive: false,
    nativeMacVoiceMicFallbackReason: null,
    nativeMacVoiceMicFallbackMessage: null,
    nativeWindowsSystemAudioActive: false,
    nativeWindowsSystemAudioTargetPid: null,
    macExcludedSystemAudioActive: false,
    isSwitchingAudioSource: false,
    isSelectingMicrophone: false,
    isPickingShare: false,
    isRecovering: false,
    isAudioStreamRecovering: false,
    isAppInBackground: false,
    audioConflictByMuted: false,
    isInputLost: false,
    microphoneObstacle: null,
    deviceChangeLock: false,
    pendingMicrophoneRestore: null,
    volume: 0,
    microphoneVolume: 0,
    systemVolume: 0,
    systemAudioDetected: false,
    isSystemDetecting: false,
    nativeOwnerActive: false,
    needsResume: false,
    pendingInterruptionId: null,
    androidReconnectRetained: false,
  })
}

/** An iPhone's internal sound is the source; its broadcast extension uploads it, not the page. */
export const isIosInternalAudio = (state: CaptureState): boolean => state.systemEnabled && isIosApp()

/** Computer sound is switched on in a browser, but what was shared for it has ended. */
export const isShareEnded = (state: CaptureState): boolean =>
  state.systemEnabled && isBrowser() && !isLiveStream(state.lastValidSystemStream)

/** Frames come from outside the page's own audio, so there is no stream to look at. */
export const isNativeCaptureActive = (state: CaptureState): boolean =>
  state.nativeOwnerActive ||
  state.nativeMacVoiceMicActive ||
  (state.nativeWindowsSystemAudioActive && state.currentSourceType === 'system') ||
  (iosBroadcastActive.value && isIosInternalAudio(state))

/** There is something that can be opened again. */
export const hasSource = (state: CaptureState): boolean =>
  state.microphoneEnabled || state.systemEnabled || isNativeCaptureActive(state)

/** What is said now isn't heard, and the sources are being opened again. */
export const isInputRecovering = (state: CaptureState): boolean =>
  state.pendingInterruptionId !== null ||
  (state.recordingState === 'RECORDING' &&
    hasSource(state) &&
    !state.nativeOwnerActive &&
    (state.isAudioStreamRecovering || state.deviceState === 'ERROR'))

/** What should deliver doesn't. Native sources have no stream to look at. */
export function isActiveStreamInvalid(state: CaptureState): boolean {
  if (isIosInternalAudio(state) || isNativeCaptureActive(state)) return false
  const { activeStream } = state
  if (!activeStream) return true
  if (state.currentSourceType === 'mixed') {
    const needsSystemStream = !state.nativeWindowsSystemAudioActive
    if (!isLiveStream(state.cachedMicrophoneStream)) return true
    if (needsSystemStream && !isLiveStream(state.lastValidSystemStream)) return true
  }
  const tracks = activeStream.getAudioTracks()
  return (
    !activeStream.active ||
    tracks.length === 0 ||
    tracks.some((track) => track.readyState === 'ended') ||
    state.audioContext?.state === 'closed'
  )
}

/** The shell's Windows sound is added into microphone frames. */
export const isWindowsNativeMixActive = (state: CaptureState): boolean =>
  state.nativeWindowsSystemAudioActive && state.currentSourceType === 'mixed'

/** The phone's own microphone is the only source, and nothing is about to change it. */
export const isNativeMicrophoneSettled = (state: CaptureState): boolean =>
  state.microphoneEnabled &&
  state.nativeOwnerActive &&
  !state.systemEnabled &&
  !state.isSwitchingAudioSource &&
  !state.isSelectingMicrophone

export const describeSources = (state: CaptureState): AudioSourceState => ({
  microphoneEnabled: state.microphoneEnabled,
  systemEnabled: state.systemEnabled,
  currentMicrophoneId: state.currentMicrophoneId,
  currentSpeakerId: state.currentSpeakerId,
  currentSourceType: state.currentSourceType,
  currentSystemAudioSourceType: state.currentSystemAudioSourceType,
  nativeMacVoiceMicActive: state.nativeMacVoiceMicActive,
  nativeWindowsSystemAudioActive: state.nativeWindowsSystemAudioActive,
  nativeMacVoiceMicFallbackReason: state.nativeMacVoiceMicFallbackReason,
  nativeMacVoiceMicFallbackMessage: state.nativeMacVoiceMicFallbackMessage,
})

export const describeAudio = (state: CaptureState): AudioState => ({
  ...describeSources(state),
  deviceState: state.deviceState,
  recordingState: state.recordingState,
  isSwitchingAudioSource: state.isSwitchingAudioSource || state.isSelectingMicrophone || state.isPickingShare,
  volume: state.volume,
  systemAudioDetected: state.systemAudioDetected,
  isSystemDetecting: state.isSystemDetecting,
})

export function observeAudio(state: CaptureState): AudioObservationState {
  const id = state.currentMicrophoneId
  return {
    microphone: state.microphoneEnabled,
    internal: state.systemEnabled,
    initialized: state.initialized,
    background: state.isAppInBackground,
    recording: state.recordingState,
    device: state.deviceState,
    selection: !id || id === 'default' ? 'system' : id === 'mobile-native:phone' ? 'phone' : 'device',
  }
}
