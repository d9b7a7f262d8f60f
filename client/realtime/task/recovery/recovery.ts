/**
 * What follows when the connection of a task is lost, or when the service sends the task to another server.
 * One value beside the status says how far that has come:
 *
 * - A lost line is `waiting` for its next try, `checking` while the sign-in isn't known to be good, and `trying`.
 *   A try that fails waits for the next one. After the last the task stays paused, and a dialog says why.
 * - A task that is to move waits for the end of a `sentence`, and is `moving`.
 * - A resume that the service breaks off to change the model is `repeating`.
 *
 * A move or a repetition that fails is a lost line.
 *
 * `FOLLOWS` says what each event does in each phase, and `reconnect.ts` does what the phases need. Until
 * the task runs again its status is `paused`, or `resuming` during a try.
 */
import type { SocketCloseEvent } from '@/core/events'
import { CLOSE_TOKEN_REJECTED } from '../../line'

/** The delay doubles after each try that failed. */
const AUTO_RECONNECT_POLICY = { maxRetries: 3, baseDelayMs: 2000 } as const

/** A refused sign-in is tried once more; it may have been renewed meanwhile. */
const allowedTries = (closeCode: number): number =>
  closeCode === CLOSE_TOKEN_REJECTED ? 1 : AUTO_RECONNECT_POLICY.maxRetries

export interface LostLine {
  close: SocketCloseEvent
  /** Those that have begun. */
  tries: number
  allowed: number
}

/** `doubted`: the service refused the token, so the network may not be to blame. */
export type SignIn = 'good' | 'asked' | 'doubted'

interface Replacing {
  /** The task was running, so what is said meanwhile is meant to be heard. */
  keepsSpeech: boolean
}
interface Waiting extends Replacing {
  phase: 'waiting'
  line: LostLine
  signIn: SignIn
  delayMs: number
}
interface Checking extends Replacing {
  phase: 'checking'
  line: LostLine
  signIn: SignIn
}
interface Trying extends Replacing {
  phase: 'trying'
  line: LostLine
}
interface AwaitingSentence {
  phase: 'sentence'
  waitMs: number
}
interface Moving extends Replacing {
  phase: 'moving'
}
interface Repeating extends Replacing {
  phase: 'repeating'
}

export type Recovery = Waiting | Checking | Trying | AwaitingSentence | Moving | Repeating | null

export type RecoveryEvent =
  | { type: 'lost'; close: SocketCloseEvent; signIn: SignIn }
  | { type: 'signInKnown'; close: SocketCloseEvent; isGood: boolean }
  | { type: 'due' }
  | { type: 'failed' }
  | { type: 'moveSoon'; waitMs: number }
  | { type: 'move' }
  | { type: 'repeat' }
  | { type: 'running' }
  | { type: 'cancelled' }

type Phase = NonNullable<Recovery>['phase'] | 'none'
type At<P extends Phase> = P extends 'none' ? null : Extract<Recovery, { phase: P }>
type Rules<P extends Phase> = {
  readonly [Type in RecoveryEvent['type']]?: (
    now: At<P>,
    event: Extract<RecoveryEvent, { type: Type }>,
  ) => Recovery
}

/** Made up here: the service has not closed the connection that the task was to leave. */
const leave = (reason: string): SocketCloseEvent => ({ code: 1012, reason, wasClean: false })

function lose(close: SocketCloseEvent, signIn: SignIn, keepsSpeech: boolean): Waiting {
  const line = { close, tries: 0, allowed: allowedTries(close.code) }
  return { phase: 'waiting', line, signIn, delayMs: AUTO_RECONNECT_POLICY.baseDelayMs, keepsSpeech }
}

function tryAgain({ line, keepsSpeech }: Waiting | Checking): Trying {
  return { phase: 'trying', line: { ...line, tries: line.tries + 1 }, keepsSpeech }
}

function learnSignIn(now: Waiting | Checking, event: { close: SocketCloseEvent; isGood: boolean }): Recovery {
  if (event.close !== now.line.close) return now
  if (!event.isGood) return null
  return now.phase === 'checking' ? tryAgain(now) : { ...now, signIn: 'good' }
}

const ALWAYS = {
  lost: (_now: Recovery, { close, signIn }: { close: SocketCloseEvent; signIn: SignIn }) =>
    lose(close, signIn, true),
  move: (): Moving => ({ phase: 'moving', keepsSpeech: true }),
  repeat: (now: Recovery): Repeating => ({
    phase: 'repeating',
    keepsSpeech: isReplacing(now) && now.keepsSpeech,
  }),
  running: () => null,
  cancelled: () => null,
}

const FOLLOWS: { readonly [P in Phase]: Rules<P> } = {
  none: {
    ...ALWAYS,
    moveSoon: (_now, { waitMs }) => ({ phase: 'sentence', waitMs }),
  },
  waiting: {
    ...ALWAYS,
    due: (now) => (now.signIn === 'good' ? tryAgain(now) : { ...now, phase: 'checking' }),
    signInKnown: learnSignIn,
  },
  checking: {
    ...ALWAYS,
    signInKnown: learnSignIn,
  },
  trying: {
    ...ALWAYS,
    failed({ line, keepsSpeech }) {
      if (line.tries >= line.allowed) return null
      const delayMs = AUTO_RECONNECT_POLICY.baseDelayMs * 2 ** (line.tries - 1)
      return { phase: 'waiting', line, signIn: 'good', delayMs, keepsSpeech }
    },
  },
  sentence: {
    ...ALWAYS,
    moveSoon: (_now, { waitMs }) => ({ phase: 'sentence', waitMs }),
  },
  moving: {
    ...ALWAYS,
    failed: ({ keepsSpeech }) => lose(leave('server_draining'), 'good', keepsSpeech),
  },
  repeating: {
    ...ALWAYS,
    failed: ({ keepsSpeech }) => lose(leave('model_fallback_reconnect'), 'good', keepsSpeech),
  },
}

export function follow(now: Recovery, event: RecoveryEvent): Recovery {
  const rules = FOLLOWS[now?.phase ?? 'none'] as Partial<
    Record<RecoveryEvent['type'], (now: Recovery, event: RecoveryEvent) => Recovery>
  >
  const rule = rules[event.type]
  return rule ? rule(now, event) : now
}

/** The old connection is gone, and a new one is to take its place without the user. */
export function isReplacing(
  recovery: Recovery,
): recovery is Waiting | Checking | Trying | Moving | Repeating {
  return recovery !== null && recovery.phase !== 'sentence'
}

/** The connection that was lost, for as long as it is being replaced. */
export function lostLine(recovery: Recovery): LostLine | null {
  return recovery && 'line' in recovery ? recovery.line : null
}

/** Until the service has said why it refused the sign-in, the network may not be blamed. */
export function isSignInDoubted(recovery: Recovery): boolean {
  return recovery !== null && 'signIn' in recovery && recovery.signIn === 'doubted'
}
