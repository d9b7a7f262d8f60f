/** One side's socket. Only the current one, while it isn't sealed, may open, speak or report its end. */
import type { CallRequestAction, CallRequestData } from '@shared/service/callSocket'
import { openServiceSocket, type PingRules, type ServiceSocket, SOCKET_CLOSE } from '@/core/socket'
import { steadyTimers } from '@/core/timers'
import { isTooOld } from './playback/age'
import { createSpeechLoss } from './speechLoss'
import type { CallState } from './state'

const OPENING_LIMIT_MS = 8000
/** There is no queue: in a conversation, sound that comes late is worse than none. */
const MAX_SOUND_AGE_MS = 1000
/** A thin line may never catch up. Another one begins with what is said now. */
const MAX_TIME_BEHIND_MS = 7000

/** A dead line is noticed within ten seconds; a service that pauses for a few keeps its calls. */
const PINGS: PingRules = {
  text: JSON.stringify({ action: 'ping' }),
  isAnswer: (text) => /"action"\s*:\s*"pong"/.test(text),
  everyMs: 2000,
  everyMsWithSound: 1000,
  lostAfterMs: 6000,
}

/** Of a connection that this side has not closed itself. An orderly end is the service's own decision. */
export type OnSocketClosed = (isOrderly: boolean) => void

export interface CallSocketNeeds {
  state: CallState
  /** With the time since the service was last heard. */
  onOpened(url: string, gapMs: number): void
  onText(text: string): void
  /** Nothing more will be heard on it. */
  onSilenced(): void
}

interface Connection {
  line: ServiceSocket
  isSealed: boolean
  /** Sound goes out. Only the service's answer to a start switches this on. */
  hasUplink: boolean
  /** All that has come since then was too old to be played. */
  behindSince: number | null
  /** Answers whoever waits for it to open. */
  answer(isOpen: boolean): void
}

export function createCallSocket({ state, onOpened, onText, onSilenced }: CallSocketNeeds) {
  let current: Connection | null = null
  let heardAt = 0
  /** Once the service has answered a ping, each further connection is judged by them from the start. */
  let knowsPings = false
  let onSocketClosed: OnSocketClosed | undefined
  const speechLoss = createSpeechLoss(state)

  function silence(): void {
    if (current) current.hasUplink = false
    onSilenced()
    state.started = false
  }

  /** Keeps the socket for a last `stop`. */
  function seal(): void {
    if (current) current.isSealed = true
    current?.line.stopPings()
    silence()
  }

  function forget(): ServiceSocket | undefined {
    const left = current
    current = null
    left?.answer(false)
    silence()
    return left?.line
  }

  /** Also ends an attempt that still waits for the service's answer. */
  function disconnect(): void {
    forget()?.close()
    state.localConnectionState = state.terminalState ? 'idle' : 'reconnecting'
  }

  /** Leaves the service the time to finish the call's record. */
  function retireSocket(delayMs: number): void {
    const line = forget()
    line?.stopPings()
    if (line) steadyTimers.after(delayMs, () => line.close())
  }

  /** A socket that this side closes is forgotten first, so this is always a loss. */
  function reportLoss(isOrderly = false): void {
    forget()
    speechLoss.pause()
    if (!state.terminalState) {
      state.connectionState = 'connecting'
      state.localConnectionState = 'reconnecting'
    }
    onSocketClosed?.(isOrderly)
  }

  /** The age of what arrives now: it was under way together with the answer that is still to come. */
  const arrivalAgeMs = (): number =>
    current ? Math.max(current.line.unansweredMs(), current.line.pings()?.roundTripMs ?? 0) : 0

  /** It says something, but has been too late with it for too long. */
  function isTooThin(connection: Connection): boolean {
    connection.behindSince = isTooOld(arrivalAgeMs()) ? (connection.behindSince ?? Date.now()) : null
    return connection.behindSince !== null && Date.now() - connection.behindSince > MAX_TIME_BEHIND_MS
  }

  function open(url: string, onOpen: (() => void) | undefined, isStale: () => boolean): Promise<boolean> {
    return new Promise((answer) => {
      const isHeard = (): boolean => current === connection && !connection.isSealed
      const line = openServiceSocket({
        url,
        timers: steadyTimers,
        openWithinMs: OPENING_LIMIT_MS,
        ping: { ...PINGS, mayBeUnknown: !knowsPings },
        onPings: ({ answered }) => void (knowsPings ||= answered > 0),
        onOpen() {
          if (!isHeard() || isStale()) {
            if (current === connection) current = null
            line.close()
            return answer(false)
          }
          onOpened(url, Date.now() - heardAt)
          heardAt = Date.now()
          state.localConnectionState = 'connected'
          onOpen?.()
          answer(true)
        },
        onText(text) {
          if (!isHeard()) return
          heardAt = Date.now()
          if (!isTooThin(connection)) return onText(text)
          // What was still under way won't come any more.
          heardAt -= arrivalAgeMs()
          line.close()
          reportLoss()
        },
        onEnd({ code }) {
          answer(false)
          if (isHeard()) reportLoss(code === SOCKET_CLOSE.ORDERLY)
        },
      })
      const connection: Connection = { line, isSealed: false, hasUplink: false, behindSince: null, answer }
      current = connection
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
    } catch (error) {
      console.warn('[CallLink] No connection:', error)
      return false
    }
  }

  function send<Action extends CallRequestAction>(action: Action, data?: CallRequestData<Action>): boolean {
    if (!current || (current.isSealed && action !== 'stop')) return false
    return current.line.sendText(JSON.stringify({ action, data }))
  }

  return {
    connect,
    send,
    disconnect,
    seal,
    retireSocket,
    setOnSocketClosed: (callback: OnSocketClosed): void => void (onSocketClosed = callback),
    setUplink(isOn: boolean): void {
      if (current) current.hasUplink = isOn
      if (!isOn) speechLoss.forget()
    },
    sendFrame(samples: Int16Array): void {
      if (!current?.hasUplink) return
      const { line } = current
      const wasSent = line.sendSound(samples as Int16Array<ArrayBuffer>, MAX_SOUND_AGE_MS)
      speechLoss.note(samples.length, wasSent, line.soundDelayMs())
    },
    arrivalAgeMs,
  }
}

export type CallSocket = ReturnType<typeof createCallSocket>
