import { isRecord } from '@shared/util/record'

/** The frames that client and service exchange on a socket, and what its closes mean. */
export { WsAction } from '@shared/service/socketActions'

/** One text frame. Only `action` is certain; whoever handles an action checks the rest. */
export interface WsMessage {
  action: string
  data?: unknown
  msg?: unknown
  code?: unknown
  reasonCode?: unknown
}

/** Errors with these reasons reach their handler whole, so that it can act on the reason. */
export const STRUCTURED_ERROR_REASON_CODES: ReadonlySet<unknown> = new Set([
  'task_already_completed',
  'task_deleted',
  'AI_SUMMARY_INPUT_TOO_SHORT',
  'AI_SUMMARY_CONTENT_INAPPROPRIATE',
])

export const WsCloseEventCode = { NORMAL_CLOSURE: 1000, GOING_AWAY: 1001 } as const

/** A close that means more than a lost line. */
export const CLOSE_TOKEN_REJECTED = 4401

/** Null for a frame that is not JSON or names no action. */
export function parseWsMessage(text: string): WsMessage | null {
  try {
    const message: unknown = JSON.parse(text)
    return isRecord(message) && typeof message.action === 'string'
      ? { ...message, action: message.action }
      : null
  } catch {
    return null // the caller reports every frame that is no message
  }
}
