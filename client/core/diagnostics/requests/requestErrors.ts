/** Errors in a fixed vocabulary, and the mark that tells a later report where an error began. */
import { fieldsOf, isRecord } from '@shared/util/record'
import type { DiagnosticFields } from '../types'
import { finiteNumber } from '../values'

const ERROR_NAMES: readonly unknown[] = [
  'Error',
  'TransError',
  'AxiosError',
  'CanceledError',
  'TypeError',
  'NotAllowedError',
  'NotFoundError',
  'InvalidStateError',
  'AbortError',
  'NotReadableError',
]
const TRANSPORT_CODES: readonly unknown[] = [
  'ERR_NETWORK',
  'ECONNABORTED',
  'ETIMEDOUT',
  'ERR_CANCELED',
  'ERR_BAD_REQUEST',
  'ERR_BAD_RESPONSE',
]
const TASK_ERROR_TYPES: readonly unknown[] = [
  'AUTH_ERROR',
  'DEVICE_ERROR',
  'NOT_CHOOSE_DEVICE_WARNING',
  'NETWORK_ERROR',
  'STATE_ERROR',
  'UNKNOWN_ERROR',
]
const ABORT_MESSAGE = 'Request aborted'
const TIMEOUT_MESSAGE = /^timeout (?:of \d+ms )?exceeded$/
/** The message with which the interpretation socket reports a connection that did not open. */
const SOCKET_CONNECT_MESSAGE = 'WebSocket 连接错误'

const known = (list: readonly unknown[], value: unknown): unknown => (list.includes(value) ? value : null)

function errorDetail(message: unknown): string {
  if (message === ABORT_MESSAGE) return 'xhr_abort'
  return typeof message === 'string' && TIMEOUT_MESSAGE.test(message) ? 'deadline' : 'unspecified'
}

function errorCategory({ code, message, response }: DiagnosticFields): string {
  if (code === 'ERR_CANCELED') return 'canceled'
  if (code === 'ECONNABORTED' && message === ABORT_MESSAGE) return 'aborted'
  if (code === 'ECONNABORTED' || code === 'ETIMEDOUT') return 'timeout'
  if (code === 'ERR_NETWORK') return 'network_unknown'
  if (message === SOCKET_CONNECT_MESSAGE) return 'websocket_connect'
  return response ? 'http_response' : 'other'
}

export function classifyRequestError(error: unknown): DiagnosticFields {
  const fields = fieldsOf(error)
  return {
    error: known(ERROR_NAMES, fields.name) ?? 'other',
    error_detail: errorDetail(fields.message),
    code: known(TRANSPORT_CODES, fields.code),
    type: known(TASK_ERROR_TYPES, fields.type),
    business: finiteNumber(fields.businessCode),
    status: finiteNumber(fieldsOf(fields.response).status),
    category: errorCategory(fields),
  }
}

/** Kept beside the error, not on it: its text and its fields stay what its thrower made them. */
const causes = new WeakMap<object, DiagnosticFields>()

export function setDiagnosticCause(error: unknown, cause: DiagnosticFields): void {
  if (isRecord(error)) causes.set(error, cause)
}

/** The operation, stage, request and category in which an error began; empty when nothing is known. */
export const realtimeDiagnosticCause = (error: unknown): DiagnosticFields => ({
  ...(isRecord(error) ? causes.get(error) : undefined),
})

export function copyRealtimeDiagnosticCause(from: unknown, to: unknown): void {
  const cause = isRecord(from) ? causes.get(from) : undefined
  if (cause) setDiagnosticCause(to, cause)
}
