/** How the service's messages are read. Worker and page must agree, or one stops while the other runs. */
import { fieldsOf, isRecord } from '@shared/util/record'

/** One text frame. Only `action` is certain; whoever handles an action checks the rest. */
export interface WsMessage {
  action: string
  data?: unknown
  msg?: unknown
  code?: unknown
  reasonCode?: unknown
}

/** Null for a frame that is not JSON or names no action. */
export function parseWsMessage(text: string): WsMessage | null {
  try {
    const message: unknown = JSON.parse(text)
    return isRecord(message) && typeof message.action === 'string'
      ? { ...message, action: message.action }
      : null
  } catch {
    return null // the page reports every frame that is no message
  }
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

/** The words of an `error` stand in `msg` or else in `data`, bare or in an object. Empty when there are none. */
export function errorTextOf({ msg, data }: { msg?: unknown; data?: unknown }): string {
  const content = msg ?? data
  return textOf(content) || textOf(fieldsOf(content).msg) || textOf(fieldsOf(content).message)
}

/** The service's way to say that recognition has stopped answering. */
export function saysNoResponse(errorText: string): boolean {
  return errorText.includes('NoResponse')
}
