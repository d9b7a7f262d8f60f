import { WsAction } from '@shared/service/socketActions'
import { isRecord } from '@shared/util/record'
import { t } from '@/locales'
import type { ConnectionRole } from '@/core/events'
import { errorTextOf } from '../serviceMessages'
import type { WsMessage } from '../serviceMessages'

/** Errors with these reasons reach their handler whole, so that it can act on the reason. */
const STRUCTURED_ERROR_REASON_CODES: ReadonlySet<unknown> = new Set([
  'task_already_completed',
  'task_deleted',
  'AI_SUMMARY_INPUT_TOO_SHORT',
  'AI_SUMMARY_CONTENT_INAPPROPRIATE',
])

/** Gets what the service sent with the action. It came from outside: the handler checks it. */
export type MessageHandler = (data: unknown) => void

/** What an error's handler gets: the text for the user, or the whole message when its reason matters. */
function errorContent(message: WsMessage, role: ConnectionRole): unknown {
  if (STRUCTURED_ERROR_REASON_CODES.has(message.reasonCode)) return message
  // The live task has words of its own for an error without text.
  if (role === 'core-trans') return errorTextOf(message)
  return message.msg && typeof message.msg === 'string' ? message.msg : t('transRecord.unknownError')
}

function contentOf(message: WsMessage, role: ConnectionRole): unknown {
  switch (message.action) {
    case WsAction.ERROR:
      return errorContent(message, role)
    case WsAction.VOICE_CLONE_RESULT:
    case WsAction.RECLONE_VOICE_RESULT:
      return { code: message.code, ...(isRecord(message.data) && message.data) }
    default:
      return message.data
  }
}

/** Brings each message to the one handler of its action. */
export function createDispatcher(role: ConnectionRole) {
  const handlers = new Map<string, MessageHandler>()

  function dispatch(message: WsMessage): void {
    const handler = handlers.get(message.action)
    if (message.action === WsAction.KEYWORD_APPLIED) {
      const { taskId, eventId } = isRecord(message.data) ? message.data : {}
      console.info('[KeywordAssistant] keyword applied', { taskId, eventId, hasHandler: Boolean(handler) })
    }
    handler?.(contentOf(message, role))
  }

  return {
    dispatch,
    on: (action: WsAction, handler: MessageHandler): void => void handlers.set(action, handler),
    off: (action: WsAction): void => void handlers.delete(action),
    clear: (): void => handlers.clear(),
  }
}
