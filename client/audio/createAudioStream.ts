/** Puts the parts of audio capture together. Each knows only what it is given here. */
import type { ComputedRef } from 'vue'
import { useUserConfigStore } from '@/core/config'
import { reportAudioDiagnostic } from '@/core/diagnostics'
import { isIosApp } from '@/core/platform'
import { createDeviceChangeHandler } from './changes/changeHandler'
import { createDeviceChangeWatch } from './changes/changeWatch'
import { createIdleMicrophone, type IdleMicrophone } from './changes/idleMicrophone'
import { createPageVisibility } from './changes/pageVisibility'
import { createMacVoiceMic, type MacVoiceMic } from './desktop/macVoiceMic'
import { buildSystemAudioSuggestion } from './desktop/systemAudioSource'
import { createWindowsLoopback, type WindowsLoopback } from './desktop/windowsLoopback'
import { createMicrophoneAcquisitionCoordinator } from './devices/acquisitionCoordinator'
import { createDeviceLists } from './devices/deviceLists'
import { createDiagnosticSnapshot } from './devices/diagnosticSnapshot'
import { createMicrophoneOpener } from './devices/microphone'
import { createWebAudioResumeEvidence } from './evidence/recorder'
import { readAudioEvidenceState } from './evidence/stateWords'
import { createAudioGraph } from './graph/audioGraph'
import { createFirstFrameWatch } from './graph/firstFrameWatch'
import { createCapturePipeline } from './graph/pipeline'
import { createWindowsSystemPcmFifo } from './graph/windowsMix'
import { createStreamRecovery, type StreamRecovery } from './health/recovery'
import { createTrackWatch } from './health/trackWatch'
import { createSystemAudioDetection } from './levels/detection'
import { createLevelMeters } from './levels/meters'
import { createVolumeHistory } from './levels/volumeHistory'
import type { AudioStreamMembers } from './members'
import { iosBroadcastActive } from './phone/broadcastState'
import { phoneAudioPort } from './phone/port'
import { createNativeCapture, type NativeCapture } from './phone/nativeCapture'
import { createPhoneTaskAudio } from './phone/taskAudio'
import { createInitialization } from './session/initialize'
import { createRecording } from './session/recording'
import { createReinitialization } from './session/reinitialize'
import { createSpeakerChoice, supportsWebSpeakerSinkSwitch } from './session/speaker'
import { askSystemAudioAvailability } from './session/systemAudioAvailability'
import { createValidation } from './session/validation'
import { createBrowserShare, type BrowserShare } from './sources/browserShare'
import { createMacSystemAudio } from './sources/macSystemAudio'
import { createMixedStream } from './sources/mixedStream'
import { createSourceRelease, type SourceRelease } from './sources/release'
import { createSourceSwitch, type SwitchAudioSource } from './sources/switchAudioSource'
import { createSwitchQueue } from './sources/switchQueue'
import { createSystemAudioSource } from './sources/systemStream'
import { createSourceToggles } from './sources/toggles'
import { createWindowsFallback } from './sources/windowsFallback'
import { createCaptureState, observeAudio, type CaptureState } from './state'
import { installWatchers } from './watchers'

/** The members that do something; those that are read as values follow the state. */
export type AudioStreamOperations = {
  [
    Name in keyof AudioStreamMembers as AudioStreamMembers[Name] extends ComputedRef ? never : Name
  ]: AudioStreamMembers[Name]
}

export function createAudioStream(): { state: CaptureState; operations: AudioStreamOperations } {
  const state = createCaptureState()
  const systemAudioIsKnown = askSystemAudioAvailability(state)
  const whenSystemAudioIsKnown = (): Promise<void> => systemAudioIsKnown
  let sourceRevision = 0
  let lifetime = new AbortController()
  const countSourceChange = (): void => void (sourceRevision += 1)

  // What the rest leans on
  const buildAudioDiagnosticSnapshot = createDiagnosticSnapshot(state)
  const evidence = createWebAudioResumeEvidence(() => readAudioEvidenceState(state))
  const queue = createSwitchQueue()
  const coordinator = createMicrophoneAcquisitionCoordinator()
  const startFailures = phoneAudioPort.createAndroidStartFailureRecorder()
  const taskAudio = createPhoneTaskAudio(state)
  const selectSpeaker = createSpeakerChoice(state)
  const saveMicrophoneChoice = (): void => {
    try {
      useUserConfigStore().saveMicrophoneDeviceId(state.currentMicrophoneId)
    } catch (error) {
      console.error('[AudioStream] microphone choice was not saved:', error)
    }
  }

  // From a stream to frames and levels
  const graph = createAudioGraph(state)
  const windowsPcm = createWindowsSystemPcmFifo()
  const pipeline = createCapturePipeline(state, graph, windowsPcm)
  const history = createVolumeHistory()
  const meters = createLevelMeters(state, history)
  const describeVolumes = (): Record<string, number | null> =>
    history.buildVolumeDiagnostics({
      combined: state.volume,
      microphone: state.microphoneVolume,
      system: state.systemVolume,
    })

  // Devices and what they deliver
  const lists = createDeviceLists(state, {
    buildAudioDiagnosticSnapshot,
    selectDefaultSpeaker: () => selectSpeaker(null),
  })
  const microphone = createMicrophoneOpener(state, { lists, evidence, buildAudioDiagnosticSnapshot })
  const macSystem = createMacSystemAudio(state)
  const system = createSystemAudioSource(state, {
    mac: macSystem,
    evidence,
    buildAudioDiagnosticSnapshot,
    sourceRevision: () => sourceRevision,
  })
  const detection = createSystemAudioDetection(state, {
    graph,
    describeVolumes,
    buildAudioDiagnosticSnapshot,
  })

  // Watching over the sources, which may have to be switched again
  const recovery: StreamRecovery = createStreamRecovery(state, {
    evidence,
    graph,
    buildAudioDiagnosticSnapshot,
    dropEndedShare: () => share.dropEndedShare(),
    forceReinitializeAudioStream: (parent) => forceReinitializeAudioStream(undefined, parent),
  })
  const tracks = createTrackWatch(state, { graph, pipeline, recovery, buildAudioDiagnosticSnapshot })
  const windows: WindowsLoopback = createWindowsLoopback(state, {
    pipeline,
    windowsPcm,
    history,
    buildAudioDiagnosticSnapshot,
    replaceSystemSource: createWindowsFallback(state, { graph, meters, pipeline, recovery, system, tracks }),
    async rebuildMixedSource() {
      const deviceId = state.currentMicrophoneId
      await switchAudioSource({ useMicrophone: true, useSystem: true, deviceId, evidenceOrigin: 'unknown' })
    },
  })
  const macMic: MacVoiceMic = createMacVoiceMic(state, {
    pipeline,
    history,
    buildAudioDiagnosticSnapshot,
    async replaceMicrophone() {
      await switchAudioSource({
        useMicrophone: true,
        useSystem: false,
        deviceId: state.currentMicrophoneId,
        allowNativeMacVoiceMic: false,
        evidenceOrigin: 'unknown',
      })
    },
  })
  const nativeCapture: NativeCapture = createNativeCapture(state, {
    history,
    listeners: pipeline.listeners,
    startFailures,
    hasPendingMicrophoneRestore: () => idle.hasPendingRestore,
    refreshMicrophones: lists.getMicrophoneSources,
    restoreMicrophoneForForeground: () => idle.restoreMicrophoneForForeground(),
    saveMicrophoneChoice,
  })

  // Switching
  const release: SourceRelease = createSourceRelease(state, {
    coordinator,
    detection,
    evidence,
    graph,
    macMic,
    macSystem,
    meters,
    recovery,
    taskAudio,
    windows,
    countSourceChange,
  })
  const switchAudioSource: SwitchAudioSource = createSourceSwitch(state, {
    buildAudioDiagnosticSnapshot,
    buildMixedAudioStream: createMixedStream(state, {
      graph,
      microphone,
      system,
      windows,
      meters,
      tracks,
      evidence,
    }),
    coordinator,
    evidence,
    graph,
    macMic,
    meters,
    microphone,
    pipeline,
    queue,
    recovery,
    release,
    system,
    taskAudio,
    tracks,
    windows,
    countSourceChange,
    subscribeNativeMobileCapture: nativeCapture.subscribeNativeMobileCapture,
    lifetime: () => lifetime.signal,
  })
  const share: BrowserShare = createBrowserShare(state, {
    evidence,
    queue,
    system,
    tracks,
    switchAudioSource,
  })
  const toggles = createSourceToggles(state, {
    evidence,
    lists,
    release,
    share,
    switchAudioSource,
    forgetPendingMicrophoneRestore: () => idle.forgetPendingMicrophoneRestore(),
    saveMicrophoneChoice,
    selectSpeaker,
    supportsWebSpeakerSinkSwitch,
    whenSystemAudioIsKnown,
    lifetime: () => lifetime.signal,
  })
  const forceReinitializeAudioStream = createReinitialization(state, {
    buildAudioDiagnosticSnapshot,
    evidence,
    switchAudioSource,
  })

  // Pages and devices that come and go
  const idle: IdleMicrophone = createIdleMicrophone(state, toggles.toggleMicrophone)
  async function restoreMicrophoneAfterConflict(signal?: AbortSignal): Promise<void> {
    if (!state.audioConflictByMuted) return
    const { signal: ownLifetime } = lifetime
    await idle.releaseMicrophoneForBackground(signal)
    if (signal?.aborted || ownLifetime.aborted) return
    await idle.restoreMicrophoneForForeground(signal)
    if (!signal?.aborted) state.audioConflictByMuted = false
  }
  const watchPageVisibility = createPageVisibility(state, { graph, idle, restoreMicrophoneAfterConflict })
  const startDeviceChangeWatch = createDeviceChangeWatch(state, {
    recovery,
    subscribeNativeMobileCapture: nativeCapture.subscribeNativeMobileCapture,
    handleAudioDeviceChange: createDeviceChangeHandler(state, {
      buildAudioDiagnosticSnapshot,
      evidence,
      lists,
      queue,
      recovery,
      selectSpeaker,
      switchAudioSource,
      toggleMicrophone: toggles.toggleMicrophone,
    }),
  })

  const waitForPendingIosAudioSourceSwitch = async (): Promise<void> => {
    if (isIosApp()) await queue.whenIdle()
  }
  const recording = createRecording(state, {
    coordinator,
    graph,
    macMic,
    meters,
    pipeline,
    queue,
    recovery,
    startFailures,
    taskAudio,
    windowsPcm,
    restoreMicrophoneAfterConflict,
    waitForPendingIosAudioSourceSwitch,
  })
  installWatchers(state, { detection, history, meters })

  function cleanup(): void {
    evidence.note('cleanup', { word: 'cleanup' })
    graph.stopBackgroundContextMonitor()
    recording.stopRecording()
    // Whatever is just being opened has to be closed as soon as it is there.
    share.abandonPicker()
    lifetime.abort()
    lifetime = new AbortController()
    release.releaseAllAudioSources()
    nativeCapture.unsubscribeNativeMobileCapture()
    state.deviceState = 'NO_DEVICE'
    state.recordingState = 'IDLE'
    state.initialized = false
  }

  const operations: AudioStreamOperations = {
    ...recording,
    ...toggles,
    cleanup,
    selectSpeaker,
    forceReinitializeAudioStream,
    supportsWebSpeakerSinkSwitch,
    waitForPendingIosAudioSourceSwitch,
    beginWebAudioResumeEvidence: evidence.begin,
    getMicrophoneSources: lists.getMicrophoneSources,
    getSpeakerSources: lists.getSpeakerSources,
    getSpeakerBindingForMicrophoneDevice: lists.getSpeakerBindingForMicrophoneDevice,
    requestSystemAudioPermission: system.requestSystemAudioPermission,
    setIdleMicrophoneRecoveryBlocked: idle.setIdleMicrophoneRecoveryBlocked,
    attemptAudioContextRecovery: graph.attemptAudioContextRecovery,
    recoverInterruptedMobileCapture: nativeCapture.recoverInterruptedMobileCapture,
    validateAudioResourceForRecording: createValidation(state, evidence),
    watchOnboardingFirstFrame: createFirstFrameWatch(state, graph, pipeline),
    ...createInitialization(state, {
      evidence,
      idle,
      lists,
      release,
      switchAudioSource,
      toggleMicrophone: toggles.toggleMicrophone,
      whenSystemAudioIsKnown,
      lifetime: () => lifetime.signal,
      async installListeners() {
        watchPageVisibility()
        await startDeviceChangeWatch()
      },
    }),
    prepareAndroidTaskAudio: taskAudio.prepareAndroidTaskAudio,
    releaseAndroidTaskAudio: taskAudio.releaseAndroidTaskAudio,
    retainAndroidTaskAudioForReconnect: taskAudio.retainAndroidTaskAudioForReconnect,
    endAndroidReconnectAudioRetention: taskAudio.endAndroidReconnectAudioRetention,
    isAndroidReconnectAudioRetained: () => state.androidReconnectRetained,
    async prepareIosAppAudioForTranslation() {
      if (isIosApp() && state.systemEnabled && !iosBroadcastActive.value)
        await phoneAudioPort.startIosBroadcast()
    },
    reportConfirmedSystemAudioNoCapture(trigger = 'system_audio_suggestion_modal') {
      reportAudioDiagnostic('system_audio_user_confirmed_no_capture', {
        phase: 'system_audio_detection',
        trigger,
        user_confirmed_audio_should_be_playing: true,
        system_audio_detected: state.systemAudioDetected,
        is_system_detecting: state.isSystemDetecting,
        ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
        ...describeVolumes(),
      })
    },
    audioObservationState: () => observeAudio(state),
    setRealtimePcmCaptureMode(mode) {
      if (state.recordingState !== 'IDLE') {
        console.warn('[AudioStream] capture mode stays while recording:', state.captureMode)
        return false
      }
      state.captureMode = mode
      return true
    },
    getRealtimePcmCaptureMode: () => state.captureMode,
    setRealtimePcmCaptureErrorListener(listener) {
      pipeline.listeners.error = listener
    },
    getAudioDataListener: () => pipeline.listeners.data,
    setAudioDataListener(listener) {
      pipeline.listeners.data = listener
    },
    setRealtimePcmCaptureObservationListener(listener) {
      pipeline.listeners.observation = listener
    },
    getSystemAudioSuggestion: () => buildSystemAudioSuggestion(state.currentSystemAudioSourceType),
  }
  return { state, operations }
}
