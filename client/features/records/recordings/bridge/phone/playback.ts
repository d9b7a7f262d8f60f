/** The phone's player. One token is current at a time: a play that was overtaken never reaches the plugin. */
import type { PlayRequest, RecordingPlugin } from '@shared/phoneRecordings'
import { warnOnly } from '../log'
import type { NativePlayback } from '../types'
import { createBusyKinds } from './busy'
import { LISTENER_TIMEOUT, type Listeners } from './listeners'
import { bounded } from './timeLimit'

const LISTENER_TIMEOUT_MS = 15_000
const DISPATCH_TIMEOUT_MS = 15_000
const STOP_TIMEOUT_MS = 2500

export function createPhonePlayback(plugin: RecordingPlugin, listeners: Listeners) {
  const busyKinds = createBusyKinds(plugin)
  let currentToken: string | null = null
  let lastDispatch: Promise<void> = Promise.resolve()
  let lastRevoke: Promise<unknown> = Promise.resolve()
  // The operation play that still waits for its first state. A newer play replaces the entry and a
  // revoke clears it, so the older one then depends on its own answer or the time limit.
  let waitingPlay: { token: string; onAnswered(): void } | null = null

  async function playPlainly(request: PlayRequest): Promise<void> {
    await bounded(LISTENER_TIMEOUT_MS, listeners.registered(), LISTENER_TIMEOUT)
    await lastRevoke
    // A revoke or another play may have come during the waits above. An overtaken request then
    // resolves without having played.
    if (currentToken === request.token) await plugin.play(request)
  }

  function revokePlainly(playbackOnly: boolean): Promise<void> {
    // Cleared before the plugin is asked, so that a play still waiting finds its token gone.
    currentToken = null
    const revoked = plugin.revokePlayback({ playbackOnly })
    // The next plain play waits for this caught copy, so a failed stop doesn't fail it; the caller
    // of the revoke still sees the failure.
    lastRevoke = revoked.catch(warnOnly('stopping the player'))
    return revoked
  }

  async function sendPlay(request: PlayRequest): Promise<void> {
    await busyKinds.confirmReleases()
    await bounded(LISTENER_TIMEOUT_MS, listeners.registered('playback'), LISTENER_TIMEOUT)
    if (currentToken === request.token) await plugin.play({ ...request, operation: crypto.randomUUID() })
  }

  /** A state of this token proves that the call arrived, also when its answer is lost. */
  function playAsOperation(request: PlayRequest): Promise<void> {
    const answered = new Promise<void>((onAnswered) => {
      waitingPlay = { token: request.token, onAnswered }
    })
    // Whichever comes first counts: a state with this token or the end of `sendPlay`. The limit
    // covers the waits inside `sendPlay` as well.
    const dispatch = Promise.race([answered, sendPlay(request)])
    return bounded(DISPATCH_TIMEOUT_MS, dispatch, 'recording_prepare_timeout')
  }

  function revokeAsOperation(playbackOnly: boolean): Promise<void> {
    waitingPlay = null
    currentToken = null
    const options = { playbackOnly, operation: crypto.randomUUID() }
    const ask = () => bounded(STOP_TIMEOUT_MS, plugin.revokePlayback(options), 'recording_stop_timeout')
    // Any failure, not just a timeout, leads to one more try with the same operation. Two silent
    // attempts make 2 × 2500 ms, so the caller hears after about 5 s.
    return ask().catch(ask)
  }

  return function playbackFor(hasOperations: boolean) {
    const revoke = hasOperations ? revokeAsOperation : revokePlainly
    const nativePlayback: NativePlayback = {
      setBusy: hasOperations ? busyKinds.setBusy : (kind, busy) => plugin.setPlaybackBusy({ kind, busy }),
      stopOutput: () => revoke(true),
      snapshot: () => plugin.getPlaybackState(),
      onState: (callback) =>
        listeners.subscribe('playback', (state) => {
          if (waitingPlay?.token === state.token) waitingPlay.onAnswered()
          callback(state)
        }),
      play(request) {
        currentToken = request.token
        lastDispatch = hasOperations ? playAsOperation(request) : playPlainly(request)
        return lastDispatch
      },
      async control(token, action, value) {
        // A control must not overtake its play. When that play failed, the await throws and the
        // control is rejected too.
        await lastDispatch
        if (token === currentToken) await plugin.controlPlayback({ token, action, value })
      },
    }
    return { nativePlayback, revokePlayback: () => revoke(false) }
  }
}
