/** Puts audio capture together: each part needs only those above it. */
import type { ComputedRef } from 'vue'
import { reportAudioDiagnostic } from '@/core/diagnostics'
import { isIosApp } from '@/core/platform'
import { createUpkeep } from './changes/upkeep'
import { buildSystemAudioSuggestion } from './desktop/systemAudioSource'
import { createDevices } from './devices/devices'
import { createFoundation } from './foundation'
import { createFirstFrameWatch } from './graph/firstFrameWatch'
import { createSound } from './graph/sound'
import type { AudioStreamMembers } from './members'
import { iosBroadcastActive } from './phone/broadcastState'
import { phoneAudioPort } from './phone/port'
import { createInitialization } from './session/initialize'
import { createRecording } from './session/recording'
import { supportsWebSpeakerSinkSwitch } from './session/speaker'
import { createValidation } from './session/validation'
import { createSources } from './sources/sources'
import { createCaptureState, observeAudio, type CaptureState } from './state'
import { installWatchers } from './watchers'

/** The members that do something; those that are read as values follow the state. */
export type AudioStreamOperations = {
  /**
   * A name mapped to never drops out of the type, so the computed members can't be demanded of the
   * operations object below.
   */
  [
    Name in keyof AudioStreamMembers as AudioStreamMembers[Name] extends ComputedRef ? never : Name
  ]: AudioStreamMembers[Name]
}

/**
 * Builds the parts in order of need, then gathers their methods under the names that the store
 * offers. State and operations are returned side by side, because the values that are only read
 * are derived from the state elsewhere.
 */
export function createAudioStream(): { state: CaptureState; operations: AudioStreamOperations } {
  // Every part gets this same object. They see each other's changes through it, so it must be
  // changed in place and never replaced.
  const state = createCaptureState()
  const foundation = createFoundation(state)
  const sound = createSound(state, foundation)
  const devices = createDevices(state, { ...foundation, ...sound })
  const sources = createSources(state, { ...foundation, ...sound, ...devices })
  const upkeep = createUpkeep(state, { ...foundation, ...sound, ...devices, ...sources })
  // One flat object, in which a later part would win over an earlier one with the same name. New
  // parts need names of their own.
  const parts = { ...foundation, ...sound, ...devices, ...sources, ...upkeep }
  const recording = createRecording(state, parts)
  installWatchers(state, parts)

  const { evidence, graph, idle, lists, nativeCapture, pipeline, taskAudio, toggles } = parts

  // Gives up all sources and returns to the state before initialisation. It runs through without
  // waiting, so a caller finds the state reset as soon as it returns.
  function cleanup(): void {
    evidence.note('cleanup', { word: 'cleanup' })
    graph.stopBackgroundContextMonitor()
    // Comes while the sources are still there and the recording state has not been reset.
    recording.stopRecording()
    // Whatever is just being opened has to be closed as soon as it is there.
    parts.share.abandonPicker()
    parts.beginNewLifetime()
    parts.release.releaseAllAudioSources()
    // Only the native subscription ends here; the page and device listeners stay for the next
    // initialisation.
    nativeCapture.unsubscribeNativeMobileCapture()
    // Set after the calls above, so that these values have the last word over what those calls
    // write on their way.
    state.deviceState = 'NO_DEVICE'
    state.recordingState = 'IDLE'
    state.initialized = false
  }

  // The spreads come first, so a member named below replaces one of the same name from them. The
  // type makes the compiler complain when an operation is left out.
  const operations: AudioStreamOperations = {
    ...recording,
    ...toggles,
    ...createInitialization(state, { ...parts, toggleMicrophone: toggles.toggleMicrophone }),
    cleanup,
    supportsWebSpeakerSinkSwitch,
    selectSpeaker: parts.selectSpeaker,
    forceReinitializeAudioStream: parts.forceReinitializeAudioStream,
    recoverInterruptedMobileCapture: parts.recoverInterruptedMobileCapture,
    validateAudioResourceForRecording: createValidation(state, evidence),
    watchOnboardingFirstFrame: createFirstFrameWatch(state, graph, pipeline),
    beginWebAudioResumeEvidence: evidence.begin,
    getMicrophoneSources: lists.getMicrophoneSources,
    getSpeakerSources: lists.getSpeakerSources,
    getSpeakerBindingForMicrophoneDevice: lists.getSpeakerBindingForMicrophoneDevice,
    requestSystemAudioPermission: parts.system.requestSystemAudioPermission,
    setIdleMicrophoneRecoveryBlocked: idle.setIdleMicrophoneRecoveryBlocked,
    attemptAudioContextRecovery: graph.attemptAudioContextRecovery,
    prepareAndroidTaskAudio: taskAudio.prepareAndroidTaskAudio,
    releaseAndroidTaskAudio: taskAudio.releaseAndroidTaskAudio,
    retainAndroidTaskAudioForReconnect: taskAudio.retainAndroidTaskAudioForReconnect,
    endAndroidReconnectAudioRetention: taskAudio.endAndroidReconnectAudioRetention,
    // A function and not a value, since a value would be fixed at the moment this object is built.
    isAndroidReconnectAudioRetained: () => state.androidReconnectRetained,
    // Resolves without doing anything outside the iOS app, with system audio off, or while a
    // broadcast is already active. A failure to start reaches the caller.
    async prepareIosAppAudioForTranslation() {
      if (isIosApp() && state.systemEnabled && !iosBroadcastActive.value)
        await phoneAudioPort.startIosBroadcast()
    },
    // Sends the detection state together with a snapshot for the current microphone and the
    // volumes. The spreads come last, so their fields would replace equal names above them.
    reportConfirmedSystemAudioNoCapture(trigger = 'system_audio_suggestion_modal') {
      reportAudioDiagnostic('system_audio_user_confirmed_no_capture', {
        phase: 'system_audio_detection',
        trigger,
        user_confirmed_audio_should_be_playing: true,
        system_audio_detected: state.systemAudioDetected,
        is_system_detecting: state.isSystemDetecting,
        ...parts.buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
        ...parts.describeVolumes(),
      })
    },
    // Computed anew at each call, so a caller gets the present state.
    audioObservationState: () => observeAudio(state),
    // Answers whether the mode was taken. In any state but idle the old one stays and the answer
    // is false, so that a recording keeps one mode from start to end.
    setRealtimePcmCaptureMode(mode) {
      if (state.recordingState !== 'IDLE') {
        console.warn('[AudioStream] capture mode stays while recording:', state.captureMode)
        return false
      }
      state.captureMode = mode
      return true
    },
    getRealtimePcmCaptureMode: () => state.captureMode,
    // The pipeline has one place for each kind of listener: setting another replaces the one
    // before, and nobody is told.
    setRealtimePcmCaptureErrorListener(listener) {
      pipeline.listeners.error = listener
    },
    // Lets a caller read the present listener before replacing it, and put it back later.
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
