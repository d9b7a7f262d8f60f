/** One side's socket. Only the current one, while it isn't sealed, may open, speak or report its end. */
import type { CallRequestAction, CallRequestData } from '@shared/service/callSocket'
import type { CallState } from './state'

const PING_INTERVAL_MS = 15_000
const ORDERLY = 1000

export interface CallSocketNeeds {
  state: CallState
  onOpened(url: string): void
  onText(text: string): void
  /** Nothing more will be heard on it. */
  onSilenced(): void
}

interface Connection {
  socket: WebSocket
  isSealed: boolean
  /** Sound goes out. Only the service's answer to a start switches this on. */
  hasUplink: boolean
}

export function createCallSocket({ state, onOpened, onText, onSilenced }: CallSocketNeeds) {
  let current: Connection | null = null
  let onSocketClosed: ((byThisSide: boolean) => void) | undefined

  function silence(): void {
    if (current) current.hasUplink = false
    onSilenced()
    state.started = false
  }

  /** Keeps the socket for a last `stop`. */
  function seal(): void {
    if (current) current.isSealed = true
    silence()
  }

  function forget(): WebSocket | undefined {
    const socket = current?.socket
    current = null
    silence()
    return socket
  }

  function disconnect(): void {
    forget()?.close(ORDERLY)
    state.localConnectionState = state.terminalState ? 'idle' : 'reconnecting'
  }

  /** Leaves the service the time to finish the call's record. */
  function retireSocket(delayMs: number): void {
    const socket = forget()
    if (socket) setTimeout(() => socket.close(ORDERLY), delayMs)
  }

  /** A socket that this side closes is forgotten first, so this is always a loss. */
  function reportLoss(): void {
    forget()
    if (!state.terminalState) {
      state.connectionState = 'connecting'
      state.localConnectionState = 'reconnecting'
    }
    onSocketClosed?.(false)
  }

  function open(url: string, onOpen: (() => void) | undefined, isStale: () => boolean): Promise<boolean> {
    const socket = new WebSocket(url)
    socket.binaryType = 'arraybuffer'
    const connection: Connection = { socket, isSealed: false, hasUplink: false }
    const isHeard = (): boolean => current === connection && !connection.isSealed
    let pings: ReturnType<typeof setInterval> | undefined
    current = connection

    return new Promise((resolve) => {
      socket.addEventListener('open', () => {
        if (!isHeard() || isStale()) {
          if (current === connection) current = null
          socket.close(ORDERLY)
          return resolve(false)
        }
        onOpened(url)
        state.localConnectionState = 'connected'
        pings = setInterval(() => isHeard() && send('ping'), PING_INTERVAL_MS)
        onOpen?.()
        resolve(true)
      })
      socket.addEventListener('message', ({ data }) => isHeard() && typeof data === 'string' && onText(data))
      socket.addEventListener('error', () => resolve(false))
      socket.addEventListener('close', () => {
        clearInterval(pings)
        resolve(false)
        if (isHeard()) reportLoss()
      })
    })
  }

  /** True once the socket is open and `onOpen` has run. Never fails. */
  async function connect(url: string, onOpen?: () => void, isStale = (): boolean => false): Promise<boolean> {
    if (isStale() || state.terminalState) return false
    disconnect()
    state.connectionState = 'connecting'
    state.localConnectionState = state.migrating || state.callStartedAt ? 'reconnecting' : 'connecting'
    try {
      return await open(url, onOpen, isStale)
    } catch {
      // The platform's error quotes the address, which holds a token or a ticket.
      console.warn('[CallLink] The socket could not be created')
      return false
    }
  }

  function send<Action extends CallRequestAction>(action: Action, data?: CallRequestData<Action>): boolean {
    if (current?.socket.readyState !== WebSocket.OPEN) return false
    if (current.isSealed && action !== 'stop') return false
    current.socket.send(JSON.stringify({ action, data }))
    return true
  }

  return {
    connect,
    send,
    disconnect,
    seal,
    retireSocket,
    setOnSocketClosed: (callback: (byThisSide: boolean) => void): void => void (onSocketClosed = callback),
    setUplink(isOn: boolean): void {
      if (current) current.hasUplink = isOn
    },
    /** There is no queue: in a conversation, sound that comes late is worse than none. */
    sendFrame(samples: Int16Array): void {
      if (!current?.hasUplink || current.socket.readyState !== WebSocket.OPEN) return
      current.socket.send(samples as Int16Array<ArrayBuffer>)
    },
  }
}

export type CallSocket = ReturnType<typeof createCallSocket>
