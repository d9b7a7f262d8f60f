/*
 * Stops audio sources and clears the state that pointed to them, at three depths, so that a switch
 * can keep what its next source uses again. The full release also cancels source changes and
 * acquisitions under way, which the two lighter ones leave alone. Each stream is stopped before
 * its field is cleared, as the field is the reference used to reach it. The native phone
 * microphone is stopped without waiting, so its failure shows up later.
 */
import type { Latest } from '@shared/util/latest'
import { isBrowser } from '@/core/platform'
import type { MicrophoneAcquisitionCoordinator } from '../devices/acquisitionCoordinator'
import type { MacVoiceMic } from '../desktop/macVoiceMic'
import type { WindowsLoopback } from '../desktop/windowsLoopback'
import type { EvidenceRecorder } from '../evidence/recorder'
import type { AudioGraph } from '../graph/audioGraph'
import type { SystemAudioDetection } from '../levels/detection'
import type { LevelMeters } from '../levels/meters'
import { disposeDesktopHarnessAudioFixture } from '../pcm/harnessAudio'
import { phoneAudioPort } from '../phone/port'
import type { PhoneTaskAudioPort } from '../phone/taskAudio'
import type { CaptureState } from '../state'
import { stopStream } from '../streams'
import type { MacSystemAudio } from './macSystemAudio'

/** The three ways of letting go of sources. They differ in what the next source can still use. */
export interface SourceRelease {
  /** Everything, though what the user chose stays chosen, except for a browser's share. */
  releaseAllAudioSources(operation?: number): void
  /** All but the running system stream, which would ask the user again. */
  releaseKeepingSystemStream(operation: number): void
  /** Only the meters: the coming mix takes the running system stream as it is. */
  releaseMeters(): void
}

export interface SourceReleaseNeeds {
  coordinator: Pick<MicrophoneAcquisitionCoordinator, 'cancel'>
  detection: Pick<SystemAudioDetection, 'stopSystemAudioDetection'>
  evidence: Pick<EvidenceRecorder, 'note'>
  graph: Pick<AudioGraph, 'closeAudioContext'>
  macMic: Pick<MacVoiceMic, 'stopNativeMacVoiceMic'>
  macSystem: Pick<MacSystemAudio, 'stopMacExcludingSelfSystemCapture'>
  meters: Pick<LevelMeters, 'stopCombinedLevelMeter' | 'stopSplitLevelMeters'>
  taskAudio: Pick<PhoneTaskAudioPort, 'endAndroidReconnectAudioRetention'>
  windows: Pick<WindowsLoopback, 'stopWindowsSystemAudioExcludingSelf'>
  sourceChanges: Pick<Latest, 'cancel'>
}

export function createSourceRelease(state: CaptureState, needs: SourceReleaseNeeds): SourceRelease {
  const { coordinator, detection, evidence, graph, macMic, macSystem, meters, taskAudio, windows } = needs

  function releaseMeters(): void {
    meters.stopCombinedLevelMeter()
    meters.stopSplitLevelMeters()
  }

  function stopDesktopSources(): void {
    macMic.stopNativeMacVoiceMic()
    windows.stopWindowsSystemAudioExcludingSelf()
  }

  function dropCachedMicrophone(): void {
    stopStream(state.cachedMicrophoneStream)
    state.cachedMicrophoneStream = null
  }

  function releasePhoneMicrophone(): void {
    // Only a microphone owned by the native session is stopped here. The flag falls before the
    // stop is asked for, so a second release does not ask again.
    if (!state.nativeOwnerActive) return
    taskAudio.endAndroidReconnectAudioRetention(true)
    state.nativeOwnerActive = false
    // The release methods are synchronous, so a failed stop cannot reach their caller. It is
    // logged and shown as `ERROR` when the promise rejects.
    phoneAudioPort
      .getMobileAudioSession()
      ?.stopMicrophone()
      .catch((error: unknown) => {
        console.error('[AudioStream] phone microphone did not stop:', error)
        state.deviceState = 'ERROR'
      })
  }

  return {
    releaseMeters,

    releaseAllAudioSources(operation = 0) {
      // Changes and acquisitions under way are cancelled before the streams are stopped.
      needs.sourceChanges.cancel()
      coordinator.cancel('cleanup')
      evidence.note('cleanup_all', { operation, word: 'cleanup' })
      releasePhoneMicrophone()
      stopDesktopSources()
      disposeDesktopHarnessAudioFixture()
      stopStream(state.activeStream)
      state.activeStream = null
      // In a mix the active stream is only the output, so the raw system stream needs its own
      // stop. When system audio runs alone both fields can hold one stream, and stopping an ended
      // track again does nothing.
      stopStream(state.lastValidSystemStream)
      state.lastValidSystemStream = null
      // Only the user can share again.
      if (isBrowser()) state.systemEnabled = false
      macSystem.stopMacExcludingSelfSystemCapture()
      dropCachedMicrophone()
      releaseMeters()
      detection.stopSystemAudioDetection()
      graph.closeAudioContext()
      // `deviceState` is left to the caller: the switch sets `NO_DEVICE` when nothing is wanted,
      // and `INITIALIZING` before it opens something.
      state.currentSourceType = null
      state.currentSystemAudioSourceType = 'unknown'
    },

    // `currentSystemAudioSourceType` stays as it is, because the stream that it describes lives
    // on.
    releaseKeepingSystemStream(operation) {
      evidence.note('cleanup_preserve', { operation, word: 'cleanup' })
      // When system audio runs alone, both fields hold the same stream and it is spared. In a mix
      // they differ: the output is stopped and the raw system stream goes on.
      if (state.activeStream !== state.lastValidSystemStream) stopStream(state.activeStream)
      state.activeStream = null
      stopDesktopSources()
      releaseMeters()
      // This closes the microphone of a mix, unless the switch took it out of the state
      // beforehand.
      dropCachedMicrophone()
      graph.closeAudioContext()
      state.currentSourceType = null
    },
  }
}
