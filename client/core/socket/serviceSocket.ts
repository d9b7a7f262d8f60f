import type { Timers } from '@shared/util/timers'
import { type PingRecord, type PingRules, createPings, soundDelayMs, unansweredMs } from './pings'

/** Ends that this side brings about. The service's own codes stand beside what they mean. */
export const SOCKET_CLOSE = {
  ORDERLY: 1000,
  /** The platform's word for a line that broke. */
  ABNORMAL: 1006,
  NO_ANSWER: 4001,
  /** Made up for a platform that reports no close after `NO_ANSWER`. */
  NO_CLOSE: 4002,
  NOT_OPENED: 4006,
} as const

export interface SocketEnd {
  code: number
  reason: string
  wasClean: boolean
  /** By the other side or the network; by the opening limit; or because no ping was answered. */
  by: 'service' | 'openingLimit' | 'silence'
  wasOpen: boolean
}

export interface ServiceSocketOptions {
  /** Holds a token or a ticket, so nothing here quotes it. */
  url: string
  timers: Timers
  /** A handshake that nobody answers would else keep the user out for minutes. */
  openWithinMs: number
  /** Null for a service that answers none. */
  ping: PingRules | null
  /** How long the platform may take to report the close of a dead line. At once when absent. */
  closeWithinMs?: number
  now?: () => number
  createSocket?: (url: string) => WebSocket
  onOpen: () => void
  onText: (text: string) => void
  /** After each ping and each of its answers. */
  onPings?: (record: Readonly<PingRecord>) => void
  /** The line counts as dead. `onEnd` follows, unless `close` comes first. */
  onSilence?: () => void
  /** Once, and never after `close`. */
  onEnd: (end: SocketEnd) => void
}

/** The platform refused to create a socket. Its own words would quote the address. */
export class NoSocketError extends Error {
  constructor(message = 'The socket could not be created') {
    super(message)
  }
}

export interface ServiceSocket {
  isOpen: () => boolean
  /** False when it was not handed to the connection. */
  sendText: (text: string) => boolean
  /**
   * With an age limit, sound is refused while the line is further behind: what was sent last would arrive
   * too late to be of use. What becomes of refused sound is the caller's decision.
   */
  sendSound: (frame: ArrayBuffer | ArrayBufferView<ArrayBuffer>, maxAgeMs?: number) => boolean
  /** How far the line is behind, as the oldest unanswered ping shows. `bufferedAmount` says little. */
  unansweredMs: () => number
  /** How long sound that is sent now will wait behind what went before. */
  soundDelayMs: () => number
  bufferedAmount: () => number
  pings: () => Readonly<PingRecord> | null
  /** For a connection that is only kept open for its last words. */
  stopPings: () => void
  /** Ends the connection for good: nothing more is heard of it. Null leaves it to the platform what it says. */
  close: (code?: number | null, reason?: string) => void
  /** The platform's own, for diagnostics alone. */
  socket: WebSocket
}

/** Of 16-bit mono sound at 16 kHz. */
const SOUND_BYTES_PER_MS = 32

/** One connection to the service, from its opening to its end. Whoever wants another opens another. */
export function openServiceSocket(options: ServiceSocketOptions): ServiceSocket {
  const { timers, now = () => performance.now(), createSocket = (url) => new WebSocket(url) } = options
  const socket = create()
  let phase: 'opening' | 'open' | 'closing' | 'ended' = 'opening'
  let callOff = timers.after(options.openWithinMs, () => {
    finish({ code: SOCKET_CLOSE.NOT_OPENED, reason: 'open_timeout', wasClean: false }, 'openingLimit')
  })
  const pings =
    options.ping &&
    createPings({
      rules: options.ping,
      timers,
      now,
      send: sendText,
      onLost: closeForSilence,
      onChange: options.onPings,
    })

  function create(): WebSocket {
    try {
      const created = createSocket(options.url)
      created.binaryType = 'arraybuffer'
      return created
    } catch {
      throw new NoSocketError()
    }
  }

  const isOpen = (): boolean => phase === 'open' && socket.readyState === 1

  /** A code or a reason that the platform refuses must not keep the line open. */
  function closeSocket(code: number | null = SOCKET_CLOSE.ORDERLY, reason = ''): void {
    try {
      if (code === null) socket.close()
      else socket.close(code, reason)
    } catch {
      socket.close()
    }
  }

  function silence(): void {
    phase = 'ended'
    callOff()
    pings?.stop()
  }

  function finish(end: Pick<SocketEnd, 'code' | 'reason' | 'wasClean'>, by: SocketEnd['by']): void {
    const wasOpen = phase !== 'opening'
    silence()
    if (by !== 'service') closeSocket(end.code, end.reason)
    options.onEnd({ ...end, by, wasOpen })
  }

  function closeForSilence(): void {
    options.onSilence?.()
    const dead = { code: SOCKET_CLOSE.NO_ANSWER, reason: 'heartbeat_timeout', wasClean: false }
    if (!options.closeWithinMs) return finish(dead, 'silence')
    phase = 'closing'
    pings?.stop()
    callOff = timers.after(options.closeWithinMs, () => {
      finish({ code: SOCKET_CLOSE.NO_CLOSE, reason: 'close_fallback_timeout', wasClean: false }, 'silence')
    })
    closeSocket(dead.code, dead.reason)
  }

  function send(data: string | ArrayBuffer | ArrayBufferView<ArrayBuffer>): boolean {
    if (!isOpen()) return false
    try {
      socket.send(data)
      return true
    } catch {
      return false
    }
  }

  function sendText(text: string): boolean {
    return send(text)
  }

  const delayMs = (): number => (pings ? soundDelayMs(pings.record(), now()) : 0)
  const isBehind = (maxAgeMs: number): boolean =>
    delayMs() > maxAgeMs || socket.bufferedAmount > maxAgeMs * SOUND_BYTES_PER_MS

  socket.addEventListener('open', () => {
    if (phase !== 'opening') return
    phase = 'open'
    callOff()
    options.onOpen()
    if (isOpen()) pings?.start()
  })
  socket.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
    if (phase !== 'open' || typeof data !== 'string') return
    pings?.hear(data)
    options.onText(data)
  })
  socket.addEventListener('close', ({ code, reason, wasClean }) => {
    if (phase === 'ended') return
    finish({ code, reason, wasClean }, phase === 'closing' ? 'silence' : 'service')
  })

  return {
    isOpen,
    sendText,
    sendSound(frame, maxAgeMs = Number.POSITIVE_INFINITY) {
      if (!isOpen()) return false
      const wasSent = !isBehind(maxAgeMs) && send(frame)
      pings?.noteSound(wasSent)
      return wasSent
    },
    unansweredMs: () => (pings ? unansweredMs(pings.record(), now()) : 0),
    soundDelayMs: delayMs,
    bufferedAmount: () => socket.bufferedAmount,
    pings: () => pings?.record() ?? null,
    stopPings: () => pings?.stop(),
    close(code, reason) {
      if (phase === 'ended') return
      silence()
      closeSocket(code, reason)
    },
    socket,
  }
}
