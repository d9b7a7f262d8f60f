/** The service's answer to `start`: from here on the task exists and its time is billed. */
import type { Ref } from 'vue'
import type { TaskNotices } from '../feedback/notices'
import type { KeywordAssistantPort } from '../ports'
import { parseTaskResponse } from '../requests/response'
import type { TaskState } from '../state'
import type { TaskId, TaskResponse } from '../types'
import type { TaskConnection } from './connection'
import type { RunTask } from './taskRun'

export interface StartResponseOptions {
  task: TaskState
  activeDiarizationEnabled: Ref<boolean | null>
  runTask: RunTask
  connection: TaskConnection
  keywords: Pick<KeywordAssistantPort, 'confirmRuntimeKeywords' | 'prepareActivation' | 'activate'>
  notices: TaskNotices
  observer: { stage(name: string): void; recordError(error: unknown): void }
  handleError(message: string): void
  /** The worker lets sound through only for a task that the service calls running. */
  isSoundInWorker(): boolean
  /** Ends a task on the service that nobody here waits for. */
  stopOnService(taskId: TaskId): Promise<unknown>
  reportStarted(taskId: TaskId): void
  startVoiceClone(failureLog: string): void
}

export function createStartResponse(options: StartResponseOptions) {
  const { task, connection, keywords, notices, observer } = options

  /**
   * The start was given up before the service answered. Without an end on the service the task would
   * go on and cost time. The second copy of an answer is no such task.
   */
  function endStrayTask(taskId: TaskId | null): void {
    if (taskId === null || taskId === task.currentTaskId.value) return
    console.warn('[TransRecord] a start that was given up got a task, ending it')
    if (task.currentTaskId.value === null) connection.close('start_abandoned')
    options
      .stopOnService(taskId)
      .catch((error: unknown) => console.warn('[TransRecord] ending an abandoned task failed:', error))
  }

  function fail(key: 'transRecord.startTaskFailed' | 'transRecord.audioInitFailed', reason: string): void {
    options.handleError(notices.text(key))
    connection.close(reason)
  }

  function announce(response: TaskResponse, taskId: TaskId): void {
    keywords.activate(taskId, response.keywordAssistant)
    options.reportStarted(taskId)
    options.startVoiceClone('[TransRecord] Voice clone enable action send failed after start')
    if (response.speakerDiarizationUnavailableReason) {
      notices.warn('translatePanel.diarizationTemporarilyUnavailable')
    }
    notices.success('transRecord.startRecording')
  }

  return async function handleStartResponse(data: unknown): Promise<void> {
    const response = parseTaskResponse(data)
    const { taskId } = response
    if (task.taskStatus.value !== 'starting' || task.currentTaskId.value !== null) return endStrayTask(taskId)
    if (taskId === null) return fail('transRecord.startTaskFailed', 'start_response_without_task')
    if (response.status !== 'running' && options.isSoundInWorker()) {
      fail('transRecord.startTaskFailed', 'start_response_invalid_state')
      return endStrayTask(taskId)
    }

    const isStillStarting = task.holdPhase()
    observer.stage('audio_capture')
    task.currentTaskId.value = taskId
    keywords.confirmRuntimeKeywords(taskId)
    keywords.prepareActivation(taskId)
    options.activeDiarizationEnabled.value = response.speakerDiarizationEnabled === true
    try {
      await options.runTask('start', response)
    } catch (error) {
      if (!isStillStarting()) return
      observer.recordError(error)
      fail('transRecord.audioInitFailed', 'audio_init_failed_after_start')
      return
    }
    if (!isStillStarting()) return
    task.moveTo('running')
    announce(response, taskId)
  }
}
