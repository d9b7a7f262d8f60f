/** The sound source as the course of a task needs it. Its store holds values where we ask questions. */
import type { AudioOperationRecord, useAudioStreamStore } from '@/audio'
import type { ControlAudio } from '../taskParts'

export function createAudioSource(
  audio: ReturnType<typeof useAudioStreamStore>,
): ControlAudio<AudioOperationRecord> {
  return {
    getDeviceState: () => audio.getDeviceState,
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
