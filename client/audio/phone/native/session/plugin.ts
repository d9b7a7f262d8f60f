/** The phone's native audio plugin, as this client uses it. */
import type { PhoneListenerHandle } from '@/core/platform'
import type {
  MobileAudioRoute,
  MobileAudioSelection,
  MobileAudioSessionOptions,
  MobileAudioStateEvent,
  MobileCallAudioChunk,
  NativeCloneEvent,
  NativeDeviceList,
  NativePlaybackEvent,
} from '../../types'

/** A flag counts only when it is exactly true. */
export interface MobileAudioCapabilities {
  /**
   * Must equal the version that this client speaks. A phone that gives none is refused.
   */
  protocolVersion?: number
  /**
   * When true, setSessionOptions has to exist, or the session doesn't open.
   */
  sessionOptions?: boolean
  /**
   * Has an effect only together with sessionOptions.
   */
  backgroundWebView?: boolean
  audioDiagnostics?: boolean
  playbackProgressControl?: boolean
  callStreamPlayback?: boolean
  callPlaybackDiagnostics?: boolean
  /**
   * Decides at opening whether the binary channel is bound, and then each start asks for binary
   * frames.
   */
  binaryPcm?: boolean
}

type Listening = Promise<PhoneListenerHandle>

interface PlaybackId {
  playbackId: string
}

/**
 * Methods marked optional may be absent from a phone, so callers have to check for them even when
 * a flag is set.
 */
export interface MobileAudioPlugin {
  getCapabilities(options?: { diagnostics: true }): Promise<MobileAudioCapabilities>
  /**
   * These payloads are unknown on purpose: frames are checked field by field before use.
   */
  addListener(event: 'capture' | 'diagnostic', listener: (payload: unknown) => void): Listening
  addListener(event: 'route', listener: (route: MobileAudioRoute) => void): Listening
  addListener(event: 'state', listener: (event: MobileAudioStateEvent) => void): Listening
  addListener(event: 'playback', listener: (event: NativePlaybackEvent) => void): Listening
  addListener(event: 'clone', listener: (event: NativeCloneEvent) => void): Listening
  setSessionOptions?(options: MobileAudioSessionOptions): Promise<unknown>
  startCapture(options: {
    /**
     * Chosen by this side, which can therefore tell the frames of a capture before its start is
     * answered.
     */
    captureId: string
    selection: MobileAudioSelection
    sampleRate: number
    /**
     * True or left out, not false. The same holds for binaryPcm.
     */
    previewOnly?: true
    binaryPcm?: true
  }): Promise<MobileAudioRoute>
  selectDevice(options: { selection: MobileAudioSelection }): Promise<MobileAudioRoute>
  /** "*" stops every capture. */
  stopCapture(options: { captureId: string }): Promise<unknown>
  /**
   * Both values go back just as they came, even from a broken frame, so they can be anything.
   */
  acknowledgeCapture(options: { captureId: unknown; sequence: unknown }): Promise<unknown>
  getDevices(): Promise<NativeDeviceList>
  inspectAudio(options: { audioDataBase64: string }): Promise<{ durationSeconds: number; peaks?: number[] }>
  startClone(options: { cloneId: string; selection: MobileAudioSelection }): Promise<unknown>
  stopClone(options: {
    cloneId: string
    discard: boolean
  }): Promise<{ wavBase64?: string; durationSeconds: number }>
  play(
    options: PlaybackId & {
      audioDataBase64: string
      volume: number
      rate: number
      /**
       * Sent only to phones with playbackProgressControl.
       */
      progressEvents?: boolean
      progressIntervalMs?: number
    },
  ): Promise<unknown>
  pausePlayback(options: PlaybackId): Promise<unknown>
  resumePlayback(options: PlaybackId): Promise<unknown>
  stopPlayback(options: PlaybackId): Promise<unknown>
  setPlaybackOptions(options: PlaybackId & { volume: number; rate: number }): Promise<unknown>
  resumeAfterBroadcastPicker(): Promise<unknown>
  /**
   * Called once while closing, when the queue is empty and the listeners are still in place.
   */
  release(): Promise<unknown>
  appendCallAudio?(
    options: MobileCallAudioChunk & { captureId: string; stream: number; volume: number },
  ): Promise<{ played: boolean }>
  /**
   * Carries either a new volume or the end of the stream, in one call not both.
   */
  controlCallAudio?(
    options: { captureId: string; stream: number } & ({ volume: number } | { stop: true }),
  ): Promise<unknown>
  recordCallPlayback?(record: Record<string, unknown>): Promise<unknown>
  getDiagnostics?(): Promise<Record<string, unknown>>
}
