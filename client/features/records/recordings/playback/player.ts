/** One player for one recording at a time, on whichever engine the shell offers. */
import type { RecordingListRow } from '@shared/desktop/recordings'
import { createLatest } from '@shared/util/latest'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { playback_rules_default } from '@/realtime/speakers'
import { recordingStorageBridge } from '../bridge/bridge'
import { warnOnly } from '../bridge/log'
import type { RecordingStorageBridge } from '../bridge/types'
import type { OpenLibrary, RecordingOwner } from '../library/owner'
import { createElementPlayer } from './elementPlayer'
import { createNativePlayer } from './nativePlayer'
import { createPlayerState, warnPlayFailed } from './state'

/**
 * Both engines write into the one state created here, and the shared requests decide which tap
 * still counts. The native engine also gets reset, so it can close the whole player itself.
 */
export function createPlayer(owner: RecordingOwner, isAudioTaken: () => boolean) {
  const state = createPlayerState()
  const { currentId, phase, position, duration, waveform, requests } = state
  const element = createElementPlayer(state, recordingStorageBridge)
  const native = createNativePlayer(state, reset)
  const waveforms = createLatest()

  function clearWaveform(): void {
    waveforms.cancel()
    waveform.value = []
  }

  // Peaks already held are kept, so resuming does not fetch them again. A failed fetch is only
  // logged, and an answer that arrives after clearWaveform or a newer load is dropped.
  async function loadWaveform({ bridge, scope }: OpenLibrary, id: string): Promise<void> {
    if (waveform.value.length > 0) return
    const isCurrent = waveforms.begin()
    const peaks = await bridge.peaks(scope, id).catch(warnOnly('loading the waveform'))
    if (peaks && isCurrent()) waveform.value = peaks
  }

  /** Opens the recording; on the open one it pauses or resumes. */
  async function play(row: RecordingListRow): Promise<void> {
    // While the audio is taken, a tap only shows the notice, even on the open recording.
    if (isAudioTaken()) return void toast.info(t('recordings.pauseTranslation'))
    const library = owner.openLibrary()
    if (!library || row.missing || row.unreadable || row.state === 'recording') return
    const wasOpen = row.id === currentId.value
    const action = wasOpen ? playback_rules_default.tapSame[phase.value] : 'open'
    const { nativePlayback } = library.bridge
    // Without a native engine a pause needs no new request. The native engine gets its pause as an
    // order through play instead.
    if (!nativePlayback && action === 'pause') return pause()

    // From here on an earlier tap that is still waiting finds its isCurrent false.
    const isLatest = requests.begin()
    if (!wasOpen) clearWaveform()
    currentId.value = row.id
    duration.value = row.durationMs / 1000
    // Pausing and resuming keep the position; only a fresh open starts from zero.
    if (action === 'open') position.value = 0
    state.apply(action === 'pause' ? 'pause' : 'select')
    const order = {
      library,
      row,
      action,
      wasOpen,
      // Asked again after each wait: a newer tap, another library or a task that took the audio
      // all end this order.
      isCurrent: () => isLatest() && library.isCurrent() && !isAudioTaken(),
      loadWaveform: () => void loadWaveform(library, row.id),
    }
    await (nativePlayback ? native.play(order, nativePlayback) : element.play(order))
  }

  function pause(): void {
    if (native.isActive()) native.control('pause')
    else if (currentId.value) element.pause()
  }

  function seek(seconds: number): void {
    // With a duration of 60, seeking to 75 goes to 60 and seeking to -5 goes to 0.
    const target = Math.min(Math.max(seconds, 0), duration.value)
    if (native.isActive()) native.control('seek', target)
    else if (currentId.value) element.seek(target)
  }

  // Unlike pause and seek, the rate reaches the element player even when no recording is open.
  function setRate(rate: number): void {
    if (native.isActive()) native.control('rate', rate)
    else element.setRate(rate)
  }

  // Requests are cancelled first, so a play that is still waiting cannot write into the state once
  // it is cleared.
  function reset(): void {
    requests.cancel()
    native.release()
    element.release()
    state.apply('close')
    currentId.value = null
    position.value = duration.value = 0
    clearWaveform()
  }

  async function close(silence: (bridge: RecordingStorageBridge) => Promise<void>): Promise<void> {
    // The screen closes at once, without waiting for the bridge to fall silent. The check is taken
    // after this because reset cancels the requests.
    reset()
    const isLatest = requests.hold()
    const bridge = recordingStorageBridge()
    if (!bridge) return
    await silence(bridge).catch((error: unknown) => {
      warnOnly('stopping the player')(error)
      // The phone may still be playing, with no control left on the screen.
      if (bridge.newCaptureOperation && isLatest()) warnPlayFailed()
    })
  }

  // Uses the native stop where there is one and otherwise revokes playback, whereas
  // closeWithRevoke revokes on either engine.
  const stop = () => close((bridge) => bridge.nativePlayback?.stopOutput() ?? bridge.revokePlayback())

  return {
    exposed: { ...state.shown, play, pause, seek, setRate, stop },
    reset,
    closeWithRevoke: () => close((bridge) => bridge.revokePlayback()),
    catchUp: native.catchUp,
    hold: requests.hold,
  }
}
