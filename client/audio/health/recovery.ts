import { watch } from 'vue'
import { reportAudioDiagnostic } from '@/core/diagnostics'
import type { BuildAudioDiagnosticSnapshot } from '../devices/diagnosticSnapshot'
import type { EvidenceRecorder } from '../evidence/recorder'
import { isStalled, type AudioGraph } from '../graph/audioGraph'
import type { BrowserShare } from '../sources/browserShare'
import {
  hasSource,
  isActiveStreamInvalid,
  isIosInternalAudio,
  isShareEnded,
  type CaptureState,
} from '../state'
import { reportLostInput } from './conflict'

const HEALTH_PERIOD_MS = 3000
/** Some six seconds: enough for a headset to connect again, and not much speech to lose. */
const FAILURES_UNTIL_LOST = 3

export type RecoveryReason = 'media_track_ended' | 'audio_health_check_invalid_stream'

export interface StreamRecovery {
  recoverAudioStream(reason: RecoveryReason): Promise<boolean>
}

export interface StreamRecoveryNeeds {
  evidence: Pick<EvidenceRecorder, 'note' | 'nextOperation'>
  graph: Pick<AudioGraph, 'attemptAudioContextRecovery'>
  share: Pick<BrowserShare, 'dropEndedShare'>
  forceReinitializeAudioStream(evidenceParent: number): Promise<boolean>
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
}

/**
 * Opens the sources again after they broke without anyone's doing: when a track ends, and for as long as a
 * recording finds them broken.
 */
export function createStreamRecovery(
  state: CaptureState,
  { evidence, graph, share, forceReinitializeAudioStream, buildAudioDiagnosticSnapshot }: StreamRecoveryNeeds,
): StreamRecovery {
  let failures = 0
  // A recording that goes on after a lost input counts its failures anew.
  watch(
    () => state.recordingState,
    () => (failures = 0),
    { flush: 'sync' },
  )

  async function recoverAudioStream(reason: RecoveryReason): Promise<boolean> {
    const operation = evidence.nextOperation()
    evidence.note(reason === 'media_track_ended' ? 'track_ended' : 'health_recovery', { operation })
    if (isShareEnded(state)) {
      share.dropEndedShare()
      return false
    }
    if (state.isSwitchingAudioSource || state.isAudioStreamRecovering || !hasSource(state)) return false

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

  function checkHealth(): void {
    // A phone reports on its own capture.
    const isWatched = !state.nativeOwnerActive && !isIosInternalAudio(state)
    if (!isWatched || state.isAudioStreamRecovering || !hasSource(state)) return
    // A running stream is not enough after a failed switch: it may lack a source that is switched on.
    if (state.deviceState !== 'ERROR' && !isActiveStreamInvalid(state)) {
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

  watch(
    () => state.recordingState === 'RECORDING' && !state.isSwitchingAudioSource,
    (isSteady, _before, onCleanup) => {
      if (!isSteady) return
      const check = setInterval(checkHealth, HEALTH_PERIOD_MS)
      onCleanup(() => clearInterval(check))
    },
    { flush: 'sync', immediate: true },
  )

  return { recoverAudioStream }
}
