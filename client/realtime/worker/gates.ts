import { fieldsOf } from './inspection'
import type { InspectedMessage } from './inspection'
import type { ControlAction } from './messages'

/**
 * What a message on the socket does to captured sound. `run` lets it in and out; `end` lets nothing in
 * and forgets what waits; `hold` keeps it waiting until the service says that the task runs again.
 */
export type GateOrder = 'run' | 'hold' | 'end'

/** The service's way to say that recognition has stopped answering. */
function saysNoResponse({ msg, data }: InspectedMessage): boolean {
  const content = msg ?? data
  const text = typeof content === 'string' ? content : (fieldsOf(content).msg ?? fieldsOf(content).message)
  return typeof text === 'string' && text.includes('NoResponse')
}

export function orderOfServer(message: InspectedMessage): GateOrder | null {
  switch (message.action) {
    case 'start_response':
    case 'resume_response':
      return fieldsOf(message.data).status === 'running' ? 'run' : null
    case 'pause_response':
    case 'stop_response':
      return 'end'
    case 'error':
      return saysNoResponse(message) ? 'end' : null
    default:
      return null
  }
}

export function orderOfControl(action: ControlAction): GateOrder {
  return action === 'resume' ? 'hold' : 'end'
}
