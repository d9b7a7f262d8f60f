/** The service tells a running client what it is about to do; the task follows without the user. */
import { fieldsOf } from '@shared/util/record'
import { userMessage } from '../../notices/transError'
import type { TaskParts } from '../parts'
import { ACTIVE_TASK_STATUSES } from '../status'
import type { StartTaskOptions } from '../types'
import type { Reconnection } from './reconnect'

const NOTICE_MS = 5000
const SOFT_DRAIN_WAIT_LIMITS = { defaultWaitMs: 300_000, minWaitMs: 30_000, maxWaitMs: 3_600_000 } as const

/** How long a move to another server may wait for the end of a sentence. */
function sentenceWaitMs(notification: unknown): number {
  const wish = fieldsOf(notification).maxWaitSeconds
  if (typeof wish !== 'number' || !Number.isFinite(wish)) return SOFT_DRAIN_WAIT_LIMITS.defaultWaitMs
  return Math.min(
    SOFT_DRAIN_WAIT_LIMITS.maxWaitMs,
    Math.max(SOFT_DRAIN_WAIT_LIMITS.minWaitMs, Math.floor(wish * 1000)),
  )
}

export function createSystemNotificationHandler(
  { session, choice, connection, speech, ending }: TaskParts,
  reconnection: Reconnection,
  startTransTask: (options: StartTaskOptions) => Promise<unknown>,
) {
  const { task, notices } = session

  /** With the confirmation that the user gave before. */
  function startAgain(): void {
    startTransTask({ skipMultiTargetConfirm: true }).catch((error: unknown) => {
      console.error('[TransRecord] starting again failed:', error)
      if (task.taskStatus.value !== 'idle') return
      ending.handleError(userMessage(error, 'transRecord.startTaskFailed'))
    })
  }

  /** The model that the service has just chosen stays. */
  const endForRestart = (): void => ending.endTask({ preserveActiveModelCode: true })

  function triggerModelFallbackReconnect(data: unknown): void {
    const { fromModel, toModel } = fieldsOf(data)
    if (!choice.model.switchModel(fromModel, toModel)) return
    const status = task.taskStatus.value
    if (status === 'running') return reconnection.triggerDrainingReconnect()
    if (status === 'paused' || status === 'pausing') {
      task.moveTo('paused')
      connection.close('model_fallback_reconnect_paused')
    } else if (status === 'starting') {
      connection.close('model_fallback_reconnect')
      ending.giveUp(endForRestart)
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
    const reason = 'oversized_credit_delta_restart'
    const status = task.taskStatus.value
    if (status === 'pausing' || status === 'paused') {
      return ending.endByService(reason, notices.text('transRecord.taskAlreadyEnded'))
    }
    if (!ACTIVE_TASK_STATUSES.has(status)) return
    connection.close(reason)
    endForRestart()
    speech.pauseAll()
    ending.events.refresh()
    startAgain()
  }

  return function handleSystemNotification(data: unknown): true {
    const kind = typeof data === 'string' ? data : String(fieldsOf(data).type ?? '')
    console.log(`[TransRecord] ${new Date().toLocaleTimeString()} notice of the service: ${kind}`)
    switch (kind) {
      case 'server_draining_soft':
        // The next finished sentence moves the task, at the latest the end of the wait does.
        if (task.taskStatus.value !== 'running') break
        task.recover({ type: 'moveSoon', waitMs: sentenceWaitMs(data) })
        break
      case 'server_draining':
        reconnection.triggerDrainingReconnect()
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
        notices.show(typeof data === 'string' ? data : JSON.stringify(data), 'warning', {
          duration: NOTICE_MS,
          showClose: true,
        })
    }
    return true
  }
}
