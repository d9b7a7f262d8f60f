/** What the task says to the user, through the queue that shows one notice at a time. */
import { t, type MessageKey, type MessageValues } from '@/locales'
import type { NoticeType, TaskNotice, TaskNotifications } from '../../notices/taskNotifications'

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
