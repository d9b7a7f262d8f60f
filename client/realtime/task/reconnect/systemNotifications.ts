/** The service tells a running client what it is about to do; the task follows without the user. */
import { fieldsOf } from '@shared/util/record'
import type { TaskConnection } from '../lifecycle/connection'
import { userMessage } from '../feedback/errors'
import type { TaskState } from '../state'
import { ACTIVE_TASK_STATUSES } from '../status'
import type { ReconnectController } from './reconnectController'
import type { ResolvedModel } from './resolvedModel'

const NOTICE_MS = 5000

export interface SystemNotificationOptions {
  task: TaskState
  connection: TaskConnection
  pauseSpeech(): void
  reconnect: Pick<ReconnectController, 'armSoftDrainReconnect' | 'triggerDrainingReconnect'>
  model: ResolvedModel
  /** With the confirmation that the user gave before. */
  startAgain(): Promise<unknown>
  /** The model that the service has just chosen stays. */
  endTask(): void
  /** Ends the task for good, and says so. */
  endAndTell(): void
  refreshLists(): void
  handleError(message: string): void
  showNotice(message: string, look: { duration: number; showClose: boolean }): void
}

export function createSystemNotificationHandler(options: SystemNotificationOptions) {
  const { task, connection, reconnect } = options

  function startAgain(): void {
    options.startAgain().catch((error: unknown) => {
      console.error('[TransRecord] starting again failed:', error)
      if (task.taskStatus.value !== 'idle') return
      options.handleError(userMessage(error, 'transRecord.startTaskFailed'))
    })
  }

  function triggerModelFallbackReconnect(data: unknown): void {
    const { fromModel, toModel } = fieldsOf(data)
    if (!options.model.switchModel(fromModel, toModel)) return
    const status = task.taskStatus.value
    if (status === 'running') return reconnect.triggerDrainingReconnect()
    if (status === 'paused' || status === 'pausing') {
      task.moveTo('paused')
      connection.close('model_fallback_reconnect_paused')
    } else if (status === 'starting') {
      connection.close('model_fallback_reconnect')
      options.endTask()
      startAgain()
    } else if (status === 'resuming') {
      task.recover({ type: 'repeat' })
    }
  }

  /**
   * The service can't go on with this task; it is begun anew, without a stop for the old one. Whoever has
   * paused or ended it doesn't want to be heard, so then nothing begins.
   */
  function triggerOversizedCreditDeltaRestart(): void {
    const status = task.taskStatus.value
    if (status === 'pausing' || status === 'paused') return options.endAndTell()
    if (!ACTIVE_TASK_STATUSES.has(status)) return
    connection.close('oversized_credit_delta_restart')
    options.endTask()
    options.pauseSpeech()
    options.refreshLists()
    startAgain()
  }

  return function handleSystemNotification(data: unknown): true {
    const kind = typeof data === 'string' ? data : String(fieldsOf(data).type ?? '')
    console.log(`[TransRecord] ${new Date().toLocaleTimeString()} notice of the service: ${kind}`)
    switch (kind) {
      case 'server_draining_soft':
        reconnect.armSoftDrainReconnect(data)
        break
      case 'server_draining':
        reconnect.triggerDrainingReconnect()
        break
      case 'model_fallback_reconnect':
        triggerModelFallbackReconnect(data)
        break
      case 'oversized_credit_delta_restart':
        triggerOversizedCreditDeltaRestart()
        break
      case 'silent_restart':
        break
      default:
        options.showNotice(typeof data === 'string' ? data : JSON.stringify(data), {
          duration: NOTICE_MS,
          showClose: true,
        })
    }
    return true
  }
}
