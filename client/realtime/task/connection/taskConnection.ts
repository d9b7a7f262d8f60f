/**
 * The task's connection to the service, one at a time. A start or resume that was given up while it was still
 * connecting leaves no socket behind, and a new one never travels on an old task's socket. Whoever reacts to
 * messages and closes needs everything else, so it listens last.
 */
import { useEventBus, type SocketCloseEvent } from '@/core/events'
import { SHORT_LIMITS_MS } from '@/core/http'
import { watchPort } from '@/core/port'
import type { WsAction } from '@shared/service/socketActions'
import { type MessageHandler, reportWebsocketDiagnostic, useWebsocket, WsCloseEventCode } from '../../line'
import { phoneTaskAudioPort as phone } from '../phonePort'
import { lostLine } from '../recovery/recovery'
import type { TaskSession } from '../session'

/** A ping that is unanswered for longer is stuck, and with it the sound that was sent behind it. */
const SLOW_ANSWER_MS = 2000

export type MessageHandlers = Partial<Record<WsAction, MessageHandler>>

interface ConnectionListener {
  handlers: MessageHandlers
  /** Answers whether the close meant something to the task. */
  onClosed(close: SocketCloseEvent, isSignInGood?: Promise<boolean>): boolean
}

export function createTaskConnection({ task, timers }: TaskSession) {
  const socket = useWebsocket({ connectionRole: 'core-trans' })
  let listener: ConnectionListener | null = null
  let newest = 0
  let isConnecting = false
  /** The last connection broke, and none has been opened since. */
  let isBroken = false
  phone.attach(socket)
  watchPort(phone, () => phone.attach(socket))

  /** The line that this task had. A task that is only being started had none. */
  const isLineLost = (): boolean =>
    task.currentTaskId.value !== null && (isBroken || lostLine(task.recovery.value) !== null)

  const treatAsClosed: ConnectionListener['onClosed'] = (close, isSignInGood) => {
    isBroken = close.code !== WsCloseEventCode.NORMAL_CLOSURE
    return listener?.onClosed(close, isSignInGood) ?? false
  }
  useEventBus().listen('websocket:close', ({ event, role, authRecovery }) => {
    if (role === 'core-trans') treatAsClosed(event, authRecovery)
  })

  /** Ends what is open and gives up what is still connecting. */
  function close(reason: string): void {
    if (!isConnecting && !socket.isConnected.value) return
    newest += 1
    isConnecting = false
    socket.disconnect(reason)
  }

  async function connect(url: string): Promise<boolean> {
    try {
      await socket.connect(url)
      isBroken = false
      return true
    } catch (error) {
      console.warn('[TransRecord] connect failed:', error instanceof Error ? error.message : typeof error)
      return false
    }
  }

  async function reach(url: string, isWanted: () => boolean): Promise<boolean> {
    for (const limitMs of isLineLost() ? SHORT_LIMITS_MS : []) {
      let isUnanswered = false
      const callOff = timers.after(limitMs, () => {
        isUnanswered = isWanted()
        if (isUnanswered) socket.disconnect('unanswered')
      })
      const isOpen = await connect(url)
      callOff()
      if (isOpen || !isUnanswered || !isWanted()) return isOpen
    }
    return await connect(url)
  }

  async function open(url: string): Promise<'open' | 'failed' | 'abandoned'> {
    close('replaced')
    newest += 1
    const own = newest
    isConnecting = true
    const isOpen = await reach(url, () => own === newest)
    if (own !== newest) return 'abandoned'
    isConnecting = false
    return isOpen ? 'open' : 'failed'
  }

  return {
    socket,
    isLineLost,
    isConnected: (): boolean => socket.isConnected.value,
    open,
    close,
    listen(next: ConnectionListener): void {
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
    reportTaskPauseReason(reason: string, properties: Record<string, unknown> = {}): void {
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

export type TaskConnection = ReturnType<typeof createTaskConnection>
