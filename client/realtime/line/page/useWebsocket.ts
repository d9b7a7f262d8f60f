/*
 * Gives callers a client for one connection at a time, whichever side owns the socket. Connecting,
 * sending and ending go through link(), which picks the direct socket or the worker's; both report
 * back through the same callbacks, so opening, incoming text and closing take one path here. Text
 * is parsed and dispatched by its action, and a close resets the shared state before it goes out
 * on the event bus. The url and clientConnectionId tell one connection from the next, because
 * connect is asynchronous and a listener may reconnect at once.
 */
import { ref } from 'vue'
import type { SentData } from '@shared/service/liveSocket'
import { WsAction } from '@shared/service/socketActions'
import type { Ref } from 'vue'
import { realtimeObservation } from '@/core/diagnostics'
import type { DiagnosticFields } from '@/core/diagnostics'
import { eventBus } from '@/core/events'
import type { ConnectionRole, SocketCloseEvent, WebsocketClosePayload } from '@/core/events'
import { captionLatencyProbe } from '../diagnostics/captionLatency'
import type { SpeechGate } from '../queue/gate'
import { NoSocketError, SOCKET_CLOSE } from '@/core/socket'
import { steadyTimers } from '@/core/timers'
import { coreTransWorkerTransport as transport } from './workerTransport'
import type { AudioDiagnosticsSession } from '../../observation/audioDiagnostics'
import type { AudioObservationSession } from '../worker/workerMessages'
import { createWebsocketConnectionDiagnostics, getWsEndpointPath } from '../diagnostics/connectionDiagnostics'
import { createWebsocketNetworkProbe } from './networkProbe'
import { reportWebsocketDiagnostic } from '../diagnostics/websocketReports'
import { createDirectLink } from './directLink'
import { createDispatcher } from './dispatcher'
import { createLineRecord } from './lineRecord'
import {
  CLOSE_FALLBACK_MS,
  CLOSE_TOKEN_REJECTED,
  MAX_MISSED_PONGS,
  PING_INTERVAL_MS,
  PING_TEXT,
} from '../lineRules'
import type { SocketLink } from './link'
import { parseWsMessage } from '../serviceMessages'
import { createSendStatistics } from '../diagnostics/sendStatistics'
import { currentSessionWsUrl, forgetSessionProbe, recoverSessionFromWs } from './socketSession'
import { createWorkerLink } from './workerLink'
import { reportWorkerEvent } from './workerReports'

/** How often the observer of the task looks for what has stopped moving. */
const OBSERVER_TICK_MS = 5000

export interface WebsocketOptions {
  connectionRole?: ConnectionRole
}

/** Asked on a later turn, so that a listener has dealt with the close before the answer comes. */
async function checkSession(url: string | null, code: number): Promise<boolean> {
  await Promise.resolve()
  try {
    // True only for a rejected token; after an abnormal close the recovery is asked with false.
    return await recoverSessionFromWs(url, code === CLOSE_TOKEN_REJECTED)
  } catch (error) {
    console.warn('[WebSocket] sign-in check failed:', error instanceof Error ? error.message : 'unknown')
    // A failed check counts as no recovery, so whoever awaits authRecovery gets false and needs no
    // catch.
    return false
  }
}

/**
 * A client for one of the service's sockets: JSON messages both ways, raw frames of sound up, a
 * heartbeat, and an event for every close that nobody asked for on the event bus. The live task's socket can
 * live in a worker; nothing changes for the caller.
 */
export function useWebsocket({ connectionRole: role = 'generic' }: WebsocketOptions = {}) {
  const isConnected = ref(false)
  const clientConnectionId: Ref<string | null> = ref(null)
  const dispatcher = createDispatcher(role)
  const statistics = createSendStatistics()
  const now = (): number => performance.now()

  // Set when connect starts, before the socket is open. endLine sets it back to null, and so does
  // a connect that ended with no socket at all.
  let url: string | null = null
  let usesWorker = false
  let stopTicks: (() => void) | null = null
  /** Of the wall clock, which goes on while the machine sleeps. */
  let heardAt = 0
  let onSoundLost: ((audioMs: number) => void) | null = null

  const line = createLineRecord(now, captionLatencyProbe.recordRtt)
  const linkEvents = {
    onOpen: handleOpen,
    onText: receiveText,
    onPings: line.notePings,
    onSilence: reportSilence,
    onClose: handleClose,
  }
  const directLink = createDirectLink(linkEvents)
  // Null for every role but 'core-trans', so link() falls back to the direct socket there.
  const workerLink =
    role === 'core-trans'
      ? createWorkerLink({
          ...linkEvents,
          isInUse: () => usesWorker,
          // Built anew for each event. The diagnostics constant is declared further down and
          // onSoundLost may be set later, so reading either while the link is being created would
          // be too early.
          onOtherEvent: (event) =>
            reportWorkerEvent(event, {
              clientConnectionId: clientConnectionId.value,
              properties: diagnostics.getProperties,
              onSoundLost,
            }),
        })
      : null
  // Asked again at every use, so a change of usesWorker takes effect without rebuilding anything.
  const link = (): SocketLink => (usesWorker && workerLink ? workerLink : directLink)

  const diagnostics = createWebsocketConnectionDiagnostics(clientConnectionId, () => ({
    url,
    messages: line.messages(),
    pings: line.pings(),
    socket: link().socket(),
    now: now(),
  }))
  // Gives false without touching the link while there is no connection.
  const networkProbe = createWebsocketNetworkProbe(() => isConnected.value && link().sendText(PING_TEXT))

  function notifyConnectionClosed(event: SocketCloseEvent, closedUrl: string | null): void {
    const { code, reason, wasClean } = event
    const payload: WebsocketClosePayload = { event: { code, reason, wasClean }, role, url: closedUrl }
    // For other codes authRecovery stays absent. The check is started before the event goes out,
    // so listeners get its promise along with the close.
    if (code === CLOSE_TOKEN_REJECTED || code === SOCKET_CLOSE.ABNORMAL) {
      payload.authRecovery = checkSession(closedUrl, code)
    }
    eventBus.emit('websocket:close', payload)
  }

  function tick(): void {
    realtimeObservation.tick()
    if (usesWorker) workerLink?.describePage()
  }

  // The part that a close from outside and a disconnect asked for here have in common. It leaves
  // the diagnostics and the dispatcher alone: handleClose still needs the first, and only
  // disconnect clears the second.
  function endLine(): void {
    stopTicks?.()
    stopTicks = null
    line.end()
    networkProbe.cancel()
    isConnected.value = false
    url = null
  }

  function handleOpen(): void {
    if (url) forgetSessionProbe(url)
    isConnected.value = true
    diagnostics.markOpen()
    captionLatencyProbe.reset()
    line.begin()
    // Two opens without a close in between would otherwise leave the first interval running with
    // nothing to stop it.
    stopTicks?.()
    stopTicks = steadyTimers.every(OBSERVER_TICK_MS, tick)
  }

  function handleClose(event: SocketCloseEvent): void {
    // Both are read first, because endLine sets url to null and a listener may start a connection
    // with another id.
    const closedUrl = url
    const closedConnection = clientConnectionId.value
    endLine()
    notifyConnectionClosed(event, closedUrl)
    // A listener may have begun the next connection already.
    if (clientConnectionId.value === closedConnection) diagnostics.clear()
  }

  function receiveText(text: string): void {
    // Set before parsing, so a frame that gets dropped still shows that the other side is there.
    heardAt = Date.now()
    const message = parseWsMessage(text)
    if (!message) {
      console.error(`[WebSocket] dropped a frame that is no message (${text.length} characters)`)
      return
    }
    // Whatever parses counts as an answer to the probe, not just a pong.
    networkProbe.received()
    line.noteMessage(message.action)
    if (message.action === WsAction.PONG) return
    // An error thrown here would travel back into the link. For the worker that is the transport's
    // loop over its listeners, and the remaining ones would miss the event.
    try {
      dispatcher.dispatch(message)
    } catch (error) {
      console.error(`[WebSocket] the handler of "${message.action}" failed:`, error)
    }
  }

  // Reports and changes no state; that waits for handleClose. The missed count is the limit
  // itself, not a number counted here.
  function reportSilence(): void {
    console.error('[WebSocket] heartbeat lost')
    reportWebsocketDiagnostic('websocket_heartbeat_timeout', {
      close_reason: 'heartbeat_timeout',
      missed_pong_count: MAX_MISSED_PONGS,
      max_missed_pong: MAX_MISSED_PONGS,
      heartbeat_interval_ms: PING_INTERVAL_MS,
      close_fallback_timeout_ms: CLOSE_FALLBACK_MS,
      ...diagnostics.getProperties(),
    })
  }

  // The ending that the page wants, so nothing goes out on the event bus from here. connect takes
  // the same path when the url changes, which means that dispatcher.clear() runs then too.
  function disconnect(reason = ''): void {
    console.debug('[WebSocket] disconnect:', reason)
    endLine()
    link().end(reason)
    diagnostics.clear()
    dispatcher.clear()
  }

  async function connect(requestedUrl: string): Promise<true> {
    const sessionUrl = currentSessionWsUrl(requestedUrl)
    console.debug('[WebSocket] connect:', getWsEndpointPath(sessionUrl))
    if (link().isOpen() && sessionUrl === url) return true
    // A connection that is still opening passes this line untouched. The worker transport then
    // rejects the waiting connect as replaced when the new one reaches it.
    if (link().isOpen() || isConnected.value) disconnect('url_changed_reconnect')
    url = sessionUrl
    diagnostics.beginConnection()
    // Lets a late failure see whether it is still about the current attempt. Without the
    // comparison it would wipe the url and diagnostics of a newer connect.
    const attempt = clientConnectionId.value
    try {
      await link().connect(sessionUrl)
    } catch (error) {
      // When the worker fails before opening, the transport rejects with this error and tells its
      // listeners nothing, so the cleanup has to happen here. A close before opening does reach
      // handleClose.
      if (error instanceof NoSocketError && attempt === clientConnectionId.value) {
        url = null
        diagnostics.clear()
      }
      throw error
    }
    return true
  }

  /** Hands something to the connection; whatever goes wrong, the caller only learns that it didn't leave. */
  function trySend(hand: () => boolean): boolean {
    try {
      return hand()
    } catch (error) {
      console.error('[WebSocket] send failed:', error)
      return false
    }
  }

  function send<Action extends WsAction>(action: Action, data?: SentData<Action>): boolean {
    if (!isConnected.value) {
      console.warn(`[WebSocket] "${action}" not sent: no connection`)
      return false
    }
    const opensTask = action === WsAction.START || action === WsAction.RESUME
    const content = opensTask ? diagnostics.withClientConnectionId(data) : data
    // Turning the data into JSON happens inside the closure, so data that can't be serialized
    // gives false instead of an exception.
    return trySend(() => link().sendText(JSON.stringify({ action, data: content })))
  }

  function sendBinary(frame: ArrayBuffer): boolean {
    if (!isConnected.value) {
      console.error('[WebSocket] frame not sent: no connection')
      return false
    }
    const isSent = trySend(() => link().sendBinary(frame))
    // The length can still be read here after a send through the worker: the transport posts the
    // frame without a transfer list, so the buffer is copied and stays with the page.
    statistics.count(frame.byteLength)
    return isSent
  }

  function setWorkerTransportEnabled(enabled: boolean): void {
    if (!workerLink) {
      if (enabled) throw new Error('Only the live task may use the worker transport')
      return
    }
    // Comes first because it throws while the worker's socket is open and the value would change;
    // usesWorker and the line then stay as they were. The disconnect below is thus left with a
    // direct socket or a worker connect that is still waiting.
    transport.setEnabled(enabled)
    // A socket left on the other side, open or about to, would go on unseen.
    if (enabled !== usesWorker && url) disconnect('transport_changed')
    // Only after the disconnect, which has to reach the old side through link().
    usesWorker = enabled
  }

  // Meant as the last call on a client. After it a connect through the worker could still resolve,
  // but handleOpen would not run and isConnected would stay false.
  function cleanup(): void {
    disconnect('cleanup')
    workerLink?.unsubscribe()
  }

  return {
    isConnected,
    clientConnectionId,
    connect,
    disconnect,
    cleanup,
    send,
    sendBinary,
    on: dispatcher.on,
    off: dispatcher.off,
    dispatchMessage: dispatcher.dispatch,
    notifyConnectionClosed,
    probeConnection: networkProbe.probe,
    getDiagnosticProperties: (socket?: WebSocket | null): DiagnosticFields =>
      diagnostics.getProperties(socket),
    getBufferedAmount: (): number => link().bufferedAmount(),
    getUplinkDiagnosticState: (): object => link().diagnosticState(),
    setWorkerTransportEnabled,
    isWorkerTransportEnabled: (): boolean => usesWorker,
    // Returns whether the transport is enabled; if it isn't, nothing is posted.
    beginWorkerAudioDiagnostics: (options: AudioDiagnosticsSession): boolean =>
      transport.beginAudioDiagnostics(options),
    endWorkerAudioDiagnostics: (): void => transport.endAudioDiagnostics(),
    beginWorkerAudioObservation: (session: AudioObservationSession): boolean =>
      transport.beginAudioObservation(session),
    endWorkerAudioObservation: (reason?: string): void => transport.endAudioObservation(reason),
    /** What becomes of the speech that the worker takes past the page. */
    setAudioGate: (gate: SpeechGate): void => transport.setAudioGate(gate),
    /** The listener hears of sound that the worker gave up unsent. */
    setWorkerSoundLossListener(listener: (audioMs: number) => void): void {
      // Replaces the former listener, and counts from the next worker event on.
      onSoundLost = listener
    },
    /** How far the line is behind, and after its end how far it was then. */
    getUnansweredPingMs: line.unansweredMs,
    getSoundDelayMs: line.soundDelayMs,
    /** On any connection. */
    getHeardAt: (): number => heardAt,
  }
}

export type WebsocketClient = ReturnType<typeof useWebsocket>
