/**
 * A sound source without devices. While it captures, somebody counts aloud: the first sample of each
 * frame is the next number. A pause silences the page's listener, but a port that was handed to the
 * worker goes on, as the real one does.
 */
import { computed, reactive, ref } from 'vue'
import type { AudioFrameListener, AudioRecordingState, RealtimePcmCaptureMode } from '@/audio'
import { coreTransWorkerTransport } from '../../line'

const FRAME_SAMPLES = 2048

/** The page's end of the port between worklet and worker. */
export class FakePort extends EventTarget {
  isClosed = false
  start(): void {}
  postMessage(): void {}
  close(): void {
    this.isClosed = true
  }
}

export class FakeMicrophone {
  readonly state = ref<AudioRecordingState>('IDLE')
  readonly deviceState = ref('READY')
  listener: AudioFrameListener | null = null
  mode: RealtimePcmCaptureMode = 'legacy'
  spoken = 0
  /** Called with every number as it is said. */
  onSpeech: (mark: number) => void = () => {}
  /** How long a device takes to open; a failure when it can't. */
  open: () => Promise<void> = async () => {}
  frameMs = 128
  /** Keeps the microphone of a lost line for the next one. */
  isAndroid = false
  isKept = false

  private port: { id: number; port: FakePort } | null = null
  private timer: ReturnType<typeof setInterval> | undefined

  get isCapturing(): boolean {
    return this.timer !== undefined
  }

  speak(): void {
    this.spoken += 1
    this.onSpeech(this.spoken)
    const frame = new Int16Array(FRAME_SAMPLES)
    frame[0] = this.spoken
    const captureAudioTimeMs = this.spoken * this.frameMs
    if (this.port) {
      const data = { type: 'pcm', sequence: this.spoken, captureAudioTimeMs, pcm: frame.buffer }
      this.port.port.dispatchEvent(new MessageEvent('message', { data }))
    } else if (this.state.value === 'RECORDING') {
      this.listener?.(frame, {
        source: 'web_audio',
        captureMode: this.mode,
        captureSequence: this.spoken,
        captureAudioTimeMs,
        callbackAtMs: performance.now(),
        audioContextState: 'running',
      })
    }
  }

  /** What the `audioStream` store offers to a task. */
  readonly store = reactive(this.members())

  private members() {
    return {
      getRecordingState: computed(() => this.state.value),
      getDeviceState: computed(() => this.deviceState.value),
      getAudioState: computed(() => ({ microphoneEnabled: true, systemEnabled: false })),
      startRecording: async () => {
        await this.open()
        this.connect()
        this.state.value = 'RECORDING'
      },
      resumeRecording: async () => {
        if (this.state.value !== 'PAUSED') return
        await this.open()
        if (this.state.value === 'PAUSED') this.state.value = 'RECORDING'
      },
      pauseRecording: () => {
        if (this.state.value === 'RECORDING') this.state.value = 'PAUSED'
      },
      stopRecording: () => {
        this.disconnect()
        this.state.value = 'IDLE'
      },
      setAudioDataListener: (listener: AudioFrameListener | null) => {
        this.listener = listener
      },
      setRealtimePcmCaptureMode: (mode: RealtimePcmCaptureMode) => {
        if (this.state.value !== 'IDLE') return false
        this.mode = mode
        return true
      },
      getRealtimePcmCaptureMode: () => this.mode,
      setRealtimePcmCaptureObservationListener: () => {},
      setRealtimePcmCaptureErrorListener: (listener: ((error: Error) => void) | null) => {
        this.onFailure = listener ?? (() => {})
      },
      validateAudioResourceForRecording: () => this.validate(),
      whenInitialized: async () => {},
      forceReinitializeAudioStream: async () => true,
      attemptAudioContextRecovery: async () => false,
      waitForPendingIosAudioSourceSwitch: async () => {},
      recoverInterruptedMobileCapture: async () => {},
      prepareAndroidTaskAudio: async () => true,
      releaseAndroidTaskAudio: () => {},
      retainAndroidTaskAudioForReconnect: () =>
        (this.isKept = this.isAndroid && this.state.value === 'RECORDING'),
      isAndroidReconnectAudioRetained: () => this.isKept,
      endAndroidReconnectAudioRetention: () => void (this.isKept = false),
      audioObservationState: () => ({}),
      beginWebAudioResumeEvidence: () => ({ context: 0, finish: () => {} }),
    }
  }

  onFailure: (error: Error) => void = () => {}
  /** Throws while there is nothing to record. */
  validate: () => void = () => {}

  private connect(): void {
    this.disconnect()
    this.timer = setInterval(() => this.speak(), this.frameMs)
    if (this.mode !== 'stable_v1') return
    const port = new FakePort()
    const id = coreTransWorkerTransport.attachAudioWorkletPort(port as unknown as MessagePort)
    this.port = id === null ? null : { id, port }
  }

  private disconnect(): void {
    clearInterval(this.timer)
    this.timer = undefined
    if (this.port) coreTransWorkerTransport.detachAudioWorkletPort(this.port.id)
    this.port = null
  }
}
