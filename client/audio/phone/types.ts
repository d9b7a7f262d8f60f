import type { AudioDeviceOption, AudioObservationState } from '../types'

/** Which input the phone captures. */
export type MobileAudioSelection = { kind: 'system' } | { kind: 'phone' } | { kind: 'device'; id: string }

export interface MobileAudioSessionOptions {
  /** "duplex" when the phone must capture and play at once. */
  mode: 'duplex' | 'playback'
  backgroundAllowed: boolean
}

export interface MobileAudioCaptureFrame {
  captureId: string
  sequence: number
  capturedAt: number
  sampleRate: number
  channels: number
  /** 0 to 100, as the shell measured it. */
  level: number
  pcmBase64: string
}

export interface MobileAudioRoute {
  revision?: number
  selection?: MobileAudioSelection
  inputs?: { name: string }[]
}

export interface MobileAudioStateEvent {
  state: 'interrupted' | 'ready' | 'failed'
  errorCode?: string
  interruptionId?: string
  captureId?: string
}

export interface NativeCloneEvent {
  cloneId: string
  state: string
  level: number
  durationSeconds: number
}

export type MobileAudioCaptureListener = (frame: MobileAudioCaptureFrame, samples: Int16Array) => void

export interface MobileAudioSubscriber {
  capture: MobileAudioCaptureListener
  route(route: MobileAudioRoute): void
  state(event: MobileAudioStateEvent): void
}

export interface MobileAudioCallOutput {
  append(
    chunk: { format: 'file' | 'pcm16'; audio: string; sampleRate?: number; final?: boolean },
    volume: number,
  ): Promise<{ played: boolean }>
  setVolume(volume: number): Promise<void>
  stop(): Promise<void>
}

/** One opened session of the phone's native audio plugin. Its calls run one after the other. */
export interface MobileAudioPluginSession {
  resumeAfterBroadcastPicker(): Promise<void>
  inspectAudio(base64: string): Promise<{ durationSeconds: number; peaks?: number[] }>
  startClone(cloneId: string, selection: MobileAudioSelection, isCurrent: () => boolean): Promise<void>
  stopClone(cloneId: string, discard: boolean): Promise<{ wavBase64?: string; durationSeconds: number }>
}

/** The page's one owner of phone audio. */
export interface MobileAudioSession {
  session(): Promise<MobileAudioPluginSession>
  setUsage(usage: string, options: MobileAudioSessionOptions | null): Promise<void>
  subscribe(subscriber: MobileAudioSubscriber): () => void
  subscribeClone(listener: (event: NativeCloneEvent) => void): () => void
  sources(phoneLabel: string): Promise<AudioDeviceOption[]>
  previewMicrophone(
    deviceId: string | null,
    signal: AbortSignal,
    onLevel: (level: number) => void,
  ): Promise<void>
  useMicrophone(
    deviceId: string | null,
    record?: AudioOperationRecord,
    listener?: MobileAudioCaptureListener,
    preview?: boolean,
  ): Promise<MobileAudioRoute>
  recoverMicrophone(deviceId: string | null, record?: AudioOperationRecord): Promise<MobileAudioRoute>
  stopMicrophone(record?: AudioOperationRecord, listener?: MobileAudioCaptureListener): Promise<void>
  supportsCallCapture(): Promise<boolean>
  createCallOutput(listener: MobileAudioCaptureListener): MobileAudioCallOutput | null
  recordCallPlayback(record: Record<string, unknown>): Promise<void>
  getPendingOperationDiagnostic(): Record<string, unknown>
}

/** Follows one audio operation of a phone build from its beginning to its end. */
export interface AudioOperationRecord {
  readonly id: number
  readonly action: string
}

export type AudioOperationState = AudioObservationState & { task?: string }

export interface MobilePlayOptions {
  audioDataBase64: string
  volume: number
  playbackRate?: number
  signal?: AbortSignal
  onEnded: () => void
  onFailed?: (code: string) => void
  onProgress?: (positionSeconds: number, state: string) => void
}

export interface MobileTtsPlayback {
  prepare(): Promise<boolean>
  recover(): Promise<boolean>
  play(options: MobilePlayOptions): Promise<boolean>
  setVolume(volume: number): Promise<void>
  pause(): Promise<void>
  resume(): Promise<boolean>
  hasPlayback(): boolean
  readPlaybackPosition(): { source: string; currentTime: number; duration: number } | null
  stop(): Promise<void>
  dispose(): Promise<void>
}

export interface IosAudioSnapshotOptions {
  requestedId?: string | null
  speakerId?: string | null
  track?: MediaStreamTrack
  target?: string
  internalActive?: boolean
  playbackEnabled?: boolean
  playbackSuspended?: boolean
  health?: Record<string, unknown>
  player?: HTMLMediaElement
  panelIndex?: number
}

export interface AndroidStartFailureRecorder {
  recordState(event: MobileAudioStateEvent): void
  attach(error: Error, state: Record<string, unknown>): void
}
