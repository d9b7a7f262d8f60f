import type { SocketCloseEvent } from '@/core/events'
import type { PingRecord } from '@/core/socket'

/** What a connection tells the socket client, whoever owns the socket. */
export interface LinkEvents {
  onOpen: () => void
  onText: (text: string) => void
  /** After each ping and each of its answers, in times of this thread. */
  onPings: (record: Readonly<PingRecord>) => void
  /** The service has said nothing for so long that the connection is being given up. */
  onSilence: () => void
  /** The connection ended, and not by `end`. */
  onClose: (event: SocketCloseEvent) => void
}

/** One connection at a time, either on this thread or in the worker. */
export interface SocketLink {
  /**
   * Resolves when open. An earlier connection is ended first. After a failure `onClose` follows, except
   * after a `NoSocketError`.
   */
  connect: (url: string) => Promise<unknown>
  isOpen: () => boolean
  sendText: (text: string) => boolean
  sendBinary: (frame: ArrayBuffer) => boolean
  /** Ends the connection for good: nothing more is heard of it, its close included. */
  end: (reason: string) => void
  bufferedAmount: () => number
  diagnosticState: () => object
  /** The platform's socket, when it lives on this thread. */
  socket: () => WebSocket | null
}

export const CONNECTION_ERROR = 'WebSocket 连接错误'

export function closedBeforeOpen(code: number, reason: string): Error {
  return new Error(`WebSocket close - code: ${code}, reason: ${reason || 'unknown'}`)
}
