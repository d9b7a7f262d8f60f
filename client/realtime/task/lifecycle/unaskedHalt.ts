/**
 * The service confirms a pause or a stop that nobody here asked for. The worker has stopped the sound at
 * that word, so the task can't be said to run any more.
 */
import type { SocketCloseEvent } from '@/core/events'
import type { MessageHandler } from '../../socket/dispatcher'
import { WsCloseEventCode } from '../../socket/protocol'
import type { TaskState } from '../state'
import { ACTIVE_TASK_STATUSES } from '../status'
import type { TaskConnection } from './connection'

const HALTED: SocketCloseEvent = {
  code: WsCloseEventCode.NORMAL_CLOSURE,
  reason: 'halted_by_service',
  wasClean: true,
}

export interface UnaskedHaltOptions {
  task: TaskState
  connection: TaskConnection
  treatAsClosed(close: SocketCloseEvent): unknown
}

/** Guards the handler of such a confirmation: it gets only those that were asked for. */
export function createUnaskedHalt({ task, connection, treatAsClosed }: UnaskedHaltOptions) {
  return (handle: MessageHandler): MessageHandler =>
    (data) => {
      const status = task.taskStatus.value
      if (!ACTIVE_TASK_STATUSES.has(status)) return handle(data)
      // The last results of a task that ran may still follow.
      if (status !== 'running') connection.close(HALTED.reason)
      treatAsClosed(HALTED)
    }
}
