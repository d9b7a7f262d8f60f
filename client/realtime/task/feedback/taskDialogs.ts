/** The questions and notices that the task opens as dialogs; the home area draws them on every page. */
import { useUiStore } from '@/core/ui'
import { toast } from '@/kit/toast'
import { t } from '@/locales'

export function createTaskDialogs() {
  const ui = useUiStore()
  return {
    askMultiTargetConfirmation(): void {
      ui.showMultiTargetStartConfirmModal = true
    },
    askStopConfirmation(): void {
      ui.showStopTransConfirmModal = true
    },
    showAudioConflict(): void {
      ui.showAudioConflictModal = true
    },
    showAutoPause(reason: string): void {
      ui.showAutoPauseModalInfo = reason
      ui.showAutoPauseModal = true
    },
    /** A dialog says why the task had to pause. */
    isPauseExplained: (): boolean => ui.showAudioConflictModal || ui.showAutoPauseModal,
    /** The task runs again, resumed from the floating window for instance, or it is over. */
    closePauseReasons(): void {
      ui.showAudioConflictModal = false
      ui.showAutoPauseModal = false
    },
    closeStopConfirmation(): void {
      ui.showStopTransConfirmModal = false
    },
    /** Past the task's own notices, which go with the user whom they were for. */
    askToSignInAgain(): void {
      toast.warning(t('utils.request.loginExpired'))
      ui.showLoginModal = true
    },
    /** Resolves for "continue"; rejects with "cancel" or "close". */
    askResumableTask: (): Promise<void> =>
      new Promise((resolve, reject) => {
        ui.resumableTaskConfirmPending = { resolve, reject }
        ui.showResumableTaskConfirmModal = true
      }),
    closeAll(): void {
      const question = ui.resumableTaskConfirmPending
      ui.resumableTaskConfirmPending = null
      question?.reject('close')
      ui.showResumableTaskConfirmModal = false
      ui.showStopTransConfirmModal = false
      ui.showAutoPauseModal = false
      ui.showAutoPauseModalInfo = null
    },
  }
}

export type TaskDialogs = ReturnType<typeof createTaskDialogs>
