/** What follows from the status alone, whoever changed it. */
import { watch } from 'vue'
import { taskNotifications } from '../../notices/noticeToast'
import type { TaskOperations } from '../operations/operations'
import type { TaskParts } from '../parts'
import { keywordAssistantPort as keywords } from '../ports'
import { createKeepAwake, needsScreen } from './keepAwake'

/** A paused task neither listens nor speaks. */
function restWhilePaused({ session: { task }, sound, speech }: TaskParts): void {
  const isPaused = (): boolean => task.taskStatus.value === 'paused'

  watch(isPaused, (isNow) => isNow && speech.pauseAll(), { flush: 'sync' })
  // A line that is being replaced will deliver what the microphone hears meanwhile.
  watch(
    () => isPaused() && task.speechGate.value !== 'holding',
    (isResting) => isResting && sound.capture.pause(),
    { flush: 'sync' },
  )
}

export function followStatus(parts: TaskParts, operations: TaskOperations): void {
  const { session, connection, results, ending } = parts
  const { task, account, notices, dialogs } = session
  const { taskStatus, currentTaskId } = task
  const setKeptAwake = createKeepAwake()

  restWhilePaused(parts)

  watch(
    [account.noticeScope, currentTaskId, taskStatus] as const,
    ([scope, taskId, status]) => taskNotifications.sync(scope, taskId, status),
    { flush: 'sync', immediate: true },
  )

  /** Nothing may go on for a task that is over. */
  function letGo(): void {
    operations.unsentEnds.withdraw(currentTaskId.value)
    operations.reconnection.cancelAutoReconnect()
    session.workspace.releaseTaskAccountContext()
    results.mainTarget.reset()
  }

  watch(
    taskStatus,
    (status, before) => {
      operations.observeStatus(status, before)
      if (status === 'idle') letGo()
    },
    { flush: 'sync' },
  )

  watch(
    [taskStatus, currentTaskId] as const,
    ([status, taskId]) => {
      if (taskId !== null || status === 'idle' || status === 'starting') return
      console.warn(`[TransRecord] ${status} without a task, back to idle`)
      ending.endTask()
      connection.close('task_lost')
    },
    { flush: 'sync' },
  )

  watch(
    taskStatus,
    (status, before) => {
      console.debug('[TransRecord] status:', status)
      setKeptAwake(needsScreen(status))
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
