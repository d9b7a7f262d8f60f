import { toast } from '@/kit/toast'
import { useUiStore } from '@/core/ui'
import { resolveUserErrorMessage } from '@/core/errors'
import { t } from '@/locales'
import { TransError, TransErrorType } from './transError'

export type ErrorNoticeLevel = 'warning' | 'error'
export type NotifyError = (level: ErrorNoticeLevel, message: string) => void

const showAsToast: NotifyError = (level, message) => {
  toast[level](message)
}

/** The one place that turns a failed task operation into words, and opens the dialog that helps. */
export function useTransErrorHandler(notify: NotifyError = showAsToast) {
  function handleTransError(error: unknown): void {
    const unknownError = t('transRecord.unknownError')
    if (!(error instanceof TransError)) {
      // Only the stack: a failed request also carries its headers, and with them the access token.
      console.error('[TransError] unexpected failure:', error instanceof Error ? error.stack : typeof error)
      notify('error', error instanceof Error ? resolveUserErrorMessage(error, unknownError) : unknownError)
      return
    }
    switch (error.type) {
      case TransErrorType.AUTH_ERROR:
        notify('warning', error.message)
        useUiStore().showLoginModal = true
        return
      case TransErrorType.NOT_CHOOSE_DEVICE_WARNING:
        notify('warning', error.message)
        useUiStore().showAudioSourceDialog = true
        return
      default:
        notify('error', error.message || unknownError)
    }
  }

  return { handleTransError }
}
