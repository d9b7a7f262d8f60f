/*
 * Runs one browser WebSocket at a time and turns its events into the link's callbacks. The
 * variable current decides who is heard: handlers compare their own socket with it, so a replaced
 * or ended one falls silent. The promise of connect settles on the first of open, error, close or
 * end, and later rejections have no effect.
 */
import { CONNECTION_ERROR, NoSocketError, closedBeforeOpen } from '../worker/transport'
import type { LinkEvents, SocketLink } from './link'

/** A socket on the interface thread. Only the newest one is heard. */
export function createDirectLink(events: LinkEvents): SocketLink {
  let current: WebSocket | null = null
  let rejectPending: (error: Error) => void = () => undefined

  const isOpen = (): boolean => current?.readyState === WebSocket.OPEN

  function end(reason: string): void {
    const ending = current
    // Cleared before closing, so the close event finds its socket stale and onClose is not called
    // for an end that was asked for.
    current = null
    rejectPending(closedBeforeOpen(1000, reason))
    ending?.close()
  }

  function openSocket(url: string): WebSocket {
    try {
      return new WebSocket(url)
    } catch {
      // The platform's own words would quote the address, and with it the access token.
      throw new NoSocketError(CONNECTION_ERROR)
    }
  }

  async function connect(url: string): Promise<void> {
    end('replaced')
    const socket = openSocket(url)
    current = socket
    await new Promise<void>((resolve, reject) => {
      rejectPending = reject
      const on = <Name extends keyof WebSocketEventMap>(
        name: Name,
        react: (event: WebSocketEventMap[Name]) => void,
      ): void =>
        socket.addEventListener(name, (event) => {
          if (socket === current) react(event)
          else if (name === 'close') console.debug('[WebSocket] stale socket closed')
        })

      on('open', () => {
        events.onOpen()
        resolve()
      })
      on('message', ({ data }) => {
        if (typeof data === 'string') events.onText(data)
      })
      on('error', () => reject(new Error(CONNECTION_ERROR)))
      on('close', ({ code, reason, wasClean }) => {
        // Cleared before onClose runs, so that a handler which connects again at once does not end
        // this socket a second time.
        current = null
        reject(closedBeforeOpen(code, reason))
        events.onClose({ code, reason, wasClean })
      })
    })
  }

  function send(data: string | ArrayBuffer): boolean {
    if (!current || !isOpen()) return false
    current.send(data)
    return true
  }

  return {
    connect,
    isOpen,
    sendText: send,
    sendBinary: send,
    end,
    // Unlike end, this leaves current in place, so the close event still reaches onClose.
    forceClose: (code, reason) => current?.close(code, reason),
    bufferedAmount: () => current?.bufferedAmount ?? 0,
    diagnosticState: () => ({
      actual: current?.bufferedAmount ?? 0,
      actualAt: Date.now(),
      readyState: current?.readyState ?? WebSocket.CLOSED,
    }),
    socket: () => current,
  }
}
