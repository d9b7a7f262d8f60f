import { watch } from 'vue'
import { reportAudioDiagnostic } from '@/core/diagnostics'
import type { BuildAudioDiagnosticSnapshot } from '../devices/diagnosticSnapshot'
import type { EvidenceRecorder } from '../evidence/recorder'
import { isStalled, type AudioGraph } from '../graph/audioGraph'
import { isIosInternalAudio, isNativeCaptureActive, isShareEnded, type CaptureState } from '../state'
import { isLiveStream } from '../streams'
import { reportLostInput } from './conflict'

const HEALTH_PERIOD_MS = 3000
/** Some six seconds: enough for a headset to connect again, and not much speech to lose. */
const FAILURES_UNTIL_LOST = 3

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
  dropEndedShare(): void
  forceReinitializeAudioStream(evidenceParent: number): Promise<boolean>
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
}

export function createStreamRecovery(
  state: CaptureState,
  {
    evidence,
    graph,
    dropEndedShare,
    forceReinitializeAudioStream,
    buildAudioDiagnosticSnapshot,
  }: StreamRecoveryNeeds,
): StreamRecovery {
  let healthCheck: ReturnType<typeof setInterval> | undefined
  let failures = 0
  // A recording that goes on after a lost input counts its failures anew.
  watch(
    () => state.recordingState,
    () => (failures = 0),
    { flush: 'sync' },
  )

  const hasSource = (): boolean =>
    state.microphoneEnabled || state.systemEnabled || isNativeCaptureActive(state)

  async function recoverAudioStream(reason: RecoveryReason): Promise<boolean> {
    const operation = evidence.nextOperation()
    evidence.note(reason === 'media_track_ended' ? 'track_ended' : 'health_recovery', { operation })
    if (isShareEnded(state)) {
      dropEndedShare()
      return false
    }
    if (state.isSwitchingAudioSource || state.isAudioStreamRecovering || !hasSource()) return false

    state.isAudioStreamRecovering = true
    try {
      const recovered = await forceReinitializeAudioStream(operation)
      countOutcome(recovered)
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

  /** Tells again with each further failure: a task that is just reconnecting can't pause yet. */
  function countOutcome(recovered: boolean): void {
    failures = recovered || state.recordingState !== 'RECORDING' ? 0 : failures + 1
    if (failures >= FAILURES_UNTIL_LOST) reportLostInput(state)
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
      failures = 0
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
