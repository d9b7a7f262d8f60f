/** Records the sample from which a voice is cloned. Every way out of a recording goes through `release`. */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { phoneAudioPort } from '@/audio'
import { localRecordingsPort } from '@/realtime/task'
import { fieldsOf } from '@shared/util/record'
import { formatSampleTime } from '../bars'
import { canCaptureInBrowser, startBrowserCapture } from './browserCapture'
import { type Capture, type CaptureOptions, reportCapture } from './capture'
import { createLevelBars } from './levelBars'
import { startNativeCapture } from './nativeCapture'
import { createSamplePlayback } from './samplePlayback'

export type VoiceCloneRecorderError =
  | ''
  | 'unsupported'
  | 'permission_denied'
  | 'input_unavailable'
  | 'playback_failed'

/**
 * The length limit is checked on these ticks too, so a recording can run slightly past it before
 * it is stopped.
 */
const CLOCK_INTERVAL_MS = 200

/**
 * Browsers name a refused microphone by the exception's name; the other form carries a code.
 */
function isRefusal(failure: unknown): boolean {
  const { name, code } = fieldsOf(failure)
  return name === 'NotAllowedError' || code === 'permission_denied'
}

/**
 * Moves between idle, recording and recorded. Starting resets whatever was there, stopping turns
 * the capture into a blob with an object URL, and a reset from any state leads back to idle. Each
 * attempt has its own abort signal, by which steps resuming after an await learn that they are
 * outdated.
 */
export function useVoiceCloneRecorder(maxSeconds = 60) {
  const state = ref<'idle' | 'recording' | 'recorded'>('idle')
  const error = ref<VoiceCloneRecorderError>('')
  /** Why the last recording did not start, in the words of the platform. */
  const startFailure = shallowRef<unknown>()
  const durationMs = ref(0)
  const volumeLevel = ref(0)
  const recordedBlob = shallowRef<Blob>()
  const audioUrl = ref('')
  const { add: addLevel, clear: clearBars, ...bars } = createLevelBars(maxSeconds * 1000)
  const playback = createSamplePlayback({
    audioUrl,
    lengthMs: durationMs,
    onFailed: () => (error.value = 'playback_failed'),
  })
  /** From the press on Start until the microphone is closed. */
  let attempt: { controller: AbortController; capture?: Capture; stopping?: Promise<boolean> } | undefined
  let clock: ReturnType<typeof setInterval> | undefined

  // Can be called at any time: without an attempt it only clears the clock and the level. Aborting
  // also ends a start or stop that is still waiting, as both check the signal when they resume.
  function release(): void {
    clearInterval(clock)
    volumeLevel.value = 0
    if (!attempt) return
    attempt.controller.abort()
    attempt = undefined
    localRecordingsPort.releaseClone()
  }

  // Playback is stopped before its URL is revoked. The error is written here so that a plain reset
  // clears the previous one, while a failing caller leaves its own.
  function reset(failure: VoiceCloneRecorderError = ''): void {
    release()
    playback.stopPlayback()
    // An object URL keeps its blob in memory until it is revoked.
    if (audioUrl.value) URL.revokeObjectURL(audioUrl.value)
    audioUrl.value = ''
    recordedBlob.value = undefined
    durationMs.value = 0
    clearBars()
    state.value = 'idle'
    error.value = failure
  }

  async function openCapture(deviceId: string | null, signal: AbortSignal): Promise<Capture> {
    await localRecordingsPort.claimClone()
    // The recording may have been discarded while the claim was pending; the microphone must not
    // be opened then.
    signal.throwIfAborted()
    reportCapture('clone_begin', { requestedId: deviceId })
    const options: CaptureOptions = {
      deviceId,
      signal,
      onLost: () => reset('input_unavailable'),
      onLevel(level, elapsedMs) {
        volumeLevel.value = level
        addLevel(level, elapsedMs)
      },
    }
    const phone = phoneAudioPort.getMobileAudioSession()
    return phone ? startNativeCapture(phone, options) : startBrowserCapture(options)
  }

  function startClock(): void {
    // A monotonic clock, so that a change of the system time does not distort the length. This
    // count is provisional: the finished sample brings its own duration.
    const startedAt = performance.now()
    clock = setInterval(() => {
      durationMs.value = performance.now() - startedAt
      // With the default of 60 seconds, the first tick at or above 60,000 ms stops the recording
      // and keeps it as a sample.
      if (durationMs.value >= maxSeconds * 1000) void stopRecording()
    }, CLOCK_INTERVAL_MS)
  }

  async function startRecording(deviceId: string | null = null): Promise<boolean> {
    // A second press opens no second capture. It answers true when recording is under way and
    // false while the microphone is still being opened.
    if (attempt) return state.value === 'recording'
    const isSupported = phoneAudioPort.getMobileAudioSession() !== null || canCaptureInBrowser()
    reset(isSupported ? '' : 'unsupported')
    if (!isSupported) return false
    const controller = new AbortController()
    // Set before the first await, so that a second press already finds the attempt.
    attempt = { controller }
    try {
      const capture = await openCapture(deviceId, controller.signal)
      controller.signal.throwIfAborted()
      // From here on `stopRecording` has something to stop; before this it answers false.
      attempt = { controller, capture }
      state.value = 'recording'
      startClock()
      return true
    } catch (failure) {
      // Whoever aborted has already reset the state, and a newer attempt may be using it, so
      // nothing is written here.
      if (controller.signal.aborted) return false
      reportCapture('clone_failed', { requestedId: deviceId })
      console.warn('[VoiceCloneRecorder] start recording failed:', failure)
      startFailure.value = failure
      // The reset leaves `startFailure` alone, so the platform's reason stays available next to
      // the error.
      reset(isRefusal(failure) ? 'permission_denied' : 'input_unavailable')
      return false
    }
  }

  async function keepSample(capture: Capture, signal: AbortSignal): Promise<boolean> {
    // Holds the displayed duration still while the capture is being finished.
    clearInterval(clock)
    try {
      const sample = await capture.stop()
      // A discard during the wait must not bring the sample back.
      signal.throwIfAborted()
      // This aborts the same signal, so it has to come after the check above.
      release()
      recordedBlob.value = sample.blob
      audioUrl.value = URL.createObjectURL(sample.blob)
      durationMs.value = sample.durationMs
      state.value = 'recorded'
      return true
    } catch (failure) {
      if (signal.aborted) return false
      console.warn('[VoiceCloneRecorder] stop recording failed:', failure)
      reset('input_unavailable')
      return false
    }
  }

  async function stopRecording(): Promise<boolean> {
    if (!attempt?.capture) return false
    // The clock and the user may both ask for a stop; they get the same promise, and the capture
    // is stopped once.
    return (attempt.stopping ??= keepSample(attempt.capture, attempt.controller.signal))
  }

  onScopeDispose(() => reset())

  return {
    state,
    error,
    startFailure,
    durationMs,
    formattedDuration: computed(() => formatSampleTime(durationMs.value)),
    volumeLevel,
    recordedBlob,
    audioUrl,
    ...bars,
    ...playback,
    startRecording,
    stopRecording,
    discardRecording: (): void => reset(),
  }
}

export type VoiceCloneRecorder = ReturnType<typeof useVoiceCloneRecorder>
