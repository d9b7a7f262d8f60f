/** The phone's engine: the plugin plays, and the state here follows what it reports. */
import type { PlaybackControl, RecordingPlaybackState } from '@shared/phoneRecordings'
import { warnOnly } from '../bridge/log'
import type { NativePlayback } from '../bridge/types'
import { type PlayerState, type PlayOrder, PREPARE_TIMEOUT_MS, warnPlayFailed } from './state'

interface NativePlay {
  token: string
  native: NativePlayback
  unsubscribe(): void
  watchdog?: ReturnType<typeof setTimeout>
}

export function createNativePlayer(state: PlayerState, onClosed: () => void) {
  let current: NativePlay | null = null
  // The highest revision taken so far. It is kept from one play to the next and starts over only
  // in release.
  let lastRevision = -1

  function forget(): void {
    clearTimeout(current?.watchdog)
    current?.unsubscribe()
    current = null
  }

  // Does nothing for a play that has been replaced, so a late timer or rejected call of an old
  // play can't fail the new one.
  function fail(failed: NativePlay, { stopOutput }: { stopOutput: boolean }): void {
    if (failed !== current) return
    forget()
    if (stopOutput) failed.native.stopOutput().catch(warnOnly('stopping the player'))
    state.apply('failure')
    warnPlayFailed()
  }

  function follow(reported: RecordingPlaybackState): void {
    // Reports may come late or twice: after revision 7, another 7 or a 6 is dropped, as is a
    // report with the token of another play.
    if (!current || reported.token !== current.token || reported.revision <= lastRevision) return
    // A closed report is let through whatever its id, since there may be no recording left to
    // name.
    if (reported.phase !== 'closed' && reported.id !== state.currentId.value) return
    lastRevision = reported.revision
    // Any phase past preparing shows that the player has answered, so the time limit ends, even if
    // the report is an error.
    if (reported.phase !== 'preparing') clearTimeout(current.watchdog)
    if (reported.phase === 'closed') return onClosed()
    if (reported.error) return fail(current, { stopOutput: false })
    state.phase.value = reported.phase
    state.playing.value = reported.playing
    state.position.value = reported.position
    state.rate.value = reported.rate
    // A duration of 0 tells nothing, so the one already known is kept.
    if (reported.duration > 0) state.duration.value = reported.duration
  }

  async function play(order: PlayOrder, native: NativePlayback): Promise<void> {
    const { library, row } = order
    // Read before forget() clears current. The token tells the plugin which play this one takes
    // over from.
    const previousToken = order.wasOpen ? (current?.token ?? null) : null
    const paused = order.action === 'pause'
    forget()
    // Subscribed before play is called, so that reports sent during the start are not missed.
    const own: NativePlay = { token: crypto.randomUUID(), native, unsubscribe: native.onState(follow) }
    current = own
    // Started only on shells that offer newCaptureOperation, and not for a paused play, which
    // isn't expected to begin sounding.
    if (library.bridge.newCaptureOperation && !paused) {
      own.watchdog = setTimeout(() => fail(own, { stopOutput: true }), PREPARE_TIMEOUT_MS)
    }
    try {
      await native.play({
        scope: library.scope,
        id: row.id,
        token: own.token,
        position: state.position.value,
        rate: state.rate.value,
        previousToken,
        paused,
      })
      if (!order.isCurrent()) return
      order.loadWaveform()
      // Catches up on the state after the start. If a newer report has arrived already, follow()
      // drops this one by its revision.
      follow(await native.snapshot())
    } catch (error) {
      warnOnly('playing')(error)
      // A report may have shown that the sound is playing although the call itself failed, and
      // then it is left to play.
      if (order.isCurrent() && state.phase.value !== 'playing') fail(own, { stopOutput: true })
    }
  }

  function control(action: PlaybackControl, value?: number): void {
    // Held on to, so that a rejection is charged to the play that the command was meant for, not
    // to a later one.
    const own = current
    own?.native.control(own.token, action, value).catch(() => fail(own, { stopOutput: true }))
  }

  return {
    play,
    control,
    isActive: (): boolean => current !== null,
    /** Reports may have been missed while the page was asleep. */
    catchUp: async (): Promise<void> =>
      current?.native.snapshot().then(follow, warnOnly('reading the playback state')),
    release(): void {
      forget()
      // Must go back below 0, so that the next report is accepted even if the numbering starts
      // over.
      lastRevision = -1
    },
  }
}
