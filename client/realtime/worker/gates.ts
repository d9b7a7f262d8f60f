import { fieldsOf } from '@shared/util/record'
import type { InspectedMessage } from './inspection'
import type { ControlAction } from './messages'
import { errorTextOf, saysNoResponse } from './serviceError'

/**
 * What a message on the socket does to captured sound. `run` lets it in and out; `end` lets nothing in
 * and forgets what waits; `hold` keeps it waiting until the service says that the task runs again.
 */
export type GateOrder = 'run' | 'hold' | 'end'

/**
 * The service can stop the sound, but only the page knows whether what is said next is private or wanted
 * for a reconnection. It says so as soon as it has read the same message.
 */
export function orderOfServer(message: InspectedMessage): GateOrder | null {
  switch (message.action) {
    case 'start_response':
    case 'resume_response':
      return fieldsOf(message.data).status === 'running' ? 'run' : null
    case 'pause_response':
    case 'stop_response':
      return 'hold'
    case 'error':
      return saysNoResponse(errorTextOf(message)) ? 'hold' : null
    default:
      return null
  }
}

export function orderOfControl(action: ControlAction): GateOrder {
  return action === 'resume' ? 'hold' : 'end'
}
