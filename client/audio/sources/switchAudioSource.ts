/**
 * The one step that closes what is no longer wanted and opens what is. Switches run one at a time, in
 * the order of their calls. A failed switch restores nothing: its caller decides what comes next.
 */
import type { Latest } from '@shared/util/latest'
import { describeAudioDiagnosticError, reportAudioDiagnostic } from '@/core/diagnostics'
import { isAndroidApp, isBrowser, isIosApp } from '@/core/platform'
import type { MicrophoneAcquisitionCoordinator } from '../devices/acquisitionCoordinator'
import type { BuildAudioDiagnosticSnapshot } from '../devices/diagnosticSnapshot'
import type { MicrophoneOpener } from '../devices/microphone'
import type { MacVoiceMic } from '../desktop/macVoiceMic'
import type { WindowsLoopback } from '../desktop/windowsLoopback'
import type { EvidenceRecorder } from '../evidence/recorder'
import { isMissingDevice, isPermissionRefusal, keyedError } from '../failures'
import type { AudioGraph } from '../graph/audioGraph'
import type { CapturePipeline } from '../graph/pipeline'
import type { LevelMeters } from '../levels/meters'
import { iosBroadcastActive } from '../phone/broadcastState'
import { isAndroidInputRouteId } from '../phone/deviceIds'
import { beginAudioOperation, finishAudioOperation } from '../phone/observedOperation'
import { phoneAudioPort } from '../phone/port'
import type { NativeCapture } from '../phone/nativeCapture'
import type { AudioOperationRecord } from '../phone/types'
import type { PhoneTaskAudioPort } from '../phone/taskAudio'
import { linkSignals } from '../signals'
import { isNativeCaptureActive, observeAudio, type CaptureState } from '../state'
import { isLiveStream, stopStream } from '../streams'
import type { BuildMixedAudioStream } from './mixedStream'
import { applyIosInternalAudio, switchPhoneSource } from './phoneSource'
import { createMicrophonePreparation, type PreparedMicrophone } from './preparedMicrophone'
import type { SourceRelease } from './release'
import type { SwitchQueue } from './switchQueue'
import type { SwitchRequest } from './switchRequest'
import type { SystemAudioSource } from './systemStream'

/** The new stream; null without one (native capture, no source) or when the switch was aborted. */
export type SwitchAudioSource = (request: SwitchRequest) => Promise<MediaStream | null>

export interface SourceSwitchNeeds {
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
  buildMixedAudioStream: BuildMixedAudioStream
  coordinator: MicrophoneAcquisitionCoordinator
  evidence: EvidenceRecorder
  graph: Pick<AudioGraph, 'getOrCreateAudioContext'>
  macMic: Pick<MacVoiceMic, 'shouldUseNativeMacVoiceMic' | 'startNativeMacVoiceMic'>
  meters: Pick<LevelMeters, 'setupCombinedLevelAnalyser'>
  microphone: MicrophoneOpener
  pipeline: Pick<CapturePipeline, 'moveRecordingTo' | 'disposeCaptureNode'>
  queue: SwitchQueue
  release: SourceRelease
  system: Pick<SystemAudioSource, 'acquireSystemAudioStream' | 'readWindowsCapturePlan'>
  /**
   * Used by `switchPhoneSource`, which receives the whole `needs` object.
   */
  taskAudio: Pick<PhoneTaskAudioPort, 'endAndroidReconnectAudioRetention'>
  windows: Pick<WindowsLoopback, 'shouldTryWindowsProcessLoopback' | 'startWindowsSystemAudioExcludingSelf'>
  sourceChanges: Pick<Latest, 'cancel'>
  nativeCapture: Pick<NativeCapture, 'subscribeNativeMobileCapture' | 'hearsMicrophone'>
  /** Aborts when the store gives up everything. */
  lifetime(): AbortSignal
}

type SwitchStage = 'cleanup' | 'capture' | 'track_settings' | 'listeners' | 'analyzer' | 'pipeline'

/** One switch on its way. */
interface SwitchRun {
  readonly request: SwitchRequest
  readonly operation: number
  readonly signal: AbortSignal
  readonly record: AudioOperationRecord | undefined
  /**
   * A microphone that this run owns until it lands in the state. `settle` stops it if it does not.
   */
  prepared: PreparedMicrophone | null
  /**
   * False while the running sources are untouched. `settle` then neither releases them nor changes
   * the microphone obstacle.
   */
  begun: boolean
  /**
   * Set ahead of each step, so that a failure can be reported with the step it came from.
   */
  stage: SwitchStage
}

export function createSourceSwitch(state: CaptureState, needs: SourceSwitchNeeds): SwitchAudioSource {
  const { coordinator, evidence, graph, meters, pipeline, queue, release } = needs
  const preparation = createMicrophonePreparation(state, { coordinator, evidence })

  /** Lets go of the running sources, as far as the wanted ones have no use for them. */
  function cleanUp(run: SwitchRun): void {
    const { request, operation } = run
    // Must come before the release, which would stop the microphone that the next source is to
    // keep.
    if (request.keepsMicrophone && request.useMicrophone && isBrowser()) {
      run.prepared = preparation.takeRunning()
    }
    const isMixed = request.useMicrophone && request.useSystem
    // The mix takes the running `activeStream` as its system part, so only the meters may go.
    // `takeSystemStream` checks for the same source type.
    if (isMixed && state.currentSourceType === 'system' && state.activeStream) {
      release.releaseMeters()
    } else if (request.useSystem && isLiveStream(state.lastValidSystemStream)) {
      // Going from a mix to system audio alone ends up here: the source type is `mixed`, and the
      // raw system stream is still live.
      release.releaseKeepingSystemStream(operation)
    } else {
      release.releaseAllAudioSources(operation)
    }
  }

  async function openSources(run: SwitchRun): Promise<MediaStream | null> {
    const { request, operation: evidenceOperation, signal } = run
    const { useMicrophone, useSystem, deviceId, allowDefaultMicrophoneFallback } = request
    if (useMicrophone && useSystem) {
      // The mix builder now owns the microphone and stops it if the mix fails.
      const mixed = await needs.buildMixedAudioStream({
        openMicrophone: run.prepared?.stream,
        deviceId,
        allowDefaultMicrophoneFallback,
        evidenceOperation,
        signal,
      })
      // Set only after the mix has been built, so a failed opening does not claim a source that is
      // not there.
      state.currentSourceType = 'mixed'
      return mixed
    }
    // Exactly one source is wanted here: `perform` has returned for neither, and the branch above
    // for both.
    const stream = useMicrophone ? await openMicrophone(run) : await openSystemAudio(evidenceOperation)
    state.currentSourceType = useMicrophone ? 'microphone' : 'system'
    return stream
  }

  async function openMicrophone({ request, operation, signal, prepared }: SwitchRun) {
    // The helper is started only if it should be used, and one that does not start leaves the way
    // to a browser stream open.
    const useNative =
      (await needs.macMic.shouldUseNativeMacVoiceMic(request)) &&
      (await needs.macMic.startNativeMacVoiceMic())
    // Null means that sound comes from the helper. A prepared stream is then never put into the
    // state, so `settle` stops it.
    if (useNative) return null
    return (
      prepared?.stream ??
      (await needs.microphone.acquireMicrophoneStream({
        deviceId: request.deviceId,
        allowDefaultFallback: request.allowDefaultMicrophoneFallback,
        evidenceOperation: operation,
        signal,
      }))
    )
  }

  async function openSystemAudio(evidenceOperation: number): Promise<MediaStream | null> {
    const plan = needs.system.readWindowsCapturePlan()
    const useNative =
      needs.windows.shouldTryWindowsProcessLoopback(plan) &&
      (await needs.windows.startWindowsSystemAudioExcludingSelf(plan))
    // The plan read above is passed on, so both ways of capturing work from the same one.
    return useNative ? null : await needs.system.acquireSystemAudioStream({ plan, evidenceOperation })
  }

  // Prefers the label in the microphone list for the device that really opened, then the track's
  // own label, then null. An empty label counts as missing. For an Android route the requested id
  // is looked up instead, and an unknown route gives null without trying the track.
  function nameActualDevice(stream: MediaStream, requestedId: string | null | undefined): void {
    const labelOf = (id: string | undefined): string | undefined =>
      state.microphoneSources.find(({ deviceId }) => deviceId === id)?.label || undefined
    const track = stream.getAudioTracks()[0]
    const { deviceId, groupId, channelCount, sampleRate } = track?.getSettings() ?? {}
    console.info('[AudioStream] capturing from', track?.label, {
      deviceId,
      groupId,
      channelCount,
      sampleRate,
    })
    state.currentActualDeviceName = isAndroidInputRouteId(requestedId)
      ? (labelOf(requestedId!) ?? null)
      : (deviceId && labelOf(deviceId)) || track?.label || null
  }

  async function attach(run: SwitchRun, stream: MediaStream): Promise<void> {
    run.stage = 'track_settings'
    nameActualDevice(stream, run.request.deviceId)
    run.stage = 'listeners'
    // From here on its tracks are watched.
    state.activeStream = stream
    run.stage = 'analyzer'
    // Runs before `READY`, so a failure in the audio graph is not reported as a working device.
    meters.setupCombinedLevelAnalyser(graph.getOrCreateAudioContext(stream), stream)
    state.deviceState = 'READY'
    // Without a running recording there is nothing to move, and the switch ends here.
    if (state.recordingState !== 'RECORDING') return
    run.stage = 'pipeline'
    await pipeline.moveRecordingTo(graph.getOrCreateAudioContext(stream), stream, run.signal)
  }

  // Tries the cases in a fixed order: the phone's native session, internal sound on iOS, nothing
  // wanted, and then streams in the page. The first three return null without an error.
  async function perform(run: SwitchRun): Promise<MediaStream | null> {
    const { request, record, operation, signal } = run
    const session = needs.nativeCapture.subscribeNativeMobileCapture()
    if (session) {
      await switchPhoneSource(state, session, needs, request, record)
      return null
    }
    if (isIosApp() && request.useSystem) {
      release.releaseAllAudioSources(operation)
      applyIosInternalAudio(state)
      // The page has no stream to record in this case, so its own recording state goes back to
      // idle.
      state.recordingState = 'IDLE'
      return null
    }
    // Also reached when every requested source was turned off while the switch waited.
    if (!request.useMicrophone && !request.useSystem) {
      release.releaseAllAudioSources(operation)
      state.deviceState = 'NO_DEVICE'
      return null
    }

    cleanUp(run)
    run.stage = 'capture'
    const stream = await openSources(run)
    // The stream is not in `activeStream` yet, so the release in `settle` may not reach it. It has
    // to be stopped here.
    if (signal.aborted) {
      stopStream(stream)
      return null
    }
    if (!stream) {
      // No stream is fine while a native helper captures. Without one, nothing was opened and the
      // switch has failed.
      if (!isNativeCaptureActive(state)) throw keyedError('transRecord.audioInitFailed', 'no source opened')
      state.activeStream = null
      state.deviceState = 'READY'
      pipeline.disposeCaptureNode()
      return null
    }
    await attach(run, stream)
    reportPhoneCapture(request, stream)
    return stream
  }

  function reportPhoneCapture({ useMicrophone, deviceId }: SwitchRequest, stream: MediaStream): void {
    if (!useMicrophone) return
    // In a mix `stream` is the summed output, so the cached microphone holds the track that
    // matters here.
    const track = (state.cachedMicrophoneStream ?? stream).getAudioTracks()[0]
    if (isIosApp()) {
      void phoneAudioPort.reportIosAudioSnapshot('capture_ready', {
        requestedId: deviceId,
        speakerId: state.currentSpeakerId,
        track,
        internalActive: iosBroadcastActive.value,
      })
    }
    if (isAndroidApp()) {
      void phoneAudioPort.reportAndroidAudioInputDiagnostic(
        'capture_ready',
        [...state.microphoneSources],
        track,
        deviceId,
      )
    }
  }

  function reportFailure({ request, operation, stage }: SwitchRun, error: unknown): void {
    evidence.note('switch_failed', { operation, word: stage, error })
    console.error('[AudioStream] source switch failed:', stage, error)
    reportAudioDiagnostic('switch_audio_source_failed', {
      phase: 'switch_audio_source',
      requested_use_microphone: request.useMicrophone,
      requested_use_system: request.useSystem,
      requested_allow_native_mac_voice_mic: request.allowNativeMacVoiceMic ?? null,
      ...needs.buildAudioDiagnosticSnapshot(request.deviceId),
      ...describeAudioDiagnosticError(error),
    })
  }

  /** What every switch leaves in order, however it went. */
  function settle(run: SwitchRun, failure: unknown): void {
    // Runs for each outcome, including a switch that was aborted before it began.
    const { operation, signal, prepared, begun } = run
    const failed = failure !== undefined
    // A prepared microphone is in use if it became the active stream, or the cached one as part of
    // a mix. Otherwise nobody else would stop it.
    const isCommitted =
      prepared?.stream != null && [state.activeStream, state.cachedMicrophoneStream].includes(prepared.stream)
    if (!isCommitted) stopStream(prepared?.stream)
    // A microphone taken over from the running source has no window, as it was not opened for this
    // switch.
    if (prepared?.window) {
      const { context, finish } = prepared.window
      if (isCommitted) evidence.note('prepare_commit', { operation, word: 'device_change', context })
      finish(prepared.failed || failed ? 'failure' : 'other')
    }
    // An abort in the middle may leave sources half open, so everything is released. An abort
    // before the beginning leaves the running source alone.
    if (begun && signal.aborted) {
      release.releaseAllAudioSources(operation)
      state.deviceState = 'NO_DEVICE'
    } else if (begun && !failed) {
      evidence.note('switch_ready', { operation, word: run.stage })
    }
    if (begun) {
      // A missing device counts only if no microphone is listed. With two in the list, the same
      // failure leaves the obstacle at null, as a success does.
      const hasNone = isMissingDevice(failure) && state.microphoneSources.length === 0
      const isObstacle = isPermissionRefusal(failure) || hasNone
      state.microphoneObstacle = isObstacle && failure instanceof Error ? failure : null
    }
    state.isSwitchingAudioSource = false
  }

  async function runSwitch(run: SwitchRun, generation: number): Promise<MediaStream | null> {
    const { request, operation, signal } = run
    // Nothing has been touched yet, so a switch aborted in the queue just ends.
    if (signal.aborted) return null
    // Must come before `INITIALIZING` is set, because the check requires a device state of
    // `READY`.
    if (preparation.shouldPrepare(request)) {
      run.prepared = await preparation.prepare(request, operation, generation)
      // The running microphone stays, so the choice is rolled back without an error and the
      // present stream is the result. If the abort came after a stream had opened, `settle` stops
      // that stream.
      if (!run.prepared.stream || signal.aborted) {
        request.rollBack?.()
        return state.activeStream
      }
    }
    run.begun = true
    state.isSwitchingAudioSource = true
    state.deviceState = 'INITIALIZING'
    evidence.note('switch_begin', describeRequest(request, operation))
    const stream = await perform(run)
    console.info('[AudioStream] source is now', state.currentSourceType, state.currentActualDeviceName)
    // An abort during the last steps must not commit the choice, since `settle` is about to
    // release the sources.
    if (signal.aborted) return null
    request.commit?.()
    return stream
  }

  return async function switchAudioSource(request) {
    const record = request.diagnosticContext ?? beginAudioOperation('source_change', observeAudio(state))
    // Done at the call and not in the queue's turn, so an acquisition belonging to an earlier
    // switch is told at once that it is superseded.
    coordinator.cancel('superseded')
    // Read after the cancel and before the wait. A difference later tells `prepare` that the
    // coordinator has moved on.
    const { generation } = coordinator
    const operation = evidence.nextOperation()
    evidence.note('queued', describeRequest(request, operation))
    needs.sourceChanges.cancel()
    // Either the caller or the end of the store's lifetime can abort the switch.
    const linked = linkSignals(request.signal, needs.lifetime())
    const { signal } = linked
    // Waits for its turn. The returned function must be called on every way out, or later switches
    // would wait forever.
    const leave = await queue.enter()

    // Built after the wait because it reads the state as it is now. A request for both sources
    // whose microphone was turned off meanwhile becomes one for system audio alone.
    const run: SwitchRun = {
      // A choice may have been taken back while this switch waited, as after a refused permission.
      request: {
        ...request,
        useMicrophone: request.useMicrophone && state.microphoneEnabled,
        useSystem: request.useSystem && state.systemEnabled,
      },
      operation,
      signal,
      record,
      prepared: null,
      begun: false,
      stage: 'cleanup',
    }
    let failure: unknown
    try {
      return await runSwitch(run, generation)
    } catch (error) {
      // Kept even when aborted, so that `settle` and the operation record see it, although the
      // caller just gets null.
      failure = error
      if (signal.aborted) return null
      // A phone that refuses another microphone may go on with the one that it has.
      state.deviceState = state.nativeOwnerActive ? 'READY' : 'ERROR'
      reportFailure(run, error)
      // Called before `settle` and `leave`, so a switch asked for by the rollback waits until this
      // one is done.
      request.rollBack?.(error)
      throw error
    } finally {
      // Must come before `leave`, or the next switch could start and then have its sources or
      // flags changed by this one.
      settle(run, failure)
      linked.unlink()
      leave()
      // A record that came with the request is left for the caller to finish.
      if (!request.diagnosticContext) finishAudioOperation(record, observeAudio(state), failure)
    }
  }
}

/**
 * `extra` holds the wanted sources as bits: microphone 1, system 2, both 3, none 0. The note at
 * queueing shows what was asked for, and the one at the beginning what was still wanted after the
 * wait.
 */
const describeRequest = (
  { useMicrophone, useSystem, evidenceOrigin, evidenceParent }: SwitchRequest,
  operation: number,
) => ({
  operation,
  word: evidenceOrigin,
  context: evidenceParent,
  extra: Number(useMicrophone) + 2 * Number(useSystem),
})
