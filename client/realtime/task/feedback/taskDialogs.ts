/** The questions and notices that the task opens as dialogs; the home screen draws them. */
import { useUiStore } from '@/core/ui'

export function createTaskDialogs() {
  const ui = useUiStore()
  return {
    askMultiTargetConfirmation(): void {
      ui.showMultiTargetStartConfirmModal = true
    },
    askStopConfirmation(): void {
      ui.showStopTransConfirmModal = true
    },
    showAutoPause(reason: string): void {
      ui.showAutoPauseModalInfo = reason
      ui.showAutoPauseModal = true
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
