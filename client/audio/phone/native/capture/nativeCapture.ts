/** Follows the phone's native microphone: its frames, its routes, and its interruptions. */
import { answerOr } from '@shared/util/time'
import { useUiStore } from '@/core/ui'
import { isAndroidApp, isIosApp, isUiForeground } from '@/core/platform'
import { localisedError } from '../../../failures'
import { dispatchAudioConflict } from '../../../health/conflict'
import { isNativeMicrophoneSettled, observeAudio, type CaptureState } from '../../../state'
import { mobileAudioSelectionToDeviceId } from '../../deviceIds'
import { beginAudioOperation, finishAudioOperation } from '../../observedOperation'
import { phoneAudioPort } from '../../port'
import type {
  AudioOperationRecord,
  MobileAudioCaptureFrame,
  MobileAudioRoute,
  MobileAudioStateEvent,
} from '../../types'
import type { NativeCapture, NativeCaptureNeeds } from '../../nativeCapture'

/** Frames come eight times a second; a headset that is being switched may pause for a moment. */
const SILENCE_MS = 1000
const NEEDS_RESUME = 'interruption_requires_resume'
/**
 * These ask for the user on an iPhone only, in addition to the code above.
 */
const IOS_NEEDS_RESUME = ['route_recovery_failed', 'media_services_reset_failed']

/**
 * Holds at most one subscription to the phone's session. What the events mean is written into the
 * shared capture state, which also decides whether a frame or a failure counts.
 */
export function createNativeCapture(state: CaptureState, needs: NativeCaptureNeeds): NativeCapture {
  const { history, lists, startFailures } = needs
  const { listeners } = needs.pipeline
  let unsubscribe: (() => void) | null = null
  // Those who wait for a sign of sound. Each is told once, by the next frame.
  const onNextFrame = new Set<(isHeard: true) => void>()

  function receiveFrame(frame: MobileAudioCaptureFrame, samples: Int16Array): void {
    // Comes before the checks of ownership, so that `hearsMicrophone` gets its answer even while
    // frames are not being used.
    for (const tell of onNextFrame) tell(true)
    onNextFrame.clear()
    if (!state.microphoneEnabled || !state.nativeOwnerActive) return
    // On an iPhone an arriving frame proves that the capture runs again, so the outstanding resume
    // is settled without the user.
    if (isIosApp() && state.needsResume) becomeReady()
    // The shown volume is left alone in the background, while the history below gets its samples
    // either way.
    if (isUiForeground.value) {
      state.volume = frame.level
      state.microphoneVolume = frame.level
    }
    history.recordVolumeSample('combined', frame.level)
    history.recordVolumeSample('microphone', frame.level)
    // Levels and history go on while recording is paused; only the samples are held back from the
    // listeners.
    if (state.recordingState !== 'RECORDING') return
    const meta = {
      source: 'native_mobile_mic',
      captureMode: state.captureMode,
      captureSequence: frame.sequence,
      captureAudioTimeMs: frame.capturedAt,
      callbackAtMs: performance.now(),
      audioContextState: null,
    } as const
    listeners.observation?.(samples, meta)
    listeners.data?.(samples, meta)
  }

  function receiveRoute({ inputs, selection }: MobileAudioRoute): void {
    state.currentActualDeviceName = inputs?.[0]?.name ?? null
    // During a switch or a selection the reported route must not overwrite the chosen id.
    const isSettled = !state.isSwitchingAudioSource && !state.isSelectingMicrophone
    // Where the phone moves by itself is nobody's choice.
    if (selection && state.microphoneEnabled && isSettled) {
      state.currentMicrophoneId = mobileAudioSelectionToDeviceId(selection)
    }
    // Not awaited: the route counts even if the list cannot be refreshed.
    lists.getMicrophoneSources().catch((error: unknown) => {
      console.debug('[AudioStream] microphones were not refreshed:', error)
    })
  }

  function becomeReady(): void {
    state.needsResume = false
    state.deviceState = 'READY'
  }

  // Interruptions on an iPhone are sorted out first and may use up the event. A `ready` does not
  // settle an outstanding resume there; a frame or a successful recovery does.
  function receiveState(event: MobileAudioStateEvent): void {
    if (isAndroidApp()) startFailures.recordState(event)
    if (isIosApp() && isHandledAsInterruption(event)) return
    if (event.state === 'failed') receiveFailure(event.errorCode)
    if (event.state === 'ready' && state.microphoneEnabled && !(isIosApp() && state.needsResume)) {
      becomeReady()
      if (event.errorCode === 'bluetooth_recovery_fallback') useUiStore().showBluetoothRecoveryModal = true
    }
  }

  /** An iPhone numbers its interruptions; only the end of the remembered one counts. */
  function isHandledAsInterruption({
    state: phase,
    errorCode,
    interruptionId,
  }: MobileAudioStateEvent): boolean {
    // An event without a number is swallowed while a numbered interruption is pending, and
    // otherwise treated like any other.
    if (!interruptionId) return state.pendingInterruptionId !== null
    if (phase === 'interrupted') {
      // An interruption before the microphone has settled is used up without changing anything.
      if (!isNativeMicrophoneSettled(state)) return true
      state.needsResume = true
      // The first number is kept: if `b` follows `a`, the end of `a` is still the one awaited.
      // Without a recording no number is remembered, and the device goes into the error state at
      // once.
      if (state.recordingState === 'RECORDING') state.pendingInterruptionId ??= interruptionId
      else state.deviceState = 'ERROR'
      return true
    }
    if (interruptionId !== state.pendingInterruptionId) return true
    state.pendingInterruptionId = null
    // Any other matching end goes on to the usual handling of failed and ready, with the resume
    // still outstanding.
    if (errorCode !== 'interruption_timeout') return false
    state.needsResume = true
    state.deviceState = 'ERROR'
    dispatchAudioConflict('audio_input_interrupted_timeout')
    return true
  }

  function receiveFailure(errorCode: string | undefined): void {
    state.deviceState = 'ERROR'
    const needsUser = errorCode === NEEDS_RESUME || (isIosApp() && IOS_NEEDS_RESUME.includes(errorCode ?? ''))
    // Each failure sets the error state, but a conflict is announced only if the user is needed,
    // was not asked already, and the native microphone is in use.
    if (!needsUser || state.needsResume || !state.microphoneEnabled || !state.nativeOwnerActive) return
    state.needsResume = true
    dispatchAudioConflict()
  }

  // Does nothing unless a resume is outstanding and the microphone is ours. A record that is
  // passed in belongs to the caller, who also has to finish it.
  async function recoverInterruptedMobileCapture(given?: AudioOperationRecord): Promise<void> {
    const session = phoneAudioPort.getMobileAudioSession()
    const ownsMicrophone = (): boolean =>
      state.microphoneEnabled && state.nativeOwnerActive && !state.systemEnabled
    if (!session || !state.needsResume || !ownsMicrophone()) return

    const record = given ?? beginAudioOperation('interruption_resume', observeAudio(state))
    let failure: unknown
    try {
      await session.recoverMicrophone(state.currentMicrophoneId, record)
      // Ownership may have changed while the phone was busy. Thrown inside the `try`, this gets
      // the same text for the user, and the resume stays outstanding.
      if (!ownsMicrophone()) throw new Error('capture_owner_released')
      becomeReady()
    } catch (error) {
      failure = localisedError('audioSource.nativeCaptureFailed', error)
      throw failure
    } finally {
      // Runs after the state was updated, so the record ends with what came of the attempt. An
      // undefined failure stands for success.
      if (!given) finishAudioOperation(record, observeAudio(state), failure)
    }
  }

  return {
    subscribeNativeMobileCapture() {
      const session = phoneAudioPort.getMobileAudioSession()
      // A second call keeps the subscription there is. Without a session nothing is stored, so a
      // later call can still subscribe.
      unsubscribe ??=
        session?.subscribe({ capture: receiveFrame, route: receiveRoute, state: receiveState }) ?? null
      return session
    },
    unsubscribeNativeMobileCapture() {
      unsubscribe?.()
      unsubscribe = null
    },
    // True with the next frame, or false after a second without one. A waiter that gave up stays
    // in the set until a frame comes, and telling it then has no effect.
    hearsMicrophone: () =>
      answerOr(SILENCE_MS, new Promise<boolean>((resolve) => onNextFrame.add(resolve)), false),
    recoverInterruptedMobileCapture,
  }
}
