import { WsAction } from '@shared/service/socketActions'
import type { ServiceSocketOptions } from '@/core/socket'

export const PING_TEXT = JSON.stringify({ action: WsAction.PING })
export const PING_INTERVAL_MS = 5000
export const MAX_MISSED_PONGS = 3
export const CLOSE_FALLBACK_MS = 3000

export const WsCloseEventCode = { NORMAL_CLOSURE: 1000, GOING_AWAY: 1001 } as const

/** A close that means more than a lost line. */
export const CLOSE_TOKEN_REJECTED = 4401

/** How a connection to the service is opened, watched and given up, on the page and in the worker. */
export const LINE_RULES = {
  openWithinMs: 10_000,
  closeWithinMs: CLOSE_FALLBACK_MS,
  ping: {
    text: PING_TEXT,
    isAnswer: (text) => /"action"\s*:\s*"pong"/.test(text),
    everyMs: PING_INTERVAL_MS,
    everyMsWithSound: 1000,
    lostAfterMs: PING_INTERVAL_MS * MAX_MISSED_PONGS,
  },
} satisfies Partial<ServiceSocketOptions>
