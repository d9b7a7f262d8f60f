import { isAxiosError } from 'axios'
import { t } from '@/locales'
import { BusinessError, describeFailure } from './errors'

/**
 * The service's words about a failed call. That the sign-in has gone is said as the client itself says it: in the
 * language of the interface, and once, since a notice that already stands isn't shown twice.
 */
export function serviceWords(error: unknown): string | undefined {
  const { status, responseMessage } = describeFailure(error)
  return status === 401 ? t('utils.request.loginExpired') : responseMessage
}

/** What to tell of a failed call that was made without `showError`. */
export const failureText = (error: unknown): string =>
  serviceWords(error) ||
  (error instanceof BusinessError && error.message) ||
  t(isAxiosError(error) && !error.response ? 'utils.request.networkError' : 'utils.request.requestFailed')
