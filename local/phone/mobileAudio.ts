/*
 * Plays a phone's microphone, loudspeaker and voice clone recorder for a test. Starting a capture
 * stores its options, and each frame that the test speaks is numbered and sent under that
 * capture's id, either as a binary message through the channel or as a `capture` event with base64
 * samples. Stopping the capture clears it, and speaking then does nothing. The other calls are
 * logged and answered with fixed values or with fields that a test may change beforehand.
 */
import { encodeBinaryMessage, type FakeBinaryChannel } from './binaryChannel'
import { FakePlugin } from './fakePlugin'

export const FRAME_SAMPLES = 2048

type Selection = { kind: 'system' } | { kind: 'phone' } | { kind: 'device'; id: string }

interface Capture {
  captureId: string
  selection: Selection
  sampleRate: number
  /**
   * Optional flags can be `true` or absent, so a caller leaves them out instead of passing
   * `false`.
   */
  previewOnly?: true
  binaryPcm?: true
}

export interface MobileAudioEvents {
  capture: unknown
  route: { revision: number; selection?: Selection; inputs?: { name: string }[] }
  state: {
    state: 'interrupted' | 'ready' | 'failed'
    errorCode?: string
    interruptionId?: string
    captureId?: string
  }
  playback: {
    playbackId: string
    state: string
    positionSeconds: number
    durationSeconds: number
    errorCode?: string
  }
  clone: { cloneId: string; state: string; level: number; durationSeconds: number }
  diagnostic: unknown
}

/** A phone's microphone and loudspeaker. It is silent until a test speaks. */
export class FakeMobileAudio extends FakePlugin<MobileAudioEvents> {
  capabilities: Record<string, unknown> = {
    protocolVersion: 1,
    sessionOptions: true,
    backgroundWebView: true,
    audioDiagnostics: true,
    playbackProgressControl: true,
    callStreamPlayback: true,
    callPlaybackDiagnostics: true,
  }
  devices = [
    { id: 'built-in', kind: 'phone', name: 'iPhone Microphone' },
    { id: '7', kind: 'bluetooth', name: 'Buds' },
  ]
  /**
   * Read when getDevices replies, so a change made while that call is held still shows in its
   * answer.
   */
  canPreviewMicrophone = true
  capture: Capture | null = null
  private sequence = 0

  /**
   * Without a channel, frames of a binary capture go nowhere; captures that use events work as
   * usual.
   */
  constructor(private readonly channel: FakeBinaryChannel | null = null) {
    super()
  }

  /** One frame whose samples all have this value. */
  speak(value: number, fields: Record<string, unknown> = {}): void {
    if (!this.capture) return
    const { captureId, binaryPcm } = this.capture
    const samples = new Int16Array(FRAME_SAMPLES).fill(value)
    // A frame of 2048 samples at 16,000 a second lasts 128 ms, so capturedAt counts from the
    // capture's start: frame 0 has 0, frame 3 has 384.
    const frame = { captureId, sequence: this.sequence, capturedAt: this.sequence * 128, level: 20 }
    this.sequence += 1
    // `fields` has no effect on this path; it can override values of the event form alone. The
    // sequence has already moved on, even if there is no channel to deliver to.
    if (binaryPcm) return this.channel?.deliver(encodeBinaryMessage({ ...frame, frames: [samples] }))
    const pcmBase64 = btoa(String.fromCharCode(...new Uint8Array(samples.buffer)))
    this.emit('capture', { ...frame, sampleRate: 16_000, channels: 1, pcmBase64, ...fields })
  }

  getCapabilities = (options?: object) => this.answer('getCapabilities', options, () => this.capabilities)
  /**
   * Optional in its type, so a test can delete it to play a phone that lacks the call.
   */
  setSessionOptions? = (options: { mode: 'duplex' | 'playback'; backgroundAllowed: boolean }) =>
    this.answer('setSessionOptions', options, () => undefined)

  startCapture(options: Capture) {
    return this.answer('startCapture', options, () => {
      // Runs after any hold and not at all when the call is refused, so a failed start leaves the
      // former capture and its numbering in place.
      this.capture = options
      this.sequence = 0
      return this.describeRoute(options.selection)
    })
  }

  selectDevice(options: { selection: Selection }) {
    // Answers with the route for the new selection but leaves the stored capture as it is: its id
    // and sequence continue.
    return this.answer('selectDevice', options, () => this.describeRoute(options.selection))
  }

  stopCapture(options: { captureId: string }) {
    return this.answer('stopCapture', options, () => {
      // `*` stops whatever runs. Another id must match the current capture, so a late stop for an
      // old capture does not end its successor.
      if (options.captureId === '*' || options.captureId === this.capture?.captureId) this.capture = null
    })
  }

  acknowledgeCapture = (options: { captureId: unknown; sequence: unknown }) =>
    this.answer('acknowledgeCapture', options, () => undefined)
  getDevices = () =>
    this.answer('getDevices', undefined, () => ({
      devices: this.devices,
      canPreviewMicrophone: this.canPreviewMicrophone,
    }))
  inspectAudio = (options: { audioDataBase64: string }) =>
    this.answer('inspectAudio', options, () => ({ durationSeconds: 2, peaks: [1, 2] }))
  startClone = (options: { cloneId: string }) => this.answer('startClone', options, () => undefined)
  /**
   * A discarded clone comes back without audio, though its duration is still given.
   */
  stopClone = (options: { cloneId: string; discard: boolean }) =>
    this.answer('stopClone', options, () => ({
      wavBase64: options.discard ? undefined : 'UklGRg==',
      durationSeconds: 3,
    }))
  play = (options: { playbackId: string }) => this.answer('play', options, () => undefined)
  pausePlayback = (options: { playbackId: string }) => this.answer('pausePlayback', options, () => undefined)
  resumePlayback = (options: { playbackId: string }) =>
    this.answer('resumePlayback', options, () => undefined)
  stopPlayback = (options: { playbackId: string }) => this.answer('stopPlayback', options, () => undefined)
  setPlaybackOptions = (options: { playbackId: string }) =>
    this.answer('setPlaybackOptions', options, () => undefined)
  resumeAfterBroadcastPicker = () => this.answer('resumeAfterBroadcastPicker', undefined, () => undefined)
  release = () => this.answer('release', undefined, () => undefined)
  appendCallAudio = (options: object) => this.answer('appendCallAudio', options, () => ({ played: true }))
  controlCallAudio = (options: object) => this.answer('controlCallAudio', options, () => undefined)
  recordCallPlayback = (options: object) => this.answer('recordCallPlayback', options, () => undefined)
  getDiagnostics = () =>
    this.answer('getDiagnostics', undefined, (): Record<string, unknown> => ({ focused: true, sdk: 34 }))

  private describeRoute(selection: Selection) {
    // `system` and `phone` both resolve to the built-in microphone. Device `7` gives the name
    // Buds, and an id missing from `devices` is used as its own name.
    const id = selection.kind === 'device' ? selection.id : 'built-in'
    return { selection, inputs: [{ name: this.devices.find((device) => device.id === id)?.name ?? id }] }
  }
}
