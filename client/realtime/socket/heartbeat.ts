import type { Timers } from '@shared/util/timers'

export const PING_INTERVAL_MS = 5000
export const MAX_MISSED_PONGS = 3

export interface HeartbeatOptions {
  timers: Timers
  now: () => number
  /** Runs at every tick, connected or not. */
  onTick: () => void
  /** False when there is no connection to send on. */
  sendPing: () => boolean
  isConnected: () => boolean
  onRoundTrip: (ms: number) => void
  /** Nothing has been heard for three pings. */
  onLost: (missedPongs: number) => void
}

/** What was heard on the connection since it opened. Times are of the heartbeat's clock. */
function silence() {
  return {
    lastPingAt: null as number | null,
    pendingPingAt: null as number | null,
    lastPongAt: null as number | null,
    lastRoundTripMs: null as number | null,
    lastServerMessageAt: null as number | null,
    lastServerMessageAction: null as string | null,
    lastBusinessMessageAt: null as number | null,
    lastBusinessMessageAction: null as string | null,
    serverMessages: 0,
    businessMessages: 0,
    pings: 0,
    pongs: 0,
  }
}

export type HeartbeatRecord = ReturnType<typeof silence>

/** Asks the service every few seconds whether it is there. Any message of the service is an answer. */
export function createHeartbeat(options: HeartbeatOptions) {
  const { now } = options
  let heard = silence()
  /** When each ping went that has no pong yet, oldest first. */
  let unanswered: number[] = []
  let isWaiting = false
  let missedPongs = 0
  let cancelTicks: (() => void) | null = null

  function stop(): void {
    cancelTicks?.()
    cancelTicks = null
  }

  function ping(): void {
    if (!options.sendPing()) {
      console.error('[WebSocket] ping could not be sent')
      return
    }
    heard.lastPingAt = now()
    heard.pendingPingAt = heard.lastPingAt
    heard.pings += 1
    unanswered.push(heard.lastPingAt)
    isWaiting = true
  }

  function tick(): void {
    options.onTick()
    if (!options.isConnected()) return
    if (isWaiting) {
      missedPongs += 1
      console.warn(`[WebSocket] no answer to ping (${missedPongs} of ${MAX_MISSED_PONGS})`)
      if (missedPongs >= MAX_MISSED_PONGS) {
        stop()
        options.onLost(missedPongs)
        return
      }
    }
    ping()
  }

  function receivePong(): void {
    const at = now()
    heard.lastPongAt = at
    heard.lastRoundTripMs = heard.pendingPingAt === null ? null : at - heard.pendingPingAt
    if (heard.lastRoundTripMs !== null) options.onRoundTrip(heard.lastRoundTripMs)
    heard.pendingPingAt = null
    heard.pongs += 1
    unanswered.shift()
  }

  return {
    start(): void {
      stop()
      heard = silence()
      unanswered = []
      isWaiting = false
      missedPongs = 0
      cancelTicks = options.timers.every(PING_INTERVAL_MS, tick)
    },
    stop,
    receive(action: string): void {
      heard.lastServerMessageAt = now()
      heard.lastServerMessageAction = action
      heard.serverMessages += 1
      isWaiting = false
      missedPongs = 0
      if (action === 'pong') return receivePong()
      // A later pong would tell nothing about this ping's way any more.
      heard.pendingPingAt = null
      heard.lastBusinessMessageAt = heard.lastServerMessageAt
      heard.lastBusinessMessageAction = action
      heard.businessMessages += 1
    },
    /** How far the line is behind, also while other messages still come down it. */
    unansweredMs: (): number => (unanswered[0] === undefined ? 0 : now() - unanswered[0]),
    heard: (): Readonly<HeartbeatRecord> => heard,
  }
}
