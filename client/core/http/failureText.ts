import { t } from '@/locales'
import { describeFailure, isRefusal } from './errors'

/** What to tell of a failed call that was made without `showError`. */
export function failureText(error: unknown): string {
  const words = describeFailure(error).responseMessage || (error instanceof Error && error.message)
  return (isRefusal(error) && words) || t('utils.request.requestFailed')
}
