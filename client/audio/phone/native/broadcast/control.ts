/** Starts and ends the broadcast. Only the user can do either, in the system's picker or its alert. */
import { t } from '@/locales'
import { broadcast, IosAppAudioBroadcastCancelledError } from '../../broadcastState'
import { phoneAudioPort } from '../../port'
import { untilAborted } from '../waiting'
import { followStatus, waitForIosBroadcastState } from './following'
import {
  broadcastFailure,
  iosAppAudio,
  type IosAppAudioPlugin,
  isIosAppAudioCaptureSupported,
  isRunning,
  readBroadcastStatus,
} from './plugin'
import { ensureIosAppAudioListeners } from './relay'

const FINISH_LIMIT_MS = 15_000
/**
 * Stopping waits for the user to act in the picker, while finishing waits only for the extension
 * to follow a message.
 */
const STOP_LIMIT_MS = 60_000

/**
 * The one start under way, shared by all who ask for it. It is set until that start has settled,
 * clearing up included.
 */
let pending: { done: Promise<void>; controller: AbortController } | null = null

/** Clearing up goes on after a step that failed, and the first failure stays the one that is told. */
async function tidy(what: string, step: () => Promise<unknown>): Promise<void> {
  try {
    await step()
  } catch (error) {
    console.warn(`[IosAppAudio] ${what} failed:`, error)
  }
}

async function resumeCapture(): Promise<void> {
  const phone = phoneAudioPort.getMobileAudioSession()
  if (phone) await (await phone.session()).resumeAfterBroadcastPicker()
}

/**
 * Shows the picker and polls until the broadcast runs, with no time limit of its own. After a
 * failure or an abort the order matters: a deferred start is taken back first, a broadcast that
 * has taken over is ended, and only then does the app resume its capture.
 */
async function waitForUser(
  plugin: IosAppAudioPlugin,
  signal: AbortSignal,
  keepCaptureUntilStarted: boolean,
): Promise<void> {
  try {
    await untilAborted(plugin.presentBroadcastPicker({ keepCaptureUntilStarted }), signal)
    await followStatus(
      plugin,
      (status) => {
        // Throwing from inside the check ends the polling. A missing app group counts only while
        // nothing runs.
        if (!isRunning(status) && status.appGroupAvailable === false) {
          throw broadcastFailure('uiText.iosAudioAppGroupUnavailable')
        }
        return isRunning(status)
      },
      signal,
    )
  } catch (error) {
    if (keepCaptureUntilStarted) {
      await tidy('taking back the start', async () => {
        const { handedOff } = await plugin.cancelBroadcastStart()
        if (handedOff) await finishIosBroadcast(t('uiText.iosAudioCancelled'), { waitForFinish: true })
      })
      if (error instanceof IosAppAudioBroadcastCancelledError) error.keptMicrophone = true
    }
    await tidy('resuming the capture', resumeCapture)
    throw error
  }
}

async function requestIosBroadcastStart(signal: AbortSignal): Promise<void> {
  const plugin = iosAppAudio()
  if (!plugin || !isIosAppAudioCaptureSupported()) throw broadcastFailure('uiText.iosAudioUnsupported')
  await ensureIosAppAudioListeners()
  const status = await readBroadcastStatus(plugin)
  // The steps above do not watch the signal, so a cancellation during them is noticed here, before
  // the picker. The capture was not touched yet, hence the microphone counts as kept.
  if (signal.aborted) {
    const reason: unknown = signal.reason
    if (reason instanceof IosAppAudioBroadcastCancelledError) reason.keptMicrophone = true
    throw reason
  }
  if (isRunning(status)) {
    console.info('[IosAppAudio] broadcasting already, no picker needed')
    return
  }
  console.info('[IosAppAudio] asking the user in the system picker')
  const isDeferred =
    phoneAudioPort.getMobileAudioSession() !== null && status.supportsDeferredCaptureHandoff === true
  // Set before the picker is shown, because presenting it again reads this value to ask in the
  // same way.
  broadcast.deferredHandoff.value = isDeferred
  await waitForUser(plugin, signal, isDeferred)
}

export function startIosBroadcast(): Promise<void> {
  if (pending) return pending.done
  const controller = new AbortController()
  broadcast.startPending.value = true
  // The callback of `finally` runs later than the assignment of `pending` below, even when the
  // request fails at once. So a failed start cannot stay behind as pending.
  const done = requestIosBroadcastStart(controller.signal).finally(() => {
    pending = null
    broadcast.startPending.value = false
    broadcast.deferredHandoff.value = false
  })
  pending = { done, controller }
  return done
}

export function cancelIosBroadcastStart(): boolean {
  pending?.controller.abort(new IosAppAudioBroadcastCancelledError())
  // The aborted start is still clearing up and therefore still pending, so true means that there
  // was one to cancel.
  return pending !== null
}

/**
 * Returns only when the clearing up is through. The cancellation itself is the expected end and is
 * swallowed; another failure still reaches the caller.
 */
export async function abortIosBroadcastStart(): Promise<void> {
  const start = pending?.done
  if (!cancelIosBroadcastStart()) return
  try {
    await start
  } catch (error) {
    if (!(error instanceof IosAppAudioBroadcastCancelledError)) throw error
  }
}

export async function presentIosBroadcastPicker(): Promise<boolean> {
  if (!pending) return false
  await iosAppAudio()?.presentBroadcastPicker({ keepCaptureUntilStarted: broadcast.deferredHandoff.value })
  return true
}

/**
 * False means that nothing was running to be ended. True means that the message was sent and, with
 * `waitForFinish`, that the broadcast is over; if it is not over in time, this throws.
 */
export async function finishIosBroadcast(
  message: string,
  { waitForFinish = false }: { waitForFinish?: boolean } = {},
): Promise<boolean> {
  const plugin = iosAppAudio()
  if (!plugin) return false
  await ensureIosAppAudioListeners()
  if (!isRunning(await readBroadcastStatus(plugin))) return false
  await plugin.sendControl({ action: 'finish_broadcast', payload: { message } })
  if (waitForFinish) await waitForIosBroadcastState(plugin, false, FINISH_LIMIT_MS)
  return true
}

export async function stopIosBroadcast(): Promise<void> {
  const plugin = iosAppAudio()
  if (!plugin) return
  await ensureIosAppAudioListeners()
  // Only `broadcasting` counts here, so a fresh heartbeat alone brings up no picker.
  const { broadcasting } = await plugin.getStatus()
  if (!broadcasting) {
    broadcast.active.value = false
    await plugin.clearRealtimeSession()
    return
  }
  await plugin.presentBroadcastPicker()
  await waitForIosBroadcastState(plugin, false, STOP_LIMIT_MS)
  // A timeout throws before this line, so the session stays configured and the capture is not
  // resumed while the broadcast may still run.
  await plugin.clearRealtimeSession()
  await resumeCapture()
}
