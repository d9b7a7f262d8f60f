import { isAxiosError } from 'axios'
import { fieldsOf } from '@shared/util/record'
import { describeFailure } from '@/core/http'
import { type MessageKey, t } from '@/locales'

/** The service's words about a failure, else the error's, else ours. Those of a transport are for the log. */
export const failureText = (error: unknown, fallback: MessageKey): string =>
  describeFailure(error).responseMessage ||
  (error instanceof Error && !isAxiosError(error) && error.message) ||
  t(fallback)

/** The service doesn't have it any more. */
export function isGone(error: unknown): boolean {
  const { status, businessCode } = describeFailure(error)
  return status === 404 || businessCode === 404
}

/** The service was not reached, or didn't answer in time. */
export const isUnanswered = (error: unknown): boolean =>
  ['ERR_NETWORK', 'ECONNABORTED', 'ETIMEDOUT'].includes(String(fieldsOf(error).code))
