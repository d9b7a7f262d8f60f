import { t } from '@/locales'
import { BusinessError, describeFailure } from './errors'

/** What to tell of a failed call that was made without `showError`. */
export const failureText = (error: unknown): string =>
  describeFailure(error).responseMessage ||
  (error instanceof BusinessError && error.message) ||
  t('utils.request.requestFailed')
