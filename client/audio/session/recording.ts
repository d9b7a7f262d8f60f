/** Starts, pauses, resumes and ends the flow of frames. The sources are open before, and stay open. */
import { isAndroidApp, isApp, isIosApp, isUiForeground } from '@/core/platform'
import type { IdleMicrophone } from '../changes/idleMicrophone'
import type { MicrophoneAcquisitionCoordinator } from '../devices/acquisitionCoordinator'
import type { MacVoiceMic } from '../desktop/macVoiceMic'
import { keyedError } from '../failures'
import type { AudioGraph } from '../graph/audioGraph'
import type { CapturePipeline } from '../graph/pipeline'
import type { WindowsSystemPcmFifo } from '../graph/windowsMix'
import type { LevelMeters } from '../levels/meters'
import {
  isDesktopHarnessAudioStream,
  playDesktopHarnessAudioFixture,
  stopDesktopHarnessAudioPlayback,
} from '../pcm/harnessAudio'
import { iosBroadcastActive } from '../phone/broadcastState'
import type { AndroidStartFailureRecorder } from '../phone/types'
import type { PhoneTaskAudioPort } from '../phone/taskAudio'
import { linkSignals } from '../signals'
import type { SwitchQueue } from '../sources/switchQueue'
import {
  isIosInternalAudio,
  isNativeCaptureActive,
  isWindowsNativeMixActive,
  type CaptureState,
} from '../state'

/**
 * A start that a newer start, resume or stop overtakes rejects, while one aborted through its own
 * signal resolves quietly.
 */
export interface Recording {
  startRecording(signal?: AbortSignal): Promise<void>
  pauseRecording(): void
  resumeRecording(): Promise<void>
  stopRecording(): void
  waitForPendingIosAudioSourceSwitch(): Promise<void>
}

export interface RecordingNeeds {
  coordinator: Pick<MicrophoneAcquisitionCoordinator, 'cancel'>
  graph: Pick<AudioGraph, 'getOrCreateAudioContext'>
  macMic: Pick<MacVoiceMic, 'armMacVoiceMicFirstPcmTimer'>
  meters: Pick<LevelMeters, 'setupCombinedLevelAnalyser'>
  pipeline: Pick<CapturePipeline, 'buildCapturePipeline' | 'disposeCaptureNode'>
  queue: Pick<SwitchQueue, 'whenIdle'>
  startFailures: Pick<AndroidStartFailureRecorder, 'attach'>
  taskAudio: PhoneTaskAudioPort
  windowsPcm: Pick<WindowsSystemPcmFifo, 'clear'>
  idle: Pick<IdleMicrophone, 'restoreMicrophoneAfterConflict'>
}

export function createRecording(state: CaptureState, needs: RecordingNeeds): Recording {
  const { coordinator, graph, macMic, meters, pipeline, taskAudio, windowsPcm } = needs

  /** Every start, resume and stop takes the place of the one before, and aborts what that still does. */
  let attempt = new AbortController()
  // Callers keep the returned signal as proof that they are current: once it is aborted, a newer
  // attempt owns the state. Abort listeners run synchronously, so an older phone attempt drops its
  // task usage before the new one asks for it.
  function beginAttempt(): AbortSignal {
    attempt.abort()
    attempt = new AbortController()
    return attempt.signal
  }

  /** The phone's broadcast extension uploads the sound itself. */
  const isUploadedByExtension = (): boolean => isIosInternalAudio(state) && iosBroadcastActive.value

  /** As when a headset was plugged in just before the press. A phone's session has an order of its own. */
  const isDeviceOpening = (): boolean => state.isSwitchingAudioSource && !isApp()

  function requireReadyDevice(): void {
    if (state.deviceState === 'READY') return
    const error = keyedError('uiText.audioDeviceNotReady', 'audio device is not ready')
    if (isAndroidApp()) {
      needs.startFailures.attach(error, {
        device_state: state.deviceState,
        recording_state: state.recordingState,
        source_type: state.currentSourceType,
        switching: state.isSwitchingAudioSource,
        selecting: state.isSelectingMicrophone,
        native_owner_active: state.nativeOwnerActive,
        needs_resume: state.needsResume,
        microphone: state.microphoneEnabled,
        internal: state.systemEnabled,
        initialized: state.initialized,
        ui_foreground: isUiForeground.value,
      })
    }
    throw error
  }

  /** Frames of the desktop shell's helpers flow as soon as the state says so. */
  function recordNativeDesktop(trigger: 'recording_start' | 'recording_resume'): boolean {
    // Native Windows sound inside a mix is not handled here: without the Mac helper the result is
    // false, and captureUntilCurrent builds a node for it.
    const isWindowsSystem = state.nativeWindowsSystemAudioActive && state.currentSourceType === 'system'
    if (!state.nativeMacVoiceMicActive && !isWindowsSystem) return false
    state.recordingState = 'RECORDING'
    if (state.nativeMacVoiceMicActive) macMic.armMacVoiceMicFirstPcmTimer(trigger)
    return true
  }

  const superseded = (): Error => keyedError('transRecord.audioInitFailed', 'recording superseded')

  /**
   * Builds the capture node for the sources as they are at the end: a device may have come or gone
   * while the node was built, and a node on yesterday's stream would be silent for good.
   */
  async function captureSources(
    trigger: 'recording_start' | 'recording_resume',
    own: AbortSignal,
    signal?: AbortSignal,
  ): Promise<void> {
    // Either signal ends the build, but afterwards only the attempt's own signal is turned into an
    // error, so a caller's abort alone can end without one.
    const linked = linkSignals(own, signal)
    try {
      await captureUntilCurrent(trigger, linked.signal)
    } finally {
      linked.unlink()
    }
    if (own.aborted) throw superseded()
  }

  async function captureUntilCurrent(
    trigger: 'recording_start' | 'recording_resume',
    signal: AbortSignal,
  ): Promise<void> {
    // Each round works on the stream and context found at its start. If a switch replaces stream A
    // with B during the build, the round for A waits for the queue, checks the device and starts
    // over with B, or with a native helper if the switch ended there.
    for (;;) {
      if (recordNativeDesktop(trigger)) return
      const stream = state.activeStream
      if (!stream) throw keyedError('uiText.audioNoActiveStream', 'no stream to record')
      const context = graph.getOrCreateAudioContext(stream)
      const isCurrent = (): boolean => state.activeStream === stream && state.audioContext === context
      if (isWindowsNativeMixActive(state)) windowsPcm.clear()
      try {
        await pipeline.buildCapturePipeline(context, stream, signal)
      } catch (error) {
        // A failure on a stream or context that has since been replaced says nothing about the new
        // ones, so it is dropped, and another round follows unless the signal is aborted.
        if (isCurrent()) throw error
      }
      // Without this, a stop during the build would be overwritten by RECORDING below.
      if (signal.aborted) return
      if (isCurrent()) {
        if (trigger === 'recording_resume') meters.setupCombinedLevelAnalyser(context, stream)
        state.recordingState = 'RECORDING'
        if (isDesktopHarnessAudioStream(stream)) await playDesktopHarnessAudioFixture()
        return
      }
      await needs.queue.whenIdle()
      if (signal.aborted) return
      requireReadyDevice()
    }
  }

  /** The phone's session delivers once the task may use it. An attempt that ends before gives that up. */
  async function recordPhoneMicrophone(own: AbortSignal, signal?: AbortSignal): Promise<void> {
    const linked = linkSignals(own, signal)
    // An abort already past would not call this listener, so the callers check for one just
    // before, with no await in between. After the unlink it can't fire any more, and a later pause
    // or stop drops the usage itself.
    linked.signal.addEventListener('abort', () => taskAudio.dropTaskUsage(), { once: true })
    try {
      await taskAudio.useForTask()
      if (own.aborted) throw superseded()
      if (!linked.signal.aborted) state.recordingState = 'RECORDING'
    } finally {
      linked.unlink()
    }
  }

  async function startCapture(signal?: AbortSignal): Promise<void> {
    // A phone session that is already prepared or retained goes straight to RECORDING. Passing
    // through endRecording first could release the task audio this branch relies on.
    if (
      isAndroidApp() &&
      state.nativeOwnerActive &&
      (taskAudio.isPrepared || state.androidReconnectRetained)
    ) {
      taskAudio.endAndroidReconnectAudioRetention()
      state.recordingState = 'RECORDING'
      return
    }
    // The order matters: endRecording aborts the current attempt, including the one startRecording
    // opened, so the attempt for the capture must begin after it.
    endRecording()
    const own = beginAttempt()
    try {
      // The await keeps a rejection inside this try; returning the bare promise would skip the
      // catch below.
      if (!state.nativeOwnerActive) return await captureSources('recording_start', own, signal)
      await recordPhoneMicrophone(own, signal)
    } catch (error) {
      // An overtaken attempt leaves the state to its successor, because endRecording would abort
      // that one too and set the state to IDLE.
      if (!own.aborted) endRecording()
      throw error
    }
  }

  async function waitForPendingIosAudioSourceSwitch(): Promise<void> {
    if (isIosApp()) await needs.queue.whenIdle()
  }

  async function startRecording(signal?: AbortSignal): Promise<void> {
    if (signal?.aborted) return
    if (isUploadedByExtension()) {
      state.recordingState = 'RECORDING'
      return
    }
    // Opened before the waits, so that a stop during them is noticed further down, although no
    // capture has begun yet.
    const own = beginAttempt()
    await needs.idle.restoreMicrophoneAfterConflict(signal)
    await waitForPendingIosAudioSourceSwitch()
    if (isDeviceOpening()) await needs.queue.whenIdle()
    // The caller's abort is looked at first, so it ends quietly even when the attempt was
    // overtaken as well. Both checks follow the last wait, as either may have happened during it.
    if (signal?.aborted) return
    if (own.aborted) throw superseded()
    requireReadyDevice()
    if (!state.activeStream && !isNativeCaptureActive(state)) {
      throw keyedError('uiText.audioNoActiveStream', 'no stream to record')
    }
    try {
      await startCapture(signal)
    } catch (error) {
      if (signal?.aborted) return
      throw error
    }
  }

  function pauseRecording(): void {
    coordinator.cancel('pause')
    if (state.recordingState !== 'RECORDING') {
      console.warn('[AudioStream] nothing to pause:', state.recordingState)
      return
    }
    if (!isUploadedByExtension()) stopDesktopHarnessAudioPlayback()
    state.recordingState = 'PAUSED'
    taskAudio.dropTaskUsage()
  }

  // Sources without a native owner get a new capture node, a phone session asks for the task usage
  // again, and one retained over an Android reconnect goes straight to RECORDING.
  async function resumeCapture(own: AbortSignal): Promise<void> {
    if (isDeviceOpening()) await needs.queue.whenIdle()
    if (own.aborted) throw superseded()
    requireReadyDevice()
    if (!state.nativeOwnerActive) return await captureSources('recording_resume', own)
    if (!state.androidReconnectRetained) return await recordPhoneMicrophone(own)
    taskAudio.endAndroidReconnectAudioRetention()
    state.recordingState = 'RECORDING'
  }

  async function resumeRecording(): Promise<void> {
    if (isUploadedByExtension()) {
      state.recordingState = 'RECORDING'
      return
    }
    await needs.idle.restoreMicrophoneAfterConflict()
    // Checked after the wait, because a stop may have come during it, and before beginAttempt,
    // because a stray resume must not abort an attempt that is still running.
    if (state.recordingState !== 'PAUSED') {
      console.warn('[AudioStream] nothing to resume:', state.recordingState)
      return
    }
    const own = beginAttempt()
    try {
      await resumeCapture(own)
    } catch (error) {
      // RECORDING may already be set when the harness playback fails, so the state is put back and
      // a resume can be tried again.
      if (!own.aborted) state.recordingState = 'PAUSED'
      throw error
    }
  }

  /** False when there was nothing to end. */
  function endRecording(): boolean {
    attempt.abort()
    coordinator.cancel('stop')
    if (isIosApp() && state.systemEnabled) {
      state.volume = 0
      state.microphoneVolume = 0
      state.systemVolume = 0
      state.systemAudioDetected = false
    }
    pipeline.disposeCaptureNode()
    stopDesktopHarnessAudioPlayback()
    // Read before the state changes, since it chooses the branch below: RECORDING or PAUSED gives
    // up the task usage, IDLE releases the Android audio unless a reconnect retains it. A phone
    // start still waiting counts as IDLE; the abort above drops its usage.
    const wasActive = state.recordingState !== 'IDLE'
    state.recordingState = 'IDLE'
    if (wasActive) taskAudio.dropTaskUsage()
    else if (!state.androidReconnectRetained) taskAudio.releaseAndroidTaskAudio()
    return wasActive
  }

  return {
    waitForPendingIosAudioSourceSwitch,
    startRecording,
    pauseRecording,
    resumeRecording,
    stopRecording() {
      if (!endRecording()) console.warn('[AudioStream] nothing to stop')
    },
  }
}
