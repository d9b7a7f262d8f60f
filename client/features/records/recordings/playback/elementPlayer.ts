/** The desktop's engine: one audio element, fed by a grant on the shell's private scheme. */
import type { RecordingListRow } from '@shared/desktop/recordings'
import { withinTime } from '@shared/util/time'
import { logDesktopRecordingError } from '@/core/log'
import { silence } from '@/kit/audioElement'
import { warnOnly } from '../bridge/log'
import type { FindBridge } from '../bridge/types'
import { type PlayerState, type PlayOrder, PREPARE_TIMEOUT_MS, warnPlayFailed } from './state'

/** A recording that has grown or was archived is another file. */
const sourceKeyOf = (row: RecordingListRow): string => `${row.id}:${row.durationMs}:${row.mimeType}`

export function createElementPlayer(state: PlayerState, findBridge: FindBridge) {
  let element: HTMLAudioElement | null = null
  // The key of the source in the element, or empty when there is none. It also serves as the flag
  // that lets the element's events through.
  let loadedKey = ''

  function createElement(): HTMLAudioElement {
    const audio = new Audio()
    audio.preload = 'metadata'
    // An element that loses its source still reports, with a time of 0.
    const whileLoaded = (event: string, listener: () => void): void =>
      audio.addEventListener(event, () => loadedKey && listener())
    whileLoaded(
      'timeupdate',
      () => (state.position.value = Math.min(state.duration.value, audio.currentTime)),
    )
    whileLoaded('pause', () => {
      // The browser also sends a pause event at the end of the sound and after our own pause. The
      // first is told apart by ended, the second by the phase, which pause() has already changed
      // when the event arrives. What remains is a pause from outside.
      if (audio.paused && !audio.ended && state.phase.value === 'playing') state.apply('interrupt')
    })
    whileLoaded('ended', () => state.apply('complete'))
    whileLoaded('error', () => fail('audio.error', audio.error))
    return audio
  }

  function release(): void {
    if (!element || !loadedKey) return
    // Cleared before the element is silenced, so that the events this causes don't touch the
    // position in the state.
    loadedKey = ''
    silence(element)
  }

  const revokeGrants = (): void => void findBridge()?.revokePlayback().catch(warnOnly('revoking playback'))

  function fail(place: string, error: unknown): void {
    // Cancelled first, so a start that is still waiting for its URL finds itself outdated and
    // doesn't load it after the failure.
    state.requests.cancel()
    release()
    revokeGrants()
    state.apply('failure')
    logDesktopRecordingError(place, error)
    warnPlayFailed()
  }

  async function start({ library, row, isCurrent, loadWaveform }: PlayOrder): Promise<void> {
    element ??= createElement()
    // Skipped on a resume, which goes on with the loaded source and asks for no new URL.
    if (!loadedKey) {
      const url = await library.bridge.playUrl(library.scope, row.id)
      if (!isCurrent()) return
      element.src = url
      // The position lives in the state, so it survives a release and is given to the newly loaded
      // source.
      element.currentTime = state.position.value
      loadedKey = sourceKeyOf(row)
    }
    setRate(state.rate.value)
    loadWaveform()
    await element.play()
    // The user may have paused while play() was pending, and a late start must not override that.
    if (isCurrent() && state.phase.value === 'preparing') state.apply('started')
  }

  async function play(order: PlayOrder): Promise<void> {
    // Only a resume of the very same source keeps it. If the recording grew from 60000 to 90000
    // ms, its key differs and the source is loaded anew.
    if (order.action !== 'resume' || sourceKeyOf(order.row) !== loadedKey) release()
    try {
      await withinTime(PREPARE_TIMEOUT_MS, start(order), () => new Error('recording_prepare_timeout'))
    } catch (error) {
      if (order.isCurrent() && state.phase.value === 'preparing') fail('play', error)
    }
  }

  function pause(): void {
    state.requests.cancel()
    // A source that is not yet playing is dropped, so that it can't start by itself later. A
    // playing one is only paused and keeps its grant for the resume.
    if (state.phase.value === 'preparing') release()
    else element?.pause()
    // Without a source no grant is needed any longer, including one that is still on its way.
    if (!loadedKey) revokeGrants()
    state.apply('pause')
  }

  function seek(seconds: number): void {
    state.position.value = seconds
    if (element && loadedKey) element.currentTime = seconds
    // The next tap would start an ended recording anew, away from where the playhead stands.
    if (state.phase.value === 'ended') state.apply('pause')
  }

  function setRate(rate: number): void {
    state.rate.value = rate
    // Loading a source sets the rate back to the default one.
    if (element) element.playbackRate = element.defaultPlaybackRate = rate
  }

  return { play, pause, seek, setRate, release }
}
