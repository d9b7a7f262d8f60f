/** Whether the chosen sources are open. */
export type AudioDeviceState = 'NO_DEVICE' | 'INITIALIZING' | 'READY' | 'ERROR'

/** Whether frames flow to the consumer. */
export type AudioRecordingState = 'IDLE' | 'RECORDING' | 'PAUSED'

/** What the open sources are. */
export type AudioSourceType = 'microphone' | 'system' | 'mixed'

/** Kind of capture node: on the interface thread, or on the audio thread. */
export type RealtimePcmCaptureMode = 'legacy' | 'stable_v1'

/** Where system audio comes from. */
export type SystemAudioSourceType =
  | 'desktop-desktop'
  | 'desktop-desktop-excluding-self'
  | 'web-tab'
  | 'web-window'
  | 'web-screen'
  | 'unknown'

export type AudioFrameSource =
  | 'web_audio'
  | 'web_audio_mixed_windows_system'
  | 'native_mac_mic'
  | 'native_windows_system'
  | 'native_mobile_mic'

/** Travels with every frame of signed 16-bit PCM, mono, 16000 Hz. */
export interface AudioFrameMeta {
  source: AudioFrameSource
  captureMode: RealtimePcmCaptureMode
  /** From 1; web nodes start anew with each node, native sources never do. */
  captureSequence: number
  /** Graph clock or native capture time. */
  captureAudioTimeMs: number | null
  /** The page's monotonic clock when the frame reached the page. */
  callbackAtMs: number
  audioContextState: AudioContextState | null
  /** Only for frames of the macOS voice microphone. */
  nativeCapture?: string
  nativeSequence?: number
}

export type AudioFrameListener = (frame: Int16Array, meta: AudioFrameMeta) => void
export type CaptureErrorListener = (error: Error) => void

/** One entry of the device lists. An id is the page's own, or one of a phone shell's native inputs. */
export interface AudioDeviceOption {
  deviceId: string
  label: string
  groupId?: string
  kind?: MediaDeviceKind
}

/** Pairs an iPhone's microphone with the speaker that belongs to it. */
export interface IosMicrophoneSpeakerBinding {
  microphoneDeviceId: string
  microphoneLabel: string
  speakerDeviceId: string | null
  speakerLabel: string | null
}

export type MacVoiceMicFallbackReason =
  | 'recovery_fallback'
  | 'system_audio_enabled'
  | 'harness_audio_file'
  | 'explicit_device_selected'
  | 'unsupported'
  | 'user_disabled'
  | 'start_failed'
  | 'stopped'

/** The native sources of the desktop shell, as both snapshots show them. */
export interface NativeDesktopSources {
  nativeMacVoiceMicActive: boolean
  nativeWindowsSystemAudioActive: boolean
  nativeMacVoiceMicFallbackReason: MacVoiceMicFallbackReason | null
  nativeMacVoiceMicFallbackMessage: string | null
}

export interface AudioSourceState extends NativeDesktopSources {
  microphoneEnabled: boolean
  systemEnabled: boolean
  currentMicrophoneId: string | null
  currentSpeakerId: string | null
  currentSourceType: AudioSourceType | null
  currentSystemAudioSourceType: SystemAudioSourceType
}

export interface AudioState extends AudioSourceState {
  deviceState: AudioDeviceState
  recordingState: AudioRecordingState
  isSwitchingAudioSource: boolean
  volume: number
  systemAudioDetected: boolean
  isSystemDetecting: boolean
}

/** Small picture of the capture for operation diagnostics; empty when it can't be read. */
export interface AudioObservationState {
  microphone?: boolean
  internal?: boolean
  initialized?: boolean
  background?: boolean
  recording?: AudioRecordingState
  device?: AudioDeviceState
  selection?: 'system' | 'phone' | 'device'
}

export type MicrophoneSelectionResult = 'selected' | 'default_fallback'

/** Flat properties of a diagnostic event. */
export type DiagnosticProperties = Record<string, unknown>
