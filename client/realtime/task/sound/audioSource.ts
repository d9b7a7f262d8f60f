/** The sound source as a task's lifecycle needs it: the store's values as functions. */
import type { AudioOperationRecord, useAudioStreamStore } from '@/audio'
import type { ControlAudio } from '../taskParts'

export function createAudioSource(
  audio: ReturnType<typeof useAudioStreamStore>,
): ControlAudio<AudioOperationRecord> {
  return {
    getDeviceState: () => audio.getDeviceState,
    getPermissionRefusal: () => audio.permissionRefusal,
    whenInitialized: () => audio.whenInitialized(),
    forceReinitializeAudioStream: (operation, evidence) =>
      audio.forceReinitializeAudioStream(operation, evidence),
    validateAudioResourceForRecording: (evidence) => audio.validateAudioResourceForRecording(evidence),
    attemptAudioContextRecovery: () => audio.attemptAudioContextRecovery(),
    waitForPendingIosAudioSourceSwitch: () => audio.waitForPendingIosAudioSourceSwitch(),
    recoverInterruptedMobileCapture: (operation) => audio.recoverInterruptedMobileCapture(operation),
    prepareAndroidTaskAudio: () => audio.prepareAndroidTaskAudio(),
    releaseAndroidTaskAudio: () => audio.releaseAndroidTaskAudio(),
    retainAndroidTaskAudioForReconnect: () => audio.retainAndroidTaskAudioForReconnect(),
    isAndroidReconnectAudioRetained: () => audio.isAndroidReconnectAudioRetained(),
    endAndroidReconnectAudioRetention: (release) => audio.endAndroidReconnectAudioRetention(release),
  }
}
