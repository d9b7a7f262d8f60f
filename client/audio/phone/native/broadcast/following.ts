/*
 * Waits for the extension by polling its status every 250 ms. The timed wait is the plain one with
 * a check that throws once its limit has passed. Each poll also refreshes the shared flag that
 * tells whether a broadcast is active.
 */
import type { MessageKey } from '@/locales'
import { sleepUnlessAborted, untilAborted } from '../waiting'
import {
  broadcastFailure,
  type IosAppAudioPlugin,
  type IosAppAudioStatus,
  isRunning,
  readBroadcastStatus,
} from './plugin'

const POLL_MS = 250

/** Asks for the status again and again, until the answer decides or the signal is aborted. */
export async function followStatus(
  plugin: IosAppAudioPlugin,
  isDecided: (status: IosAppAudioStatus) => boolean,
  signal?: AbortSignal,
): Promise<void> {
  while (!isDecided(await untilAborted(readBroadcastStatus(plugin), signal)))
    await sleepUnlessAborted(POLL_MS, signal)
}

function nameTimeout(wanted: boolean, status: IosAppAudioStatus): MessageKey {
  if (!wanted) return 'uiText.iosAudioStopTimeout'
  if (status.appGroupAvailable === false) return 'uiText.iosAudioAppGroupUnavailable'
  return status.heartbeatFresh ? 'uiText.iosAudioStartTimeout' : 'uiText.iosAudioExtensionNotRunning'
}

export async function waitForIosBroadcastState(
  plugin: IosAppAudioPlugin,
  wanted: boolean,
  limitMs: number,
): Promise<void> {
  const deadline = Date.now() + limitMs
  await followStatus(plugin, (status) => {
    if (isRunning(status) === wanted) return true
    // The wanted state is checked first, so an answer that brings it counts even after the
    // deadline. The limit is looked at only when an answer arrives.
    if (Date.now() < deadline) return false
    throw broadcastFailure(nameTimeout(wanted, status))
  })
}
