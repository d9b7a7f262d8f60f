/** A viewer's socket, and the way back to it after every kind of loss. */
import { computed, ref } from 'vue'
import { useAuthStore } from '@/core/account'
import { useEventBus, type WebsocketClosePayload } from '@/core/events'
import { t } from '@/locales'
import { CLOSE_TOKEN_REJECTED, type WebsocketClient } from '@/realtime/socket'
import { reconnectDelay } from './rules'
import type { ViewerState } from './state'
import type { Visit } from './visit'

export const VIEWER_ROLE = 'speech-share-viewer'

const REFRESH_AT_MOST_EVERY_MS = 15_000
const TRIES_AFTER_REJECTED_TOKEN = 1
const TRIES_AFTER_LOST_LINE = 3

export interface ConnectionOptions {
  state: ViewerState
  socket: WebsocketClient
  /** Registers the handlers of the messages; closing the socket takes them away. */
  listen(): void
}

export function createConnection({ state, socket, listen }: ConnectionOptions) {
  const auth = useAuthStore()
  const isRefused = ref(false)
  /** From a loss or a failed try until the next open socket. */
  const isLost = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  /** Raised by every open and close: a sign-in check from before has nothing to say any more. */
  let generation = 0
  let attempts = 0
  /** Null for no limit. A lost network gets its tries back when it returns, a rejected token doesn't. */
  let budget: { tries: number; isRefilled: boolean } | null = null
  let isCheckingSignIn = false
  /** The visit for which a try is under way. */
  let trying: Visit | null = null
  let refreshedAt = 0
  /** Open, and nothing heard on it yet. */
  let isUnproven = false

  function callOff(): void {
    clearTimeout(timer)
    timer = undefined
  }

  function startAfresh(): void {
    callOff()
    generation += 1
    attempts = 0
    budget = null
    isCheckingSignIn = isRefused.value = isLost.value = false
  }

  async function openViewerSocket(visit: Visit): Promise<void> {
    if (visit.needsTicket) await visit.resolveAndJoin()
    if (!state.isWatching.value) return
    listen()
    await visit.during(socket.connect(visit.socketAddress(auth.token ?? '')))
    startAfresh()
    state.connectionError.value = ''
    refreshedAt = Date.now()
    isUnproven = true
  }

  async function refreshBeforeReconnect(visit: Visit, isForced: boolean): Promise<void> {
    if (!isForced && !visit.needsTicket && Date.now() - refreshedAt < REFRESH_AT_MOST_EVERY_MS) return
    refreshedAt = Date.now()
    // A share that takes nobody in may still say that it has ended.
    await visit.resolveAndJoin().catch((error: unknown) => visit.isOver || state.fail(error))
    if (!visit.isOver) state.adopt(await visit.fetchSession())
  }

  /** One try to get on the line; a failed one plans the next. */
  async function attempt(visit: Visit, prepare: () => Promise<void>): Promise<void> {
    trying = visit
    try {
      await prepare()
      if (!visit.isOver && state.isWatching.value) await openViewerSocket(visit)
    } catch (error) {
      if (!visit.isOver) state.fail(error)
    }
    if (trying === visit) trying = null
    if (!visit.isOver) isLost.value = !socket.isConnected.value
    schedule()
  }

  const isWanted = (): boolean =>
    state.isWatching.value && !socket.isConnected.value && !isCheckingSignIn && budget?.tries !== 0

  function reconnect(isForced: boolean): void {
    timer = undefined
    const visit = state.visit.value
    if (!visit || !isWanted()) return
    attempts += 1
    if (budget) budget.tries -= 1
    void attempt(visit, () => refreshBeforeReconnect(visit, isForced))
  }

  function schedule({ atOnce = false } = {}): void {
    if (!isWanted() || timer !== undefined || trying === state.visit.value) return
    timer = setTimeout(() => reconnect(atOnce), atOnce ? 0 : reconnectDelay(attempts + 1))
  }

  function refill(): void {
    if (budget?.isRefilled) budget.tries = TRIES_AFTER_LOST_LINE
  }

  async function awaitSignInCheck(code: number, check: Promise<boolean>): Promise<void> {
    const own = ++generation
    const isRejected = code === CLOSE_TOKEN_REJECTED
    budget ??= { tries: isRejected ? TRIES_AFTER_REJECTED_TOKEN : TRIES_AFTER_LOST_LINE, isRefilled: true }
    if (isRejected) budget.isRefilled = false
    isCheckingSignIn = true
    callOff()
    const isSignedIn = await check
    if (own !== generation) return
    isCheckingSignIn = false
    isRefused.value = !isSignedIn
    if (!isSignedIn) budget = { tries: 0, isRefilled: false }
    schedule()
  }

  function onClose({ role, event, authRecovery }: WebsocketClosePayload): void {
    if (role !== VIEWER_ROLE || !state.isWatching.value) return
    // A service that lets a socket in only to close it has refused the ticket, however fresh that looks here.
    if (isUnproven) state.visit.value?.dropTicket()
    isUnproven = false
    isLost.value = true
    state.connectionError.value = t('speechShare.viewerDisconnected')
    if (authRecovery) void awaitSignInCheck(event.code, authRecovery)
    else schedule()
  }

  useEventBus().listen('websocket:close', onClose)

  return {
    isRefused,
    isReconnecting: computed(() => isLost.value && state.isWatching.value && !isRefused.value),
    attempt,
    noteMessage: (): void => void (isUnproven = false),
    /** The service can be reached again. */
    retry(): void {
      refill()
      schedule()
    },
    /** With a new look at owner, ticket and status. */
    reconnectViewerNow(): void {
      refill()
      callOff()
      attempts = 0
      schedule({ atOnce: true })
    },
    /** Also ends a socket that is still opening. */
    close(reason: string): void {
      startAfresh()
      socket.disconnect(reason)
    },
  }
}
