/** What follows from the status alone, whoever changed it. */
import { watch } from 'vue'
import type { TaskNotifications } from '../../notices/taskNotifications'
import { needsScreen } from './keepAwake'
import type { TaskNotices } from '../feedback/notices'
import type { TaskDialogs } from '../feedback/taskDialogs'
import type { KeywordAssistantPort } from '../ports'
import type { TaskState } from '../state'
import type { TaskStatus } from '../types'

export interface StatusEffectsOptions {
  task: TaskState
  /** User, region, service and workspace: what notices belong to beside the task. */
  noticeScope(): string
  notifications: Pick<TaskNotifications, 'sync'>
  notices: TaskNotices
  keywords: Pick<KeywordAssistantPort, 'taskId' | 'activate' | 'endInteraction'>
  observeStatus(status: TaskStatus, before: TaskStatus): void
  setKeptAwake(wanted: boolean): void
  dialogs: Pick<TaskDialogs, 'isPauseExplained' | 'closePauseReasons' | 'closeStopConfirmation'>
  /** A task without an id can't go on. */
  dropOrphan(): void
  /** Nothing may go on for a task that is over. */
  onIdle(): void
}

export function watchStatusEffects(options: StatusEffectsOptions): void {
  const { task, keywords, notices, dialogs } = options
  const { taskStatus, currentTaskId } = task

  watch(
    [options.noticeScope, currentTaskId, taskStatus] as const,
    ([scope, taskId, status]) => options.notifications.sync(scope, taskId, status),
    { flush: 'sync', immediate: true },
  )

  watch(
    taskStatus,
    (status, before) => {
      options.observeStatus(status, before)
      if (status === 'idle') options.onIdle()
    },
    { flush: 'sync' },
  )

  watch(
    [taskStatus, currentTaskId] as const,
    ([status, taskId]) => {
      if (taskId !== null || status === 'idle' || status === 'starting') return
      console.warn(`[TransRecord] ${status} without a task, back to idle`)
      options.dropOrphan()
    },
    { flush: 'sync' },
  )

  watch(
    taskStatus,
    (status, before) => {
      console.debug('[TransRecord] status:', status)
      options.setKeptAwake(needsScreen(status))
      if (status === 'running' || status === 'idle') dialogs.closePauseReasons()
      if (status === 'idle') {
        dialogs.closeStopConfirmation()
        keywords.endInteraction()
      }
      const taskId = currentTaskId.value
      if (status === 'running' && taskId !== null && keywords.taskId() === taskId) keywords.activate(taskId)
      // A lost connection, a lost microphone, a failed resume or stop are no success, and have their own words.
      const isSetback =
        before === 'resuming' || before === 'stopping' || task.isReconnecting() || dialogs.isPauseExplained()
      if (status === 'paused' && before !== undefined && !isSetback)
        notices.success('transRecord.pauseRecording', 'pause')
    },
    { immediate: true },
  )
}
