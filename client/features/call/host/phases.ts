/** What follows what in a host's call, a lost connection included. */
import type { PhaseTable } from '@/core/phases'

/** What the screens tell apart. */
export type CallLinkStage = 'setup' | 'waiting' | 'incoming' | 'starting' | 'live' | 'ending' | 'ended'

type HostPhase =
  | CallLinkStage
  /** The microphone is being opened, and then the call. */
  | 'creating'
  // Of a live call whose connection is lost
  | 'lost'
  | 'returning'
  | 'asking'
  | 'resting'
  | 'unreachable'
  | 'probing'

type HostEvent =
  | 'create'
  | 'created'
  | 'refused'
  | 'guestCame'
  | 'guestLeft'
  /** The service says that a start of ours has succeeded, though its answer never came. */
  | 'foundActive'
  | 'answer'
  | 'started'
  | 'failed'
  | 'lineLost'
  | 'lineReturned'
  | 'due'
  | 'goesOn'
  | 'unanswered'
  /** The host ends the call; the service has yet to hear of it. */
  | 'hangUp'
  | 'over'
  | 'leave'

/** Possible wherever there is a call. */
const OUT = { hangUp: 'ending', over: 'ended', leave: 'setup' } as const

export const HOST_PHASES: PhaseTable<HostPhase, HostEvent> = {
  setup: { create: 'creating' },
  creating: { created: 'waiting', refused: 'setup', leave: 'setup' },
  waiting: { ...OUT, guestCame: 'incoming', foundActive: 'lost' },
  incoming: { ...OUT, guestLeft: 'waiting', foundActive: 'lost', answer: 'starting' },
  starting: { ...OUT, started: 'live', failed: 'waiting' },
  live: { ...OUT, lineLost: 'lost' },

  // Only the service's word ends a call whose connection is lost; silence doesn't.
  lost: { ...OUT, due: 'returning' },
  returning: { ...OUT, started: 'live', failed: 'asking', lineLost: 'asking', lineReturned: 'unreachable' },
  asking: { ...OUT, goesOn: 'resting', unanswered: 'unreachable', lineReturned: 'unreachable' },
  resting: { ...OUT, due: 'returning' },
  // A question costs less than a try, and its answer says that a try is worth it now.
  unreachable: { ...OUT, due: 'probing' },
  probing: { ...OUT, goesOn: 'returning', unanswered: 'unreachable', lineReturned: 'unreachable' },

  ending: { over: 'ended', leave: 'setup' },
  ended: { create: 'creating', leave: 'setup' },
}

export const LOST_PHASES = ['lost', 'returning', 'asking', 'resting', 'unreachable', 'probing'] as const

/** Somebody may be waiting for the host, and the microphone is open. */
export const CALL_PHASES = ['waiting', 'incoming', 'starting', 'live', ...LOST_PHASES] as const

export function stageOf(phase: HostPhase): CallLinkStage {
  if (phase === 'creating') return 'setup'
  return (LOST_PHASES as readonly HostPhase[]).includes(phase) ? 'live' : (phase as CallLinkStage)
}
