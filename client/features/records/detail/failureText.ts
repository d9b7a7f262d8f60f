import { isAxiosError } from 'axios'
import { describeFailure } from '@/core/http'
import { type MessageKey, t } from '@/locales'

/** The service's words about a failure, else the error's, else ours. Those of a transport are for the log. */
export const failureText = (error: unknown, fallback: MessageKey): string =>
  describeFailure(error).responseMessage ||
  (error instanceof Error && !isAxiosError(error) && error.message) ||
  t(fallback)
