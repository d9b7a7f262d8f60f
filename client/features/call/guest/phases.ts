/** What follows what on a guest's page, and what follows a lost connection. */
import type { PhaseTable } from '@/core/phases'

/** What the screens tell apart. */
export type GuestPageState = 'loading' | 'unavailable' | 'entry' | 'waiting' | 'call' | 'ending' | 'ended'

type GuestPhase =
  | GuestPageState
  /** The microphone is being opened, and the seat asked for. */
  | 'joining'
  /** The page has moved on, but the seat that is being granted is still to be kept. */
  | 'settling'
  /** The host has turned the guest down, which may have ended the call as well. */
  | 'declined'
  // Over for this page alone
  | 'elsewhere'
  | 'unanswered'

type GuestEvent =
  | 'found'
  | 'refused'
  | 'join'
  | 'seated'
  | 'connected'
  | 'back'
  | 'settle'
  | 'settled'
  /** The guest ends the call or declines; the service has yet to hear of it. */
  | 'leave'
  | 'over'
  | 'decline'
  /** A later tab of this guest's has the seat. */
  | 'replace'
  | 'ringOut'
  | 'return'

/** Whatever the service says while the guest has a socket. */
const OUT = { over: 'ended', decline: 'declined', replace: 'elsewhere' } as const

export const GUEST_PHASES: PhaseTable<GuestPhase, GuestEvent> = {
  // The last two lead back to where the guest has tried to return from.
  loading: { found: 'entry', refused: 'unavailable', replace: 'elsewhere', ringOut: 'unanswered' },
  // Only where the service has not answered.
  unavailable: { return: 'loading' },
  entry: { join: 'joining', leave: 'ending' },
  joining: {
    seated: 'waiting',
    connected: 'call',
    refused: 'entry',
    back: 'entry',
    settle: 'settling',
    ...OUT,
  },
  settling: { settled: 'entry' },
  waiting: { connected: 'call', back: 'entry', settle: 'settling', ringOut: 'unanswered', ...OUT },
  call: { back: 'entry', settle: 'settling', leave: 'ending', ...OUT },
  declined: { found: 'entry', refused: 'unavailable' },
  ending: { refused: 'entry', over: 'ended' },
  ended: {},
  elsewhere: { return: 'loading' },
  unanswered: { return: 'loading' },
}

export const OVER_PHASES = ['ended', 'elsewhere', 'unanswered'] as const

const SHOWN_AS: Partial<Record<GuestPhase, GuestPageState>> = {
  joining: 'entry',
  settling: 'entry',
  declined: 'loading',
  elsewhere: 'ended',
  unanswered: 'ended',
}

export const pageStateOf = (phase: GuestPhase): GuestPageState => SHOWN_AS[phase] ?? (phase as GuestPageState)

type Line = 'off' | 'up' | 'lost' | 'returning'
type LineEvent = 'seated' | 'lineLost' | 'due' | 'lineReturned' | 'returned' | 'failed' | 'left'

/** Of a guest who has the seat. There is no last try: only the service's word ends a call. */
export const GUEST_LINE: PhaseTable<Line, LineEvent> = {
  off: { seated: 'up' },
  up: { lineLost: 'lost', left: 'off' },
  lost: { due: 'returning', left: 'off' },
  returning: { returned: 'up', failed: 'lost', lineLost: 'lost', lineReturned: 'lost', left: 'off' },
}
