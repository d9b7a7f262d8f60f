import { resolveUserErrorMessage } from '@/core/errors'
import { t, type MessageKey, type MessageValues } from '@/locales'
import { TransError, type TransErrorType } from '../notices/transError'

export const taskError = (type: TransErrorType, key: MessageKey, values?: MessageValues): TransError =>
  new TransError(type, t(key, values))

/** What a failure says to the user, if it was written for people. */
export const userMessage = (error: unknown): string =>
  error instanceof TransError && error.message
    ? error.message
    : resolveUserErrorMessage(error, t('transRecord.unknownError'), { useRawMessage: false })

/** For a step that must not hold up the ones after it. */
export async function attempt(what: string, step: () => Promise<unknown>): Promise<void> {
  try {
    await step()
  } catch (error) {
    console.warn(`[TransRecord] ${what} failed:`, error)
  }
}
