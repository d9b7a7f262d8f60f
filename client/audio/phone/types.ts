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

/** One piece of a call's sound: raw samples, or a whole encoded file. */
export interface MobileCallAudioChunk {
  format: 'file' | 'pcm16'
  audio: string
  sampleRate?: number
  final?: boolean
}

export interface MobileAudioCallOutput {
  append(chunk: MobileCallAudioChunk, volume: number): Promise<{ played: boolean }>
  setVolume(volume: number): Promise<void>
  stop(): Promise<void>
}

export interface NativeDevice {
  id: string
  /** "phone" is the built-in microphone. */
  kind: string
  name: string
}

export interface NativeDeviceList {
  devices: NativeDevice[]
  canPreviewMicrophone?: boolean
}

export interface NativePlaybackEvent {
  playbackId: string
  /** "playing", "completed", "cancelled", "failed" and others. */
  state: string
  positionSeconds: number
  durationSeconds: number
  errorCode?: string
}

export interface NativePlayOptions {
  audioDataBase64: string
  volume: number
  rate: number
  onEvent: (event: NativePlaybackEvent) => void
  progressEvents?: boolean
  progressIntervalMs?: number
}

export interface StartCaptureOptions {
  record?: AudioOperationRecord
  /** Only the level is wanted. */
  preview?: boolean
}

/** One opened session of the phone's native audio plugin. Its calls run one after the other. */
export interface MobileAudioPluginSession {
  /** The page goes on running, and may play and capture, while the app is in the background. */
  readonly supportsBackgroundWebView: boolean
  setSessionOptions(options: MobileAudioSessionOptions): Promise<void>
  /** Capture goes on after the system's broadcast picker was used or given up. */
  resumeAfterBroadcastPicker(): Promise<void>
  getDevices(): Promise<NativeDeviceList>
  inspectAudio(base64: string): Promise<{ durationSeconds: number; peaks?: number[] }>
  startClone(cloneId: string, selection: MobileAudioSelection, isCurrent: () => boolean): Promise<void>
  stopClone(cloneId: string, discard: boolean): Promise<{ wavBase64?: string; durationSeconds: number }>
  selectDevice(selection: MobileAudioSelection, record?: AudioOperationRecord): Promise<MobileAudioRoute>
  startCapture(selection: MobileAudioSelection, options?: StartCaptureOptions): Promise<MobileAudioRoute>
  /** Frames stop and waiting starts fail at once; the plugin is told when its turn comes. */
  stopCapture(record?: AudioOperationRecord): Promise<void>
  /** Answers the id of the playback. */
  play(options: NativePlayOptions): Promise<string>
  pausePlayback(playbackId: string): Promise<void>
  resumePlayback(playbackId: string): Promise<void>
  stopPlayback(playbackId: string): Promise<void>
  setPlaybackOptions(playbackId: string, options: { volume: number; rate: number }): Promise<void>
  /** Sound of a call, bound to the capture that runs now; null where the shell can't play it. */
  createCallOutput(): MobileAudioCallOutput | null
  recordCallPlayback(record: Record<string, unknown>): Promise<void>
  getPendingOperationDiagnostic(): Record<string, unknown>
  close(): Promise<void>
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

/** Reports operations and the native calls made for them. Nothing in here ever throws to its callers. */
export interface AudioOperationRecorder {
  begin(name: string, state: AudioOperationState): AudioOperationRecord | undefined
  /** The operation waits for this native call. */
  phase(record: AudioOperationRecord | undefined, method: string, phase: 'queued' | 'invoked'): void
  native(record: AudioOperationRecord | undefined, call: NativeCallOutcome): void
  finish(record: AudioOperationRecord | undefined, state: AudioOperationState, failure?: unknown): void
  /** Events that the shell sends by itself. */
  system(event: unknown): void
  resetObservation(): void
}

export interface NativeCallOutcome {
  method: string
  queueMs: number
  runMs: number
  /** What the plugin answered, or the error that it failed with. */
  answer: unknown
  failed: boolean
}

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
