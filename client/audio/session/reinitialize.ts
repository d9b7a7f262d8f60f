/*
 * Runs the enabled sources through the source switch once more and answers with true or false
 * instead of an error. Evidence notes mark the begin and the outcome under the caller's parent
 * number, and an operation record spans the attempt. The iPhone's internal sound takes a shorter
 * way that only applies its state, without a switch.
 */
import { describeAudioDiagnosticError, reportAudioDiagnostic } from '@/core/diagnostics'
import type { BuildAudioDiagnosticSnapshot } from '../devices/diagnosticSnapshot'
import type { EvidenceRecorder } from '../evidence/recorder'
import { beginAudioOperation, finishAudioOperation } from '../phone/observedOperation'
import type { AudioOperationRecord } from '../phone/types'
import { applyIosInternalAudio } from '../sources/phoneSource'
import type { SwitchAudioSource } from '../sources/switchAudioSource'
import { hasSource, isIosInternalAudio, observeAudio, type CaptureState } from '../state'

const PHASE = 'force_reinitialize_audio_stream'

export interface ReinitializeNeeds {
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
  evidence: Pick<EvidenceRecorder, 'note'>
  switchAudioSource: SwitchAudioSource
}

/** Opens again whatever the user has switched on. Never throws. */
export function createReinitialization(
  state: CaptureState,
  { buildAudioDiagnosticSnapshot, evidence, switchAudioSource }: ReinitializeNeeds,
) {
  return async function forceReinitializeAudioStream(
    given?: AudioOperationRecord,
    evidenceParent = 0,
  ): Promise<boolean> {
    const note = { word: 'force', context: evidenceParent }
    evidence.note('force_begin', note)
    // Leaves before a record is begun, so there is none to finish on this path.
    if (!hasSource(state)) {
      evidence.note('force_skipped', note)
      console.warn('[AudioStream] no source to open again')
      return false
    }
    const record = given ?? beginAudioOperation('capture_reinitialize', observeAudio(state))
    // Read before the switch, which may change the recording state; the success report tells how
    // things stood at the start.
    const wasRecording = state.recordingState === 'RECORDING'
    let failure: unknown
    try {
      // This path returns from inside the try, so the record is still finished below, but no
      // success diagnostic is sent.
      if (isIosInternalAudio(state)) {
        applyIosInternalAudio(state)
        evidence.note('force_ready', note)
        return true
      }
      await switchAudioSource({
        useMicrophone: state.microphoneEnabled,
        useSystem: state.systemEnabled,
        deviceId: state.currentMicrophoneId,
        evidenceOrigin: 'force',
        evidenceParent,
        diagnosticContext: record,
      })
      reportAudioDiagnostic(`${PHASE}_succeeded`, {
        phase: PHASE,
        was_recording: wasRecording,
        ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
      })
      evidence.note('force_ready', note)
      return true
    } catch (error) {
      failure = error
      evidence.note('force_failed', { ...note, error })
      reportAudioDiagnostic(`${PHASE}_failed`, {
        phase: PHASE,
        ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
        ...describeAudioDiagnosticError(error),
      })
      return false
    } finally {
      // Whoever passed a record in also finishes it; finishing it here would close an operation
      // the caller still runs. The failure stays undefined on success, which is how the two
      // outcomes differ.
      if (!given) finishAudioOperation(record, observeAudio(state), failure)
    }
  }
}
