import { fieldsOf } from '@shared/util/record'

/** As much of a message as the worker needs to know. Anything else stays with the page. */
export interface InspectedMessage {
  action: string
  data: unknown
  msg: unknown
}

/** Null for text that is no message; the page gets it all the same. */
export function inspect(text: string): InspectedMessage | null {
  try {
    const { action, data, msg } = fieldsOf(JSON.parse(text))
    return typeof action === 'string' ? { action, data, msg } : null
  } catch {
    return null // not JSON: the page reports it
  }
}
