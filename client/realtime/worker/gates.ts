import { fieldsOf } from '@shared/util/record'
import type { InspectedMessage } from './inspection'
import type { ControlAction } from './messages'
import { errorTextOf, saysNoResponse } from './serviceError'

/**
 * What a message on the socket does to captured sound. `run` lets it in and out; `end` lets nothing in
 * and forgets what waits; `hold` keeps it waiting until the service says that the task runs again.
 */
export type GateOrder = 'run' | 'hold' | 'end'

export function orderOfServer(message: InspectedMessage, isRunning: boolean): GateOrder | null {
  switch (message.action) {
    case 'start_response':
    case 'resume_response':
      return fieldsOf(message.data).status === 'running' ? 'run' : null
    case 'pause_response':
    case 'stop_response':
      return 'end'
    case 'error':
      // As the answer to a resume it only fails that try: what waits is wanted for the next.
      return isRunning && saysNoResponse(errorTextOf(message)) ? 'end' : null
    default:
      return null
  }
}

export function orderOfControl(action: ControlAction): GateOrder {
  return action === 'resume' ? 'hold' : 'end'
}
