/*
 * Receives PCM chunks of Windows system audio from the shell's helper, keeps the shared capture
 * state and volume history up to date, and passes the samples on. Alone, the helper feeds the
 * pipeline directly; in a native mix its samples wait in a FIFO for the microphone's frames.
 * Starting first clears what an earlier run left, then subscribes, then launches the helper. When
 * the helper dies unexpectedly, the handlers given through onLost bring in another route, so
 * onLost has to be called before that can work.
 */
import type { NativeCaptureStoppedEvent, NativePcmChunk } from '@shared/desktop/nativeSound'
import type { Unsubscribe } from '@shared/desktopApi'
import {
  buildWindowsCaptureDiagnostics,
  describeAudioDiagnosticError,
  reportAudioDiagnostic,
  type WindowsSystemAudioCapturePlan,
} from '@/core/diagnostics'
import type { BuildAudioDiagnosticSnapshot } from '../devices/diagnosticSnapshot'
import type { CapturePipeline } from '../graph/pipeline'
import type { WindowsSystemPcmFifo } from '../graph/windowsMix'
import { ACTIVE_LEVEL, type VolumeHistory } from '../levels/volumeHistory'
import {
  isWindowsSystemAudioExcludeSelfSupported,
  startWindowsExcludeSelfCapture,
  stopWindowsExcludeSelfCapture,
  subscribeWindowsExcludeSelfPcm,
  subscribeWindowsExcludeSelfStopped,
} from '../pcm/desktopCapture'
import { isWindowsNativeMixActive, type CaptureState } from '../state'
import { createChunkLog, decodeNativeChunk } from './nativeChunks'
import {
  beginProcessLoopbackObservation,
  endProcessLoopbackObservation,
  observeProcessLoopbackPcm,
} from './processLoopbackObservation'

const EVENT = 'windows_system_audio_process_loopback'
const START_PHASE = 'start_windows_system_audio_process_loopback'

/** The sound of Windows without the client's own, as a helper of the shell delivers it. */
export interface WindowsLoopback {
  /** True when the helper is the system source now. Never fails: there are other routes. */
  startWindowsSystemAudioExcludingSelf(plan: WindowsSystemAudioCapturePlan): Promise<boolean>
  /**
   * With false only the client's side is cleared: subscriptions, state, FIFO and observation. The
   * helper itself gets no stop request, which suits a helper that has already ended or is about to
   * be stopped separately.
   */
  stopWindowsSystemAudioExcludingSelf(stopHelper?: boolean): void
  /** Whether the plan begins with the helper; after its death in a mix, one switch goes without it. */
  shouldTryWindowsProcessLoopback(plan: WindowsSystemAudioCapturePlan): boolean
  /** Who brings system sound by another route when the helper has died. */
  onLost(replacements: WindowsReplacements): void
}

/**
 * Exactly one of the two is called after an unexpected end: the first if the source was a mix and
 * the microphone is still enabled, the second otherwise.
 */
export interface WindowsReplacements {
  /** Mixes the microphone with system sound from another route. */
  rebuildMixedSource(): Promise<void>
  /** Puts a stream of another route in the helper's place. */
  replaceSystemSource(): Promise<void>
}

export interface WindowsLoopbackNeeds {
  pipeline: Pick<CapturePipeline, 'isDelivering' | 'listeners' | 'buildNativeFrameMeta' | 'deliverNative'>
  windowsPcm: WindowsSystemPcmFifo
  history: Pick<VolumeHistory, 'recordVolumeSample'>
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
}

export function createWindowsLoopback(state: CaptureState, needs: WindowsLoopbackNeeds): WindowsLoopback {
  const { pipeline, windowsPcm, history, buildAudioDiagnosticSnapshot } = needs
  const log = createChunkLog('Windows system audio')
  // Doubles as a sign of life: the list is filled before the helper is launched and emptied by
  // every stop, so an empty list after the launch means the run is already over.
  let subscriptions: Unsubscribe[] = []
  // Set when the helper dies in a mix and cleared by the next plan that begins with the helper, so
  // it blocks one attempt and not all later ones.
  let skipProcessLoopbackOnce = false
  let replacements: WindowsReplacements | null = null

  async function startWindowsSystemAudioExcludingSelf(plan: WindowsSystemAudioCapturePlan): Promise<boolean> {
    // Both must agree: the plan, made beforehand, and the check at this moment. Nothing has been
    // touched yet, so a false here leaves the current source as it was.
    if (!plan.processLoopbackSupported || !isWindowsSystemAudioExcludeSelfSupported()) return false
    const route = buildWindowsCaptureDiagnostics(plan, 'processLoopbackExcludeSelf')
    try {
      // The old subscriptions go first, so that the end of the previous helper, requested on the
      // next line, isn't taken for the end of the new one.
      stopWindowsSystemAudioExcludingSelf(false)
      await stopWindowsExcludeSelfCapture()
      // Subscribed before the launch, so that neither the first chunks nor an early end of the
      // helper is missed.
      subscriptions = [
        subscribeWindowsExcludeSelfPcm(handleWindowsSystemAudioPcm),
        subscribeWindowsExcludeSelfStopped((event) => {
          handleWindowsSystemAudioStopped(event).catch((error: unknown) =>
            console.error('[AudioStream] no other route for system audio:', error),
          )
        }),
      ]
      const started = await startWindowsExcludeSelfCapture()
      // A stop that came during the await has emptied the list. Without this check the state would
      // be marked active for a helper that is gone. The throw leads to the catch below, which
      // reports the failure and returns false.
      if (subscriptions.length === 0) throw new Error('Helper ended while it started')
      // Set only now, after the launch has succeeded. Until then the stop handler sees an inactive
      // source and doesn't call for a replacement; the caller learns of the failure from the
      // result instead.
      state.nativeWindowsSystemAudioActive = true
      state.nativeWindowsSystemAudioTargetPid = started.targetProcessId
      state.currentActualDeviceName = 'Windows System Audio (excluding Rovuze)'
      state.currentSystemAudioSourceType = 'desktop-desktop-excluding-self'
      // Detection starts afresh for each run; the first chunk louder than ACTIVE_LEVEL sets it
      // again.
      state.systemAudioDetected = false
      reportAudioDiagnostic(`${EVENT}_start_succeeded`, { phase: START_PHASE, ...route })
      beginProcessLoopbackObservation({
        start_sample_rate: started.sampleRate,
        start_channels: started.channels,
        start_target_process_id: started.targetProcessId,
        start_mode: started.mode,
        ...route,
        ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
      })
      return true
    } catch (error) {
      console.warn('[AudioStream] Windows process loopback did not start:', error)
      reportAudioDiagnostic(`${EVENT}_start_failed`, {
        phase: START_PHASE,
        ...route,
        ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
        ...describeAudioDiagnosticError(error),
      })
      // Here the helper is asked to stop too, since the failure may have come after it was
      // launched. This also drops the subscriptions made above.
      stopWindowsSystemAudioExcludingSelf()
      return false
    }
  }

  function stopWindowsSystemAudioExcludingSelf(stopHelper = true): void {
    for (const unsubscribe of subscriptions) unsubscribe()
    subscriptions = []
    // Read before the flag is cleared. The levels are reset below only if the helper was the
    // source, so that a stop made as a precaution doesn't wipe the volume of another one.
    const wasActive = state.nativeWindowsSystemAudioActive
    state.nativeWindowsSystemAudioActive = false
    state.nativeWindowsSystemAudioTargetPid = null
    log.reset()
    windowsPcm.clear()
    endProcessLoopbackObservation()
    if (wasActive) {
      state.volume = 0
      state.systemVolume = 0
    }
    if (!stopHelper) return
    // Not awaited, so callers can stop synchronously; a failure is only logged. The start above
    // awaits its own stop request instead, because the launch must come after it.
    stopWindowsExcludeSelfCapture().catch((error: unknown) =>
      console.warn('[AudioStream] Windows process loopback did not stop:', error),
    )
  }

  function handleWindowsSystemAudioPcm(chunk: NativePcmChunk): void {
    const { samples, level } = decodeNativeChunk(chunk)
    // Asked for every chunk rather than once at the start, so the samples change their path as
    // soon as the state does.
    const isMixed = isWindowsNativeMixActive(state)
    state.systemVolume = level
    history.recordVolumeSample('system', level)
    // In a mix this level is only the system's share, so the overall volume and the combined
    // history are left alone here.
    if (!isMixed) {
      state.volume = level
      history.recordVolumeSample('combined', level)
    }
    if (level > ACTIVE_LEVEL) state.systemAudioDetected = true

    const facts = {
      sampleRate: chunk.sampleRate,
      channels: chunk.channels,
      frames: chunk.frames,
      resampledLength: samples.length,
      volume: level,
      recordingState: state.recordingState,
      hasAudioDataListener: pipeline.listeners.data !== null,
    }
    observeProcessLoopbackPcm(facts)
    // Comes before the delivery check, so the FIFO is filled in a mix even while the pipeline
    // isn't delivering.
    if (isMixed) windowsPcm.push(samples)
    log.first(facts)
    // Levels and detection were already updated above, so the meters also move outside a
    // recording.
    if (!pipeline.isDelivering()) return log.beforeRecording()
    // In a mix the samples reach the consumer inside the microphone's frames.
    pipeline.deliverNative(samples, pipeline.buildNativeFrameMeta('native_windows_system'), isMixed)
  }

  async function handleWindowsSystemAudioStopped(event: NativeCaptureStoppedEvent): Promise<void> {
    const sourceType = state.currentSourceType
    // Must be worked out before the stop below, which clears the active flag; afterwards every end
    // would look expected. An end counts as unexpected only if the helper was active, gave a
    // reason other than 'stopped', and system audio is still wanted.
    const isUnexpected =
      state.nativeWindowsSystemAudioActive && event.reason !== 'stopped' && state.systemEnabled
    // The helper has ended by itself, so only the client's side needs clearing. This runs for
    // expected ends as well.
    stopWindowsSystemAudioExcludingSelf(false)
    if (!isUnexpected) return

    console.warn('[AudioStream] Windows process loopback ended:', event)
    reportAudioDiagnostic(`${EVENT}_runtime_fallback`, {
      phase: `${EVENT}_stopped`,
      stopped_source_type: sourceType,
      stopped_reason: event.reason,
      stopped_message: event.message ?? null,
      stopped_code: event.code ?? null,
      stopped_signal: event.signal ?? null,
      ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
    })
    if (sourceType === 'mixed' && state.microphoneEnabled) {
      // Set before the rebuild begins, so that a plan asked about during it already passes over
      // the helper that has just died.
      skipProcessLoopbackOnce = true
      await replacements?.rebuildMixedSource()
    } else {
      await replacements?.replaceSystemSource()
    }
  }

  function shouldTryWindowsProcessLoopback(plan: WindowsSystemAudioCapturePlan): boolean {
    // Checked before the flag, so a plan that begins with another route doesn't use up the single
    // skip.
    if (plan.routes[0] !== 'processLoopbackExcludeSelf') return false
    if (!skipProcessLoopbackOnce) return true
    // Used up here: this call answers false, and the next one with the same plan answers true
    // again.
    skipProcessLoopbackOnce = false
    reportAudioDiagnostic(`${EVENT}_skipped`, {
      phase: START_PHASE,
      skip_reason: 'recovery_fallback',
      ...buildWindowsCaptureDiagnostics(plan, 'processLoopbackExcludeSelf'),
    })
    return false
  }

  return {
    startWindowsSystemAudioExcludingSelf,
    stopWindowsSystemAudioExcludingSelf,
    shouldTryWindowsProcessLoopback,
    onLost(given) {
      // A later call replaces the earlier handlers. Until the first call a lost helper is
      // reported, but nothing takes its place.
      replacements = given
    },
  }
}
