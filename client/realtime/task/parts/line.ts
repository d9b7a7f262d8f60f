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

/** A ping that is unanswered for longer is stuck, and with it the sound that was sent behind it. */
const SLOW_ANSWER_MS = 2000

export interface LineListener {
  handlers: Partial<Record<WsAction, MessageHandler>>
  /** Answers whether the close meant something to the task. */
  onClosed(close: SocketCloseEvent, isSignInGood?: Promise<boolean>): boolean
}

export function createTaskLine({ task, timers }: TaskSession) {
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
    connection: createTaskConnection(socket, timers),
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
    /** For how long the last connection has carried nothing, as its unanswered pings show. */
    stuckMs(): number {
      const unansweredMs = phone.isActive() ? 0 : socket.getUnansweredPingMs()
      return unansweredMs > SLOW_ANSWER_MS ? unansweredMs : 0
    },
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
