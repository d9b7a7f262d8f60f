/**
 * A viewer's line to the service. `NEXT` says what follows when it is lost; whatever a phase needs begins and
 * ends with it.
 */
import { computed, ref, watch } from 'vue'
import { useAuthStore } from '@/core/account'
import { useEventBus, type WebsocketClosePayload } from '@/core/events'
import { createPhases, type PhaseTable } from '@/core/phases'
import { isSpeechMissed, SOCKET_CLOSE } from '@/core/socket'
import { steadyTimers } from '@/core/timers'
import { t } from '@/locales'
import { CLOSE_TOKEN_REJECTED, PING_INTERVAL_MS, type WebsocketClient } from '@/realtime/line'
import { reconnectDelay } from './rules'
import type { ViewerState } from './state'

export const VIEWER_ROLE = 'speech-share-viewer'

type Line =
  | 'off'
  /** The first try. */
  | 'entering'
  | 'open'
  /** Still open, but the network has changed under it. */
  | 'proving'
  /** For the next try. Any sign of the service ends the wait. */
  | 'waiting'
  /** The service closed the line itself. It may have too much to do, and isn't pressed. */
  | 'resting'
  | 'opening'
  /** Whether the sign-in still holds. */
  | 'checking'
  /** Out of tries until the service shows a sign of itself. */
  | 'spent'
  /** The sign-in doesn't hold. */
  | 'refused'

type LineEvent =
  | 'enter'
  | 'opened'
  | 'failed'
  | 'lost'
  | 'doubted'
  | 'sentAway'
  | 'proven'
  | 'due'
  | 'usedUp'
  | 'signedIn'
  | 'signedOut'
  /** A poll was answered. */
  | 'answered'
  /** The network is back, or the viewer is. */
  | 'returned'
  /** There is nothing to watch any more. */
  | 'over'

/** The end of a line may be reported at any moment between its first try and the wait for the next. */
const ENDS = { lost: 'waiting', doubted: 'checking', sentAway: 'resting', over: 'off' } as const

const NEXT: PhaseTable<Line, LineEvent> = {
  off: { enter: 'entering' },
  entering: { ...ENDS, opened: 'open', failed: 'waiting' },
  open: { ...ENDS, returned: 'proving' },
  proving: { ...ENDS, proven: 'open' },
  waiting: { ...ENDS, due: 'opening', usedUp: 'spent', answered: 'opening', returned: 'opening' },
  resting: { due: 'opening', usedUp: 'spent', returned: 'opening', over: 'off' },
  opening: { ...ENDS, opened: 'open', failed: 'waiting' },
  checking: { signedIn: 'waiting', signedOut: 'refused', returned: 'opening', over: 'off' },
  spent: { answered: 'opening', returned: 'opening', over: 'off' },
  refused: { over: 'off' },
}

const UNTRIED = { made: 0, allowed: Infinity, left: Infinity }
const TRIES_AFTER_REJECTED_TOKEN = 1
const TRIES_AFTER_LOST_LINE = 3
/** A step that takes longer than this, and than something that was asked for later, leads nowhere. */
const HANGS_AFTER_MS = 3000
/** A line that lives is heard every 5 s. The viewer learns of a silent one before it is given up. */
const STANDS_AFTER_MS = 10_000
const LOOK_EVERY_MS = 1000
/** Not the service's word, but this side's for a line on which nothing came. */
const SILENT_ENDS: readonly number[] = [
  SOCKET_CLOSE.NO_ANSWER,
  SOCKET_CLOSE.NO_CLOSE,
  SOCKET_CLOSE.NOT_OPENED,
]

export interface ConnectionOptions {
  state: ViewerState
  socket: WebsocketClient
  /** Registers the handlers of the messages; closing the socket takes them away. */
  listen(): void
  /** The line is back, and what was said for so long has not come. */
  onMissed(ms: number): void
}

export function createConnection({ state, socket, listen, onMissed }: ConnectionOptions) {
  const auth = useAuthStore()
  const line = createPhases<Line, LineEvent>('off', NEXT)
  /** Since the line was open last. */
  const tries = { ...UNTRIED }
  /** Open as before, but nothing comes. */
  const isStanding = ref(false)
  let signInCheck = Promise.resolve(true)
  let hasHeard = false
  let lostAt = 0
  let wasPresenting = false
  let onEntered: (isOpen: boolean) => void

  const isPresenting = (): boolean => state.status.value === 'active'

  function noteGap(): void {
    const heardAt = socket.getHeardAt()
    // A line that lives is heard at least as often as it is asked.
    const aliveUntil = Math.min(lostAt, heardAt + PING_INTERVAL_MS)
    if ((wasPresenting || isPresenting()) && isSpeechMissed(Date.now() - aliveUntil))
      onMissed(Date.now() - heardAt)
  }

  function allowTries(count: number): void {
    tries.allowed = Math.min(tries.allowed, count)
    tries.left = Math.min(tries.left, count)
  }

  async function open(wanted: AbortSignal): Promise<void> {
    const visit = state.visit.value!
    try {
      await state.look(visit, wanted)
      if (!state.isWatching.value) return line.apply('over')
      if (visit.needsTicket) await visit.resolveAndJoin(wanted)
      listen()
      await visit.ask(wanted, (signal) => {
        signal.addEventListener('abort', () => socket.disconnect('speech-share-viewer-gave-up'))
        return socket.connect(visit.socketAddress(auth.token ?? ''))
      })
      line.apply('opened')
    } catch (error) {
      if (wanted.aborted) return
      state.fail(error)
      line.apply('failed')
    }
  }

  line.during(['entering'], () => () => onEntered(line.isAt('open')))
  line.during(['opening'], () => {
    tries.made += 1
    tries.left -= 1
  })
  line.during(['entering', 'opening'], () => {
    const attempt = new AbortController()
    void open(attempt.signal)
    return () => attempt.abort()
  })
  line.during(['open', 'proving'], () => {
    Object.assign(tries, UNTRIED)
    state.connectionError.value = ''
    state.visit.value?.trustLook()
    state.clock.doubt()
    hasHeard = false
    noteGap()
    // A service that lets a socket in only to close it has refused the ticket, however fresh that looks here.
    return () => {
      lostAt = Date.now()
      wasPresenting = isPresenting()
      if (!hasHeard) state.visit.value?.dropTicket()
      socket.disconnect('speech-share-viewer-line-over')
    }
  })
  line.during(['open', 'proving'], () => {
    const openedAt = Date.now()
    const callOff = steadyTimers.every(LOOK_EVERY_MS, () => {
      const heardAt = Math.max(openedAt, socket.getHeardAt())
      isStanding.value = Date.now() - heardAt >= STANDS_AFTER_MS
    })
    return () => {
      callOff()
      isStanding.value = false
    }
  })
  line.during(['proving'], () => {
    const probe = new AbortController()
    void socket.probeConnection(probe.signal).then((isAlive) => {
      if (probe.signal.aborted) return
      if (!isAlive) state.connectionError.value = t('speechShare.viewerDisconnected')
      line.apply(isAlive ? 'proven' : 'lost')
    })
    return () => probe.abort()
  })
  line.during(['waiting', 'resting'], () => {
    if (tries.left === 0) return line.apply('usedUp')
    return steadyTimers.after(reconnectDelay(tries.made + 1), () => line.apply('due'))
  })
  line.during(['checking'], () => {
    let isCurrent = true
    void signInCheck.then((isSignedIn) => isCurrent && line.apply(isSignedIn ? 'signedIn' : 'signedOut'))
    return () => (isCurrent = false)
  })

  useEventBus().listen('websocket:close', ({ role, event, authRecovery }: WebsocketClosePayload) => {
    if (role !== VIEWER_ROLE) return
    if (!state.isWatching.value) return line.apply('over')
    state.connectionError.value = t('speechShare.viewerDisconnected')
    if (!authRecovery) return line.apply(SILENT_ENDS.includes(event.code) ? 'lost' : 'sentAway')
    allowTries(event.code === CLOSE_TOKEN_REJECTED ? TRIES_AFTER_REJECTED_TOKEN : TRIES_AFTER_LOST_LINE)
    signInCheck = authRecovery
    line.apply('doubted')
  })
  // An open line stays for the last word of a share that is ending.
  watch(state.isWatching, (isWatching) => isWatching || line.isAt('open', 'proving') || line.apply('over'), {
    flush: 'sync',
  })

  /** With a new look at owner, ticket and status. A try that was begun before may hang, and is given up. */
  function reconnectNow(): void {
    tries.made = 0
    tries.left = tries.allowed
    state.visit.value?.distrustLook()
    line.apply('failed')
    line.apply('returned')
  }

  return {
    isRefused: computed(() => line.isAt('refused')),
    isReconnecting: computed(
      () => isStanding.value || line.isAt('waiting', 'resting', 'opening', 'checking', 'spent'),
    ),
    noteMessage: (): void => void (hasHeard = true),
    /** True once the line is open, false when the first try has failed. It goes on trying by itself. */
    enter(): Promise<boolean> {
      Object.assign(tries, UNTRIED)
      return new Promise((resolve) => {
        onEntered = resolve
        line.apply('enter')
      })
    },
    /** The service has answered a question of that time, so it can be reached. */
    noteAnswer(askedAt: number): void {
      tries.left = tries.allowed
      const steppedAt = state.visit.value?.steppedAt ?? 0
      if (steppedAt < askedAt && Date.now() - steppedAt >= HANGS_AFTER_MS) line.apply('failed')
      line.apply('answered')
    },
    reconnectNow,
    /** For a line that still lives, but not for long. */
    replace(reason: string): void {
      state.connectionError.value = t('speechShare.viewerDisconnected')
      socket.disconnect(reason)
      line.apply('lost')
      reconnectNow()
    },
    close(reason: string): void {
      socket.disconnect(reason)
      line.apply('over')
    },
  }
}
