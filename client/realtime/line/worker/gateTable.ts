import { fieldsOf } from '@shared/util/record'
import type { SpeechGate } from '../queue/gate'
import { errorTextOf, saysNoResponse, type WsMessage } from '../serviceMessages'
import type { ControlAction } from './workerMessages'

/**
 * What can move the gate: the page's order; what the page sends to the service; what the service says: that
 * the task runs, or that its sound is to stop; and the loss of the connection.
 */
export type GateEvent = `page:${SpeechGate}` | ControlAction | 'running' | 'halted' | 'lost'

const always = (gate: SpeechGate): Record<SpeechGate, SpeechGate> => ({
  shut: gate,
  expecting: gate,
  holding: gate,
  open: gate,
})
const KEEP = { shut: 'shut', expecting: 'expecting', holding: 'holding' } as const

/** The gate after each event, by the gate before it. */
const NEXT: Readonly<Record<GateEvent, Readonly<Record<SpeechGate, SpeechGate>>>> = {
  'page:shut': always('shut'),
  'page:expecting': always('expecting'),
  'page:holding': always('holding'),
  // The page learns late that the task runs. By then the connection may be lost again.
  'page:open': { ...KEEP, open: 'open' },
  start: always('expecting'),
  resume: { shut: 'expecting', expecting: 'expecting', holding: 'holding', open: 'holding' },
  pause: always('shut'),
  stop: always('shut'),
  // A late word of the service opens nothing that was shut.
  running: { shut: 'shut', expecting: 'open', holding: 'open', open: 'open' },
  // Only the page knows whether what is said next is private or wanted for a reconnection.
  halted: { ...KEEP, open: 'holding' },
  lost: { ...KEEP, open: 'holding' },
}

export const gateAfter = (gate: SpeechGate, event: GateEvent): SpeechGate => NEXT[event][gate]

export function gateEventOf(message: WsMessage): GateEvent | null {
  switch (message.action) {
    case 'start_response':
    case 'resume_response':
      return fieldsOf(message.data).status === 'running' ? 'running' : null
    case 'pause_response':
    case 'stop_response':
      return 'halted'
    case 'error':
      return saysNoResponse(errorTextOf(message)) ? 'halted' : null
    default:
      return null
  }
}
