/** How an `error` of the service is read. Worker and page must agree, or one stops while the other runs. */
import { fieldsOf } from '@shared/util/record'

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

/** The words stand in `msg` or else in `data`, bare or in an object. Empty when there are none. */
export function errorTextOf({ msg, data }: { msg?: unknown; data?: unknown }): string {
  const content = msg ?? data
  return textOf(content) || textOf(fieldsOf(content).msg) || textOf(fieldsOf(content).message)
}

/** The service's way to say that recognition has stopped answering. */
export function saysNoResponse(errorText: string): boolean {
  return errorText.includes('NoResponse')
}
