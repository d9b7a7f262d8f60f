/**
 * In a hidden browser page a closed microphone may not open again. So the new one is opened first, and
 * the running one is given up only when the new one surely delivers.
 */
import { isBrowser } from '@/core/platform'
import {
  CANCEL_REASONS,
  type AcquisitionOutcome,
  type MicrophoneAcquisitionCoordinator,
} from '../devices/acquisitionCoordinator'
import { pickDefaultAudioDeviceId } from '../devices/labels'
import { microphoneCaptureConstraints } from '../devices/microphone'
import type { EvidenceRecorder } from '../evidence/recorder'
import type { ResumeEvidence } from '../members'
import { phoneAudioPort } from '../phone/port'
import { isActiveStreamInvalid, type CaptureState } from '../state'
import { isLiveStream, stopStream } from '../streams'
import type { SwitchRequest } from './switchRequest'

const FAILED_OUTCOMES: AcquisitionOutcome[] = ['rejected', 'timeout', 'busy']

export interface PreparedMicrophone {
  /** Null: the running microphone stays. */
  stream: MediaStream | null
  /**
   * True when the opening failed, and also when a stream did open but was discarded.
   */
  failed: boolean
  window: ResumeEvidence | null
}

export interface PreparedMicrophoneNeeds {
  coordinator: MicrophoneAcquisitionCoordinator
  evidence: Pick<EvidenceRecorder, 'note' | 'begin'>
}

export function createMicrophonePreparation(
  state: CaptureState,
  { coordinator, evidence }: PreparedMicrophoneNeeds,
) {
  // A muted track can be live and still deliver no sound, so the check for a live stream is not
  // enough. A missing stream counts as not muted.
  const hasMutedTrack = (stream: MediaStream | null): boolean =>
    stream?.getTracks().some((track) => track.muted) ?? false

  /** The page is hidden, and a healthy microphone runs that must not be lost. */
  function shouldPrepare(request: SwitchRequest): boolean {
    // Each condition must hold. Otherwise the switch takes its usual way, which releases the
    // running sources before it opens new ones.
    return (
      isBrowser() &&
      document.hidden &&
      request.evidenceOrigin === 'device_change' &&
      request.useMicrophone &&
      !request.useSystem &&
      state.microphoneEnabled &&
      !state.systemEnabled &&
      state.currentSourceType === 'microphone' &&
      state.deviceState === 'READY' &&
      state.audioContext?.state === 'running' &&
      !isActiveStreamInvalid(state) &&
      !hasMutedTrack(state.activeStream)
    )
  }

  async function prepare(
    request: SwitchRequest,
    operation: number,
    generation: number,
  ): Promise<PreparedMicrophone> {
    // The coordinator has moved on since this switch was queued, so nothing is opened and no
    // evidence window begins.
    if (coordinator.generation !== generation) return { stream: null, failed: false, window: null }
    // Kept for comparison after the wait, during which a different stream or recording state may
    // have come up.
    const { activeStream, recordingState } = state
    const window = evidence.begin(`prepare-${operation}`, 'microphone_prepare')
    const { context } = window
    const note = { operation, context }
    evidence.note('prepare_begin', { ...note, word: 'device_change' })

    let failed = false
    // With `||` an empty id also leads to the default device, not just a missing one.
    const deviceId = request.deviceId || pickDefaultAudioDeviceId(state.microphoneSources)
    const stream = await coordinator.prepare(
      () => phoneAudioPort.openMicrophoneWithInputRoute(microphoneCaptureConstraints(deviceId)),
      (outcome, error, reason, pending) => {
        failed = FAILED_OUTCOMES.includes(outcome)
        // The position of the cancel reason in its list, or -1 when there is none.
        const extra = reason ? CANCEL_REASONS.indexOf(reason) : -1
        evidence.note('prepare_result', { ...note, word: outcome, error, extra })
        if (!pending) return
        evidence.note('prepare_pending', {
          operation: pending.operation,
          word: pending.outcome,
          context,
          extra: pending.age,
        })
      },
      operation,
    )

    // Checked after the wait, since both the state and the new stream may have changed. The order
    // matters: each position is a bit number in the evidence below.
    const obstacles = [
      coordinator.generation !== generation,
      state.activeStream !== activeStream,
      state.recordingState !== recordingState,
      !state.microphoneEnabled || state.systemEnabled,
      !isLiveStream(stream) || !stream.active,
      (stream?.getAudioTracks().length ?? 0) === 0,
      hasMutedTrack(stream),
    ]
    if (!obstacles.includes(true)) return { stream, failed, window }
    // Packs the obstacles into one number. If no stream came and nothing else changed, positions 4
    // and 5 are true, which gives 16 + 32 = 48.
    const extra = obstacles.reduce((bits, isMet, index) => bits | (Number(isMet) << index), 0)
    evidence.note('prepare_discard', { ...note, word: 'device_change', extra })
    stopStream(stream)
    return { stream: null, failed: failed || stream !== null, window }
  }

  /** Takes the running microphone out of the sources, so that their release leaves it open. */
  function takeRunning(): PreparedMicrophone | null {
    // In a mix `activeStream` is the summed output, and the microphone itself is the cached
    // stream.
    const holder = state.currentSourceType === 'microphone' ? 'activeStream' : 'cachedMicrophoneStream'
    const stream = state[holder]
    if (!isLiveStream(stream)) return null
    // Clearing the field hands the stream to the caller. The release then finds nothing to stop
    // there, and the switch must either put the stream back into the state or stop it.
    state[holder] = null
    return { stream, failed: false, window: null }
  }

  return { shouldPrepare, prepare, takeRunning }
}
