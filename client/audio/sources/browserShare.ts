/**
 * In a browser the computer's sound is a share, which only the user can grant and may end at any moment.
 * It is asked for outside the source switches: the running capture goes on while the picker is open, and
 * no switch, recovery or start ever opens a picker.
 */
import type { EvidenceRecorder } from '../evidence/recorder'
import { reportLostInput } from '../health/conflict'
import { isShareEnded, type CaptureState } from '../state'
import { isLiveStream, stopStream } from '../streams'
import type { SwitchAudioSource } from './switchAudioSource'
import type { SwitchQueue } from './switchQueue'
import type { OpenedStream, SystemAudioSource } from './systemStream'

/** Window event: the share has ended, and computer sound was switched off for it. */
export const SHARE_ENDED_EVENT = 'audioShareEnded'

export interface BrowserShare {
  /** Opens the picker unless a share runs, and calls `use` while the share is still wanted. Fails on a cancel. */
  withShare(use: () => Promise<void>, signal?: AbortSignal): Promise<void>
  /** Whatever an open picker still brings is closed. */
  abandonPicker(): void
  /** Switches computer sound off if its share has ended. */
  dropEndedShare(): void
}

export interface BrowserShareNeeds {
  evidence: Pick<EvidenceRecorder, 'note'>
  queue: Pick<SwitchQueue, 'whenIdle'>
  system: Pick<SystemAudioSource, 'pickShare'>
  switchAudioSource: SwitchAudioSource
}

export function createBrowserShare(state: CaptureState, needs: BrowserShareNeeds): BrowserShare {
  let isWanted = false

  async function pick(): Promise<OpenedStream> {
    state.isPickingShare = true
    try {
      const share = await needs.system.pickShare()
      // A switch that was asked for without the share would close it.
      await needs.queue.whenIdle()
      return share
    } finally {
      state.isPickingShare = false
    }
  }

  async function withShare(use: () => Promise<void>, signal?: AbortSignal): Promise<void> {
    isWanted = true
    if (state.isPickingShare) return
    if (!isLiveStream(state.lastValidSystemStream)) {
      const { stream, type } = await pick()
      if (!isWanted || signal?.aborted) return stopStream(stream)
      state.currentSystemAudioSourceType = type
      // With this the watch over the tracks hears of an end first: it reports one only while the track counts.
      state.lastValidSystemStream = stream
      for (const track of stream.getTracks()) track.addEventListener('ended', dropEndedShare)
    }
    await use()
  }

  function dropEndedShare(): void {
    if (!isShareEnded(state)) return
    console.warn('[AudioStream] the shared sound is gone')
    state.systemEnabled = false
    needs.evidence.note('rollback', { word: 'system_on' })
    window.dispatchEvent(new CustomEvent(SHARE_ENDED_EVENT))
    if (!state.microphoneEnabled && state.recordingState === 'RECORDING') reportLostInput(state)
    needs
      .switchAudioSource({
        useMicrophone: state.microphoneEnabled,
        useSystem: false,
        deviceId: state.currentMicrophoneId,
        keepsMicrophone: true,
        evidenceOrigin: 'system_off',
      })
      .catch((error: unknown) => console.error('[AudioStream] the microphone did not go on alone:', error))
  }

  return {
    withShare,
    abandonPicker() {
      isWanted = false
    },
    dropEndedShare,
  }
}
