/** The task's one connection to the service. Whoever reacts to it needs everything else, so it listens last. */
import { watchPort } from '@/core/port'
import { useEventBus, type SocketCloseEvent } from '@/core/events'
import { reportWebsocketDiagnostic } from '../../socket/diagnostics/reports'
import type { MessageHandler } from '../../socket/dispatcher'
import type { WsAction } from '../../socket/protocol'
import { useWebsocket } from '../../socket/useWebsocket'
import { createTaskConnection } from '../lifecycle/connection'
import { phoneTaskAudioPort as phone } from '../phone'
import type { TaskSession } from './session'

export interface LineListener {
  handlers: Partial<Record<WsAction, MessageHandler>>
  /** Answers whether the close meant something to the task. */
  onClosed(close: SocketCloseEvent, isSignInGood?: Promise<boolean>): boolean
}

export function createTaskLine({ task }: TaskSession) {
  const socket = useWebsocket({ connectionRole: 'core-trans' })
  let listener: LineListener | null = null
  phone.attach(socket)
  watchPort(phone, () => phone.attach(socket))

  const treatAsClosed: LineListener['onClosed'] = (close, isSignInGood) =>
    listener?.onClosed(close, isSignInGood) ?? false
  useEventBus().listen('websocket:close', ({ event, role, authRecovery }) => {
    if (role === 'core-trans') treatAsClosed(event, authRecovery)
  })

  return {
    socket,
    connection: createTaskConnection(socket),
    listen(next: LineListener): void {
      listener = next
    },
    /** For each connection anew: the socket forgets its handlers with the old one. */
    registerHandlers(): void {
      for (const [action, handler] of Object.entries(listener?.handlers ?? {})) {
        socket.off(action as WsAction)
        socket.on(action as WsAction, handler)
      }
    },
    treatAsClosed,
    /** Age of the oldest ping that the last connection has not answered. */
    unansweredMs: (): number => (phone.isActive() ? 0 : socket.getUnansweredPingMs()),
    report: reportWebsocketDiagnostic,
    reportPauseReason(reason: string, properties: Record<string, unknown> = {}): void {
      reportWebsocketDiagnostic('task_pause_reason', {
        pause_reason: reason,
        task_id: task.currentTaskId.value,
        task_status: task.taskStatus.value,
        ws_connected: socket.isConnected.value,
        ...properties,
      })
    },
  }
}

export type TaskLine = ReturnType<typeof createTaskLine>
