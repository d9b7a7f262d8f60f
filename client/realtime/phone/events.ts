/** Brings the extension's messages to the task, as if its own socket had received them. */
import { fieldsOf } from '@shared/util/record'
import { type IosRealtimeMessage, onIosRealtimeEvent } from '@/audio/phone/native'
import { isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import type { SocketCloseEvent } from '@/core/events'
import { WsAction } from '@shared/service/socketActions'
import type { WebsocketClient } from '../line'

/** The task's own socket client: it knows the handlers of the task, and who listens for closes. */
export type TaskSocket = Pick<WebsocketClient, 'dispatchMessage' | 'notifyConnectionClosed'>

const CLOSED = 'session_connection_closed'
const CLOSED_IN_OLD_SHELLS = 'iOS app-audio connection closed:'
const ABNORMAL = 1006
const NORMAL = 1000

export const statusOf = ({ data }: IosRealtimeMessage): unknown => fieldsOf(data).status

const isClose = ({ action, msg }: IosRealtimeMessage): boolean =>
  action === CLOSED ||
  (action === WsAction.ERROR &&
    typeof msg === 'string' &&
    msg.startsWith(CLOSED_IN_OLD_SHELLS) &&
    !isNativeFeatureSupported(NATIVE_FEATURE.IOS_APP_AUDIO_SESSION_EVENTS))

function describeClose({ code, msg }: IosRealtimeMessage): SocketCloseEvent {
  const known = typeof code === 'number' ? code : ABNORMAL
  return { code: known, reason: typeof msg === 'string' ? msg : '', wasClean: known === NORMAL }
}

/** A start that the service refuses brings no task; only whoever waits for the answer needs it. */
const isRefusedStart = (message: IosRealtimeMessage): boolean =>
  message.action === WsAction.START_RESPONSE && statusOf(message) !== 'running'

export interface ExtensionEvent {
  socket(): TaskSocket | null
  /** What comes after the extension has served its task is nobody's. */
  isWanted(): boolean
  /** A start or resume that waits for its answer. */
  opening(): Promise<unknown> | null
  onClose(close: SocketCloseEvent): void
}

export function followExtension({ socket, isWanted, opening, onClose }: ExtensionEvent): () => void {
  const tell = (message: IosRealtimeMessage): void => socket()?.dispatchMessage(message)
  return onIosRealtimeEvent((message) => {
    if (!isWanted()) return
    const opened = message.action === WsAction.ERROR ? opening() : null
    if (isClose(message)) onClose(describeClose(message))
    else if (opened) {
      // Whoever waits fails first and goes back to the microphone; the task's handler would end it before.
      const tellLater = (): void => void setTimeout(() => tell(message))
      opened.then(tellLater, tellLater)
    } else if (!isRefusedStart(message)) tell(message)
  })
}
