import { isAxiosError } from 'axios'
import { SESSION_IDENTITY_CHANGED, serviceWords } from '@/core/http'
import { type MessageKey, t } from '@/locales'

/** Those of a transport, and of a sign-in that has changed meanwhile, are for the log. */
const isForPeople = (error: Error): boolean =>
  !isAxiosError(error) && error.message !== SESSION_IDENTITY_CHANGED

/** The service's words about a failure, else the error's, else ours. */
export const failureText = (error: unknown, fallback: MessageKey): string =>
  serviceWords(error) || (error instanceof Error && isForPeople(error) && error.message) || t(fallback)
