/**
 * A stop over the socket counts only when the service has confirmed it and has then closed the
 * connection. Everything else fails the wait, and the stop goes another way.
 */
import { fieldsOf } from '@shared/util/record'
import { eventBus, type WebsocketClosePayload } from '@/core/events'
import type { Timers } from '@shared/util/timers'
import { TransError, TransErrorType, taskError } from '../feedback/errors'
import type { StopTaskOptions } from '../types'

/**
 * Runs from the request to the answer. The close has a limit of its own that begins with the
 * answer, so a whole wait can take up to about 28 seconds.
 */
const STOP_RESPONSE_TIMEOUT_MS = 8000
const STOP_CLOSE_TIMEOUT_MS = 20_000

export interface StopConfirmationOptions {
  sendStop(options?: StopTaskOptions): boolean
  /** The service has taken the stop: nothing more is captured or spoken. */
  quiet(): void
  timers: Timers
}

export function createWsStopController(options: StopConfirmationOptions) {
  // At most one wait exists at a time. Null means that nobody waits, and settling then does
  // nothing.
  let pending: { hasResponse: boolean; settle: (error?: Error) => void } | null = null
  let cancelTimer: (() => void) | null = null

  const stopFailed = (type: TransErrorType) => taskError(type, 'transRecord.stopTaskFailed')
  const settlePending = (error?: Error): void => pending?.settle(error)

  function onSocketClose({ event, role }: WebsocketClosePayload): void {
    // A close that carries no role is taken as one of the task's own socket.
    if (role && role !== 'core-trans') return
    // Once the answer is there, a close completes the stop whatever its code, so even 1006
    // resolves the wait.
    if (pending?.hasResponse) return settlePending()
    const closed = `WebSocket closed before stop response: ${event.code} ${event.reason}`.trimEnd()
    settlePending(new TransError(TransErrorType.NETWORK_ERROR, closed))
  }

  function waitForWsStopCompletion(stop?: StopTaskOptions): Promise<void> {
    // A caller who still waits is rejected with STATE_ERROR before the new wait replaces it;
    // otherwise that promise would never settle.
    clearPendingWsStopRequest()
    return new Promise((resolve, reject) => {
      const giveUp = () => settlePending(stopFailed(TransErrorType.NETWORK_ERROR))
      cancelTimer = options.timers.after(STOP_RESPONSE_TIMEOUT_MS, giveUp)
      eventBus.on('websocket:close', onSocketClose)
      pending = {
        hasResponse: false,
        settle(error) {
          // Cleared first, so that a later close, timeout or settle finds nothing left to act on.
          pending = null
          cancelTimer?.()
          eventBus.off('websocket:close', onSocketClose)
          if (error) reject(error)
          else resolve()
        },
      }
      // Relies on pending being set above: a stop that could not be sent fails at once, not after
      // eight seconds.
      if (!options.sendStop(stop)) giveUp()
    })
  }

  function handleStopResponse(data: unknown): void {
    // A repeated answer must neither renew the close limit nor call quiet again.
    if (!pending || pending.hasResponse) return
    if (fieldsOf(data).status !== 'idle') return settlePending(stopFailed(TransErrorType.STATE_ERROR))
    pending.hasResponse = true
    // Without this the first limit would still fail the wait at eight seconds, although the answer
    // had come.
    cancelTimer?.()
    options.quiet()
    cancelTimer = options.timers.after(STOP_CLOSE_TIMEOUT_MS, () =>
      settlePending(stopFailed(TransErrorType.NETWORK_ERROR)),
    )
  }

  /** Whoever still waits is released, so that nothing stays blocked. */
  function clearPendingWsStopRequest(): void {
    settlePending(stopFailed(TransErrorType.STATE_ERROR))
  }

  return {
    waitForWsStopCompletion,
    handleStopResponse,
    clearPendingWsStopRequest,
    resolvePendingWsStopRequest: (): void => settlePending(),
    rejectPendingWsStopRequest: (error: Error): void => settlePending(error),
  }
}

export type WsStopController = ReturnType<typeof createWsStopController>
