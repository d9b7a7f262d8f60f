/** Failures of task operations, in the user's language. */
import { resolveUserErrorMessage } from '@/core/errors'
import { t, type MessageKey, type MessageValues } from '@/locales'
import { ServiceRefusal, TransError, TransErrorType } from '../../notices/transError'

export { ServiceRefusal, TransError, TransErrorType }

export function taskError(type: TransErrorType, key: MessageKey, values?: MessageValues): TransError {
  return new TransError(type, t(key, values))
}

/** What a failure says to the user: its own text when it was written for people, else the given one. */
export function userMessage(error: unknown, fallback: MessageKey): string {
  if (error instanceof TransError && error.message) return error.message
  return resolveUserErrorMessage(error, t(fallback), { useRawMessage: false })
}
