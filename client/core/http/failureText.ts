import { t } from '@/locales'
import { describeFailure } from './errors'

/** What to tell of a failed call that was made without `showError`. */
export function failureText(error: unknown): string {
  const { businessCode, responseMessage } = describeFailure(error)
  const words = responseMessage || (error instanceof Error && error.message)
  return (businessCode !== undefined && words) || t('utils.request.requestFailed')
}
