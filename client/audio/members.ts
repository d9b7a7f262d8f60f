import type { ComputedRef } from 'vue'
import type { AudioOperationRecord } from './phone/types'
import type {
  AudioDeviceOption,
  AudioDeviceState,
  AudioFrameListener,
  AudioObservationState,
  AudioRecordingState,
  AudioSourceState,
  AudioState,
  CaptureErrorListener,
  IosMicrophoneSpeakerBinding,
  MacVoiceMicFallbackReason,
  MicrophoneSelectionResult,
  RealtimePcmCaptureMode,
  SystemAudioSourceType,
} from './types'

export interface ToggleMicrophoneOptions {
  /** Leaves the device id in the user configuration as it is. */
  skipSaveConfig?: boolean
  signal?: AbortSignal
}

export interface ToggleSystemOptions {
  signal?: AbortSignal
  // The rest matters on an iPhone only, where internal audio takes the microphone's place.
  restoreMicrophone?: boolean
  microphoneDeviceId?: string | null
  manageIosBroadcast?: boolean
  diagnosticContext?: AudioOperationRecord
}

/** Follows one resume attempt; `context` goes to the checks that are made for it. */
export interface ResumeEvidence {
  readonly context: number
  finish(outcome: string): void
}

export interface FirstFrameReport {
  stage: string
  reason: string
  active?: 0 | 1
  tracks?: number
  live?: number
  muted?: number
  enabled?: number
  sequence?: number
}

export interface FirstFrameWatch {
  stop(): void
  /** The caller's pipeline is set up. */
  connected(): void
}

/** What the `audioStream` store offers. */
export interface AudioStreamMembers {
  systemAudioAvailable: ComputedRef<boolean>
  beginWebAudioResumeEvidence(id: string | number, trigger?: string): ResumeEvidence
  /** The sound of a recording is interrupted, and on its way back. */
  isMicrophoneRecovering: ComputedRef<boolean>
  /** The last audio conflict means that no source is left. */
  isInputLost: ComputedRef<boolean>
  /** Why the sources are closed, where that is a refused permission or a missing microphone. It carries the user's text. */
  microphoneObstacle: ComputedRef<Error | null>
  microphoneSources: ComputedRef<AudioDeviceOption[]>
  speakerSources: ComputedRef<AudioDeviceOption[]>
  /** Null means the system's default. */
  currentMicrophoneId: ComputedRef<string | null>
  currentSpeakerId: ComputedRef<string | null>
  /** The input that really delivers. */
  currentActualDeviceName: ComputedRef<string | null>
  nativeMacVoiceMicActive: ComputedRef<boolean>
  nativeWindowsSystemAudioActive: ComputedRef<boolean>
  nativeMacVoiceMicFallbackReason: ComputedRef<MacVoiceMicFallbackReason | null>
  nativeMacVoiceMicFallbackMessage: ComputedRef<string | null>
  getCurrentVolume: ComputedRef<number>
  getMicrophoneVolume: ComputedRef<number>
  getSystemVolume: ComputedRef<number>
  getSystemAudioDetected: ComputedRef<boolean>
  getIsSystemDetecting: ComputedRef<boolean>
  getCurrentSystemAudioSourceType: ComputedRef<SystemAudioSourceType>
  getAudioSourceState: ComputedRef<Readonly<AudioSourceState>>
  getIsRecording: ComputedRef<boolean>
  getDeviceState: ComputedRef<AudioDeviceState>
  getRecordingState: ComputedRef<AudioRecordingState>
  getAudioState: ComputedRef<Readonly<AudioState>>

  /** The user says that sound was playing while none was captured. */
  reportConfirmedSystemAudioNoCapture(trigger?: string): void
  getMicrophoneSources(): Promise<AudioDeviceOption[]>
  getSpeakerSources(): Promise<AudioDeviceOption[]>
  /** Opens the preferred sources; answers the first input. */
  initialize(): Promise<AudioDeviceOption | undefined>
  /** Settles when `initialize` is not, or no longer, opening them; never fails. */
  whenInitialized(): Promise<void>
  supportsWebSpeakerSinkSwitch(): boolean
  getSpeakerBindingForMicrophoneDevice(microphoneId?: string | null): IosMicrophoneSpeakerBinding | null
  toggleMicrophone(
    enable: boolean,
    deviceId?: string | null,
    options?: boolean | ToggleMicrophoneOptions,
    allowDefaultMicrophoneFallback?: boolean,
    reason?: string | AudioOperationRecord,
    evidenceOrigin?: string,
  ): Promise<void>
  selectMicrophone(deviceId?: string | null): Promise<MicrophoneSelectionResult>
  selectSpeaker(deviceId?: string | null, skipSave?: boolean): Promise<void>
  toggleSystem(enable: boolean, options?: ToggleSystemOptions): Promise<void>
  requestSystemAudioPermission(): Promise<void>
  prepareIosAppAudioForTranslation(): Promise<void>
  /** Pages that only play audio block the idle microphone while they are open. */
  setIdleMicrophoneRecoveryBlocked(blocked: boolean, ownerKey?: string, restore?: boolean): Promise<void>

  prepareAndroidTaskAudio(): Promise<boolean>
  releaseAndroidTaskAudio(): void
  retainAndroidTaskAudioForReconnect(): boolean
  isAndroidReconnectAudioRetained(): boolean
  endAndroidReconnectAudioRetention(release?: boolean): void

  startRecording(signal?: AbortSignal): Promise<void>
  watchOnboardingFirstFrame(
    signal: AbortSignal,
    isStillWanted: () => boolean,
    report: (report: FirstFrameReport) => void,
  ): FirstFrameWatch | undefined
  pauseRecording(): void
  resumeRecording(): Promise<void>
  recoverInterruptedMobileCapture(record?: AudioOperationRecord): Promise<void>
  audioObservationState(): AudioObservationState
  /** Ends recording; the sources stay open. */
  stopRecording(): void

  /** Taken only while the recording state is IDLE. */
  setRealtimePcmCaptureMode(mode: RealtimePcmCaptureMode): boolean
  getRealtimePcmCaptureMode(): RealtimePcmCaptureMode
  setRealtimePcmCaptureErrorListener(listener: CaptureErrorListener | null): void
  getAudioDataListener(): AudioFrameListener | null
  /** The one consumer of frames. */
  setAudioDataListener(listener: AudioFrameListener | null): void
  setRealtimePcmCaptureObservationListener(listener: AudioFrameListener | null): void

  /** Throws an error with a message key when recording could not start now. */
  validateAudioResourceForRecording(evidenceParent?: number): void
  waitForPendingIosAudioSourceSwitch(): Promise<void>
  attemptAudioContextRecovery(): Promise<boolean>
  /** Opens the chosen sources again; false when there is nothing to open or it failed. */
  forceReinitializeAudioStream(record?: AudioOperationRecord, evidenceParent?: number): Promise<boolean>
  /** Checklist for a user whose system audio stays silent. */
  getSystemAudioSuggestion(): string
  cleanup(): void
}
