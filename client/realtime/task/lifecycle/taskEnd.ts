/** The service has ended the task by itself; here everything that belonged to it goes too. */
import { t } from '@/locales'
import type { TaskNotices } from '../feedback/notices'
import type { TaskState } from '../state'
import type { TaskConnection } from './connection'

export type EndReason =
  | 'task_already_completed'
  | 'task_deleted'
  | 'speech_share_suspend_timeout'
  | 'oversized_credit_delta_restart'

export interface TaskEndOptions {
  task: TaskState
  connection: TaskConnection
  pauseSpeech(): void
  endTask(): void
  notices: TaskNotices
  /** The task's recording and what was learnt from it are kept. */
  keepResults(): void
  refreshLists(): void
}

export function createTaskEnd(options: TaskEndOptions) {
  const { task } = options

  function endByService(reason: EndReason, message: string): void {
    console.warn(`[TransRecord] the service ended the task: ${reason}`)
    if (reason !== 'task_deleted' && task.currentTaskId.value !== null) options.keepResults()
    options.endTask()
    options.pauseSpeech()
    options.connection.close(reason)
    options.refreshLists()
    options.notices.end(message)
  }

  return {
    endByService,
    /** The presentation was paused for too long, and the service has closed it. */
    applySpeechShareSuspendTimeoutEnd(): boolean {
      if (task.taskStatus.value === 'idle' || task.taskStatus.value === 'stopping') return false
      endByService('speech_share_suspend_timeout', t('speechShare.hostSuspendTimeoutEnded'))
      return true
    },
  }
}

export type TaskEnd = ReturnType<typeof createTaskEnd>
