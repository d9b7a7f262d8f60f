/** Tells the phone's player who holds the audio, and makes sure that it has heard. */
import type { BusyKind, RecordingPlugin } from '@shared/phoneRecordings'
import { warnOnly } from '../log'
import { bounded } from './timeLimit'

const CONFIRM_TIMEOUT_MS = 3500
const STATE_TIMEOUT_MS = 1500
const HANDOFF_TIMEOUT = 'recording_handoff_timeout'

interface Release {
  operation: string
  confirmed: Promise<void>
}

export function createBusyKinds(plugin: RecordingPlugin) {
  /** Releases that the plugin hasn't confirmed: it would refuse to play. */
  const releases = new Map<BusyKind, Release>()

  async function confirm(kind: BusyKind, busy: boolean, operation: string): Promise<void> {
    try {
      await bounded(CONFIRM_TIMEOUT_MS, plugin.setPlaybackBusy({ kind, busy, operation }), HANDOFF_TIMEOUT)
    } catch (error) {
      // Only the answer may have been lost.
      const state = await bounded(STATE_TIMEOUT_MS, plugin.getPlaybackState(), HANDOFF_TIMEOUT).catch(
        warnOnly('reading the playback state'),
      )
      if (state?.busyOperations?.[kind] !== operation) throw error
    }
    if (releases.get(kind)?.operation === operation) releases.delete(kind)
  }

  function setBusy(kind: BusyKind, busy: boolean): Promise<void> {
    const operation = crypto.randomUUID()
    const confirmed = confirm(kind, busy, operation)
    if (busy) releases.delete(kind)
    else releases.set(kind, { operation, confirmed })
    return confirmed
  }

  function confirmRelease([kind, release]: [BusyKind, Release]): Promise<void> {
    // A kind that became busy meanwhile must not be set free again.
    return release.confirmed.catch(() =>
      releases.get(kind) === release ? confirm(kind, false, release.operation) : undefined,
    )
  }

  return { setBusy, confirmReleases: () => Promise.all([...releases].map(confirmRelease)) }
}
