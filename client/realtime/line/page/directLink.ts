/*
 * Keeps at most one service socket on the interface thread and passes its text, pings, silence and
 * end on to the given events. Connecting first ends the socket before it, then waits until the new
 * one opens, fails or is replaced. The current socket and the pending rejection are shared by
 * these steps, and without a socket the queries answer false, zero, null or closed.
 */
import { NoSocketError, openServiceSocket } from '@/core/socket'
import type { ServiceSocket } from '@/core/socket'
import { steadyTimers } from '@/core/timers'
import { LINE_RULES } from '../lineRules'
import { CONNECTION_ERROR, closedBeforeOpen } from './link'
import type { LinkEvents, SocketLink } from './link'

/** A socket on the interface thread. Only the newest one is heard. */
export function createDirectLink(events: LinkEvents): SocketLink {
  let current: ServiceSocket | null = null
  let rejectPending: (error: Error) => void = () => undefined

  function end(reason: string): void {
    const ending = current
    current = null
    // Fails a connect that still waits; after the opening this changes nothing, because a promise
    // settles only once.
    rejectPending(closedBeforeOpen(1000, reason))
    ending?.close(null)
  }

  function open(url: string, onOpen: () => void): ServiceSocket {
    try {
      return openServiceSocket({
        ...LINE_RULES,
        url,
        timers: steadyTimers,
        onOpen,
        onText: events.onText,
        onPings: events.onPings,
        onSilence: events.onSilence,
        onEnd({ code, reason, wasClean }) {
          // Cleared before onClose is told, so a listener that asks isOpen there already gets
          // false.
          current = null
          rejectPending(new Error(CONNECTION_ERROR))
          events.onClose({ code, reason, wasClean })
        },
      })
    } catch {
      throw new NoSocketError(CONNECTION_ERROR)
    }
  }

  async function connect(url: string): Promise<void> {
    end('replaced')
    await new Promise<void>((resolve, reject) => {
      rejectPending = reject
      // If open throws inside this executor, the promise rejects with the NoSocketError, and
      // current stays null as end left it.
      current = open(url, () => {
        events.onOpen()
        resolve()
      })
    })
  }

  return {
    connect,
    isOpen: () => current?.isOpen() ?? false,
    sendText: (text) => current?.sendText(text) ?? false,
    sendBinary: (frame) => current?.sendSound(frame) ?? false,
    end,
    bufferedAmount: () => current?.bufferedAmount() ?? 0,
    diagnosticState: () => ({
      actual: current?.bufferedAmount() ?? 0,
      actualAt: Date.now(),
      readyState: current?.socket.readyState ?? WebSocket.CLOSED,
    }),
    socket: () => current?.socket ?? null,
  }
}
