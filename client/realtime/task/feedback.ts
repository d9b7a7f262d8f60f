/** How the task speaks to the person: notices that pass, and dialogs that wait. */
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { toast } from '@/kit/toast'
import { t, type MessageKey, type MessageValues } from '@/locales'
import type { NoticeType, TaskNotice, TaskNotifications } from '../notices/taskNotifications'

/** Through the queue that shows one notice at a time. */
export interface TaskNotices {
  text(key: MessageKey, values?: MessageValues): string
  success(key: MessageKey, noticeKey?: string): void
  warn(key: MessageKey): void
  /** The last word of this phase: something ended that the user wanted to go on. */
  fail(message: string): void
  /** The service ended the task; no fault of ours. */
  end(message: string): void
  show(message: string, type: NoticeType, how?: Pick<TaskNotice, 'duration' | 'showClose' | 'manual'>): void
  /** Answers a test that stays true until a new phase of the task has its own things to say. */
  holdGeneration(): () => boolean
}

export function createTaskNotices(queue: Pick<TaskNotifications, 'notify' | 'token'>): TaskNotices {
  return {
    text: t,
    success: (key, noticeKey = key) => queue.notify({ key: noticeKey, message: t(key), type: 'success' }),
    warn: (key) => queue.notify({ key, message: t(key), type: 'warning' }),
    fail: (message) =>
      queue.notify({
        key: 'task-error',
        message: message || t('transRecord.unknownError'),
        type: 'error',
        terminal: true,
      }),
    end: (message) => queue.notify({ key: message, message, type: 'warning', terminal: true }),
    show: (message, type, how) => queue.notify({ key: message, message, type, ...how }),
    holdGeneration() {
      const held = queue.token()
      return () => queue.token() === held
    },
  }
}

/** The questions and notices that the home area draws on every page. */
export function createTaskDialogs() {
  const auth = useAuthStore()
  const ui = useUiStore()

  function closeResumableTask(): void {
    const question = ui.resumableTaskConfirmPending
    ui.resumableTaskConfirmPending = null
    question?.reject('close')
    ui.showResumableTaskConfirmModal = false
  }

  return {
    askMultiTargetConfirmation(): void {
      ui.showMultiTargetStartConfirmModal = true
    },
    confirmStopTask(): void {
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
      ui.showAutoPauseModalInfo = null
    },
    closeStopConfirmation(): void {
      ui.showStopTransConfirmModal = false
    },
    /**
     * Who has signed out in another window is only told what it did here. This goes past the task's own notices,
     * which go with the user whom they were for.
     */
    askToSignInAgain(): void {
      if (auth.ownerKey === null) return void toast.info(t('auth.signedOutElsewhere'))
      toast.warning(t('utils.request.loginExpired'))
      ui.showLoginModal = true
    },
    /** Resolves for "continue"; rejects with "cancel" or "close". */
    confirmResumableTask: (): Promise<void> =>
      new Promise((resolve, reject) => {
        ui.resumableTaskConfirmPending = { resolve, reject }
        ui.showResumableTaskConfirmModal = true
      }),
    closeResumableTask,
    closeAll(): void {
      closeResumableTask()
      ui.showStopTransConfirmModal = false
      ui.showAutoPauseModal = false
      ui.showAutoPauseModalInfo = null
    },
  }
}
