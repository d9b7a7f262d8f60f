/** The sound source as a task's lifecycle needs it: the store's values as functions. */
import type { AudioOperationRecord, useAudioStreamStore } from '@/audio'
import type { StartAudio } from '../lifecycle/start'
import type { ValidatedAudio } from './audioValidation'

/** With the phone's own questions, which elsewhere have one answer. */
export interface TaskAudioSource<Operation> extends StartAudio<Operation>, ValidatedAudio<Operation> {
  recoverInterruptedMobileCapture(operation?: Operation): Promise<void>
  retainAndroidTaskAudioForReconnect(): boolean
  isAndroidReconnectAudioRetained(): boolean
  endAndroidReconnectAudioRetention(release?: boolean): void
}

export function createAudioSource(
  audio: ReturnType<typeof useAudioStreamStore>,
): TaskAudioSource<AudioOperationRecord> {
  return {
    // This and the next entry read a property of the store at each call. Copying the value instead
    // would freeze it at the moment the source was created.
    getDeviceState: () => audio.getDeviceState,
    getMicrophoneObstacle: () => audio.microphoneObstacle,
    whenInitialized: () => audio.whenInitialized(),
    // The boolean has to come back unchanged: on false the audio validation keeps its earlier
    // failure, on true it checks again.
    forceReinitializeAudioStream: (operation, evidence) =>
      audio.forceReinitializeAudioStream(operation, evidence),
    // A throw must pass through here, since the validation takes a normal return as recordable
    // sound and reads the error's message to decide whether to open a new stream.
    validateAudioResourceForRecording: (evidence) => audio.validateAudioResourceForRecording(evidence),
    attemptAudioContextRecovery: () => audio.attemptAudioContextRecovery(),
    // The validation awaits this before the first check of each attempt, so the promise has to be
    // handed back.
    waitForPendingIosAudioSourceSwitch: () => audio.waitForPendingIosAudioSourceSwitch(),
    recoverInterruptedMobileCapture: (operation) => audio.recoverInterruptedMobileCapture(operation),
    prepareAndroidTaskAudio: () => audio.prepareAndroidTaskAudio(),
    releaseAndroidTaskAudio: () => audio.releaseAndroidTaskAudio(),
    retainAndroidTaskAudioForReconnect: () => audio.retainAndroidTaskAudioForReconnect(),
    isAndroidReconnectAudioRetained: () => audio.isAndroidReconnectAudioRetained(),
    // An omitted argument reaches the store as undefined, so the store's own default applies.
    endAndroidReconnectAudioRetention: (release) => audio.endAndroidReconnectAudioRetention(release),
  }
}
