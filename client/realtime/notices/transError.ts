import { resolveUserErrorMessage } from '@/core/errors'
import { t, type MessageKey, type MessageValues } from '@/locales'

/** Why a task operation failed. The values are their own names: they travel in diagnostics. */
export const TransErrorType = {
  AUTH_ERROR: 'AUTH_ERROR',
  DEVICE_ERROR: 'DEVICE_ERROR',
  NOT_CHOOSE_DEVICE_WARNING: 'NOT_CHOOSE_DEVICE_WARNING',
  NETWORK_ERROR: 'NETWORK_ERROR',
  STATE_ERROR: 'STATE_ERROR',
  UNKNOWN_ERROR: 'UNKNOWN_ERROR',
} as const

export type TransErrorType = (typeof TransErrorType)[keyof typeof TransErrorType]

/** A failed task operation. Its message is already in the user's language. */
export class TransError extends Error {
  override readonly name = 'TransError'

  constructor(
    readonly type: TransErrorType,
    message: string,
    readonly data?: unknown,
  ) {
    super(message)
  }
}

/** The service was reached, and refuses in its own words. */
export class ServiceRefusal extends TransError {
  constructor(message: string) {
    super(TransErrorType.UNKNOWN_ERROR, message)
  }
}

export function taskError(type: TransErrorType, key: MessageKey, values?: MessageValues): TransError {
  return new TransError(type, t(key, values))
}

/** What a failure says to the user: its own text when it was written for people, else the given one. */
export function userMessage(error: unknown, fallback: MessageKey = 'transRecord.unknownError'): string {
  if (error instanceof TransError && error.message) return error.message
  return resolveUserErrorMessage(error, t(fallback), { useRawMessage: false })
}
