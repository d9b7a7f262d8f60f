import { fieldsOf } from '@shared/util/record'
import { withUserMessage } from '@/core/errors'
import { t, type MessageKey } from '@/locales'

/** Fails with a text of its own; the key tells the user in their language. */
export const keyedError = (key: MessageKey, message: string = key, params?: Record<string, string>): Error =>
  withUserMessage(new Error(message), key, params)

/** Fails with the user's text itself. The name of the cause stays, because callers tell causes by it. */
export function localisedError(key: MessageKey, cause?: unknown, name?: string): Error {
  const error = withUserMessage(new Error(t(key), { cause }), key)
  if (name) error.name = name
  return error
}

/** The error has a text for the user already. */
export const isExplained = (error: unknown): boolean => 'userMessageKey' in fieldsOf(error)

export const nameOf = (error: unknown): string | undefined => {
  const { name } = fieldsOf(error)
  return typeof name === 'string' && name ? name : undefined
}

/** The permission refusal, under its current and its older name. */
export const isPermissionRefusal = (error: unknown): boolean =>
  ['NotAllowedError', 'PermissionDeniedError'].includes(nameOf(error) ?? '')

export const isMissingDevice = (error: unknown): boolean => nameOf(error) === 'NotFoundError'

/** A device that may answer at the next try. */
export const isTransientCaptureError = (error: unknown): boolean =>
  ['NotReadableError', 'AbortError', 'InvalidStateError'].includes(nameOf(error) ?? '')

export const abortReason = (signal: AbortSignal | undefined): unknown => {
  const reason: unknown = signal?.reason
  // Without a reason of the caller's the platform puts one of its own there.
  return reason === undefined || (reason instanceof DOMException && reason.name === 'AbortError')
    ? new Error('microphone_capture_cancelled')
    : reason
}
