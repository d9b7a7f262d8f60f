import { reportAudioDiagnostic } from '@/core/diagnostics'
import { isBrowser } from '@/core/platform'
import type { BuildAudioDiagnosticSnapshot } from '../devices/diagnosticSnapshot'
import type { EvidenceRecorder } from '../evidence/recorder'
import { isStalled, type AudioGraph } from '../graph/audioGraph'
import { isIosInternalAudio, isNativeCaptureActive, type CaptureState } from '../state'
import { isLiveStream } from '../streams'
import { dispatchAudioConflict } from './conflict'

const HEALTH_PERIOD_MS = 3000

export type RecoveryReason = 'media_track_ended' | 'audio_health_check_invalid_stream'

/** Opens the sources again after they broke without anyone's doing. */
export interface StreamRecovery {
  recoverAudioStream(reason: RecoveryReason): Promise<boolean>
  isActiveStreamInvalid(): boolean
  /** While recording: looks every 3 s, and tries again for as long as the stream stays broken. */
  startHealthCheck(): void
  stopHealthCheck(): void
}

export interface StreamRecoveryNeeds {
  evidence: Pick<EvidenceRecorder, 'note' | 'nextOperation'>
  graph: Pick<AudioGraph, 'attemptAudioContextRecovery'>
  forceReinitializeAudioStream(evidenceParent: number): Promise<boolean>
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
}

export function createStreamRecovery(
  state: CaptureState,
  { evidence, graph, forceReinitializeAudioStream, buildAudioDiagnosticSnapshot }: StreamRecoveryNeeds,
): StreamRecovery {
  let healthCheck: ReturnType<typeof setInterval> | undefined

  const hasSource = (): boolean =>
    state.microphoneEnabled || state.systemEnabled || isNativeCaptureActive(state)

  async function recoverAudioStream(reason: RecoveryReason): Promise<boolean> {
    const trackEnded = reason === 'media_track_ended'
    // The user ended a share that nobody listens to; opening it again would ask them why.
    if (trackEnded && isBrowser() && state.systemEnabled && state.recordingState !== 'RECORDING') return false

    const operation = evidence.nextOperation()
    evidence.note(trackEnded ? 'track_ended' : 'health_recovery', { operation })
    if (state.isSwitchingAudioSource || state.isAudioStreamRecovering || !hasSource()) return false

    state.isAudioStreamRecovering = true
    try {
      const recovered = await forceReinitializeAudioStream(operation)
      if (!recovered) giveUpEndedShare()
      reportAudioDiagnostic(recovered ? 'audio_stream_recovery_succeeded' : 'audio_stream_recovery_failed', {
        phase: 'audio_stream_recovery',
        reason,
        ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
      })
      return recovered
    } finally {
      state.isAudioStreamRecovering = false
    }
  }

  /**
   * Only the user can share a screen again in a browser. Asked every few seconds, they would lose the
   * microphone as well, so the ended share counts as switched off.
   */
  function giveUpEndedShare(): void {
    if (!isBrowser() || !state.systemEnabled || isLiveStream(state.lastValidSystemStream)) return
    console.warn('[AudioStream] the shared sound is gone')
    state.systemEnabled = false
    evidence.note('rollback', { word: 'system_on' })
    if (!hasSource()) dispatchAudioConflict()
  }

  function isActiveStreamInvalid(): boolean {
    if (isIosInternalAudio(state) || isNativeCaptureActive(state)) return false
    const { activeStream } = state
    if (!activeStream) return true
    if (state.currentSourceType === 'mixed') {
      const needsSystemStream = !state.nativeWindowsSystemAudioActive
      if (!isLiveStream(state.cachedMicrophoneStream)) return true
      if (needsSystemStream && !isLiveStream(state.lastValidSystemStream)) return true
    }
    const tracks = activeStream.getAudioTracks()
    return (
      !activeStream.active ||
      tracks.length === 0 ||
      tracks.some((track) => track.readyState === 'ended') ||
      state.audioContext?.state === 'closed'
    )
  }

  function stopHealthCheck(): void {
    clearInterval(healthCheck)
    healthCheck = undefined
  }

  function checkHealth(): void {
    const isBusy = state.isAudioStreamRecovering || state.isSwitchingAudioSource
    if (state.recordingState !== 'RECORDING' || isBusy || !hasSource()) return
    // A running stream is not enough after a failed switch: it may lack a source that is switched on.
    if (state.deviceState !== 'ERROR' && !isActiveStreamInvalid()) {
      // With a lost loudspeaker the browser may put the graph to sleep, though the microphone is well.
      if (isStalled(state.audioContext)) void graph.attemptAudioContextRecovery()
      return
    }
    reportAudioDiagnostic('audio_health_check_invalid_stream', {
      phase: 'audio_health_check',
      ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
    })
    void recoverAudioStream('audio_health_check_invalid_stream')
  }

  return {
    recoverAudioStream,
    isActiveStreamInvalid,
    startHealthCheck() {
      stopHealthCheck()
      healthCheck = setInterval(checkHealth, HEALTH_PERIOD_MS)
    },
    stopHealthCheck,
  }
}
