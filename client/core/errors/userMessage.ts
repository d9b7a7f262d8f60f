import { isRecord } from '@shared/util/record'
import { type MessageKey, t } from '@/locales'

export type UserMessageParams = Record<string, string | number>

export interface UserMessageError {
  userMessageKey: MessageKey
  userMessageParams?: UserMessageParams
}

/** Gives an error the message that the user will read, in the language of that moment. */
export function withUserMessage<E extends object>(
  error: E,
  key: MessageKey,
  params?: UserMessageParams,
): E & UserMessageError {
  return Object.assign(error, { userMessageKey: key, userMessageParams: params })
}

const carriesUserMessage = (error: unknown): error is UserMessageError =>
  isRecord(error) && 'userMessageKey' in error && !!error.userMessageKey

function rawMessage(error: unknown): string {
  if (typeof error !== 'object' || error === null || !('message' in error)) return ''
  return typeof error.message === 'string' ? error.message : ''
}

/** The text for the user: the error's own message key, else its raw message, else the fallback. */
export function resolveUserErrorMessage(
  error: unknown,
  fallback: string,
  { useRawMessage = true }: { useRawMessage?: boolean } = {},
): string {
  if (carriesUserMessage(error)) return t(error.userMessageKey, error.userMessageParams)
  return (useRawMessage && rawMessage(error)) || fallback
}
