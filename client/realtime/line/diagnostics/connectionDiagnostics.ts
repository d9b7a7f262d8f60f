/*
 * Keeps the identity of one client's current connection attempt and turns a reading of its state
 * into flat fields for reports. Starting an attempt makes a new id, shares it through the given
 * ref and sets it as the context that other websocket reports carry. Opening adds the time from
 * which the connection's age counts, and clearing removes all but the sequence number. Everything
 * else is read afresh at each call.
 */
import type { Ref } from 'vue'
import { isRecord } from '@shared/util/record'
import { realtimeObservation } from '@/core/diagnostics'
import type { DiagnosticFields } from '@/core/diagnostics'
import { parseUrl } from '@shared/util/url'
import type { PingRecord } from '@/core/socket'
import type { HeardMessages } from '../page/lineRecord'
import { clearWebsocketDiagnosticContext, setWebsocketDiagnosticContext } from './websocketReports'

/** Names one attempt to connect, for the service and for monitoring. */
export function createClientConnectionId(): string {
  // randomUUID exists only in secure contexts, so elsewhere the id is built from the time and ten
  // random base-36 digits.
  if (typeof crypto !== 'undefined' && 'randomUUID' in crypto) return `wsc_${crypto.randomUUID()}`
  const random = Array.from({ length: 10 }, () => Math.floor(Math.random() * 36).toString(36)).join('')
  return `wsc_${Date.now().toString(36)}_${random}`
}

/** The part of a socket's address that may be logged: its query holds the access token. */
export function getWsEndpointPath(url: string | null): string | null {
  return parseUrl(url)?.pathname ?? null
}

export interface ConnectionReading {
  url: string | null
  messages: HeardMessages
  pings: Readonly<PingRecord>
  socket: WebSocket | null
  /** By the clock of the times in the records. */
  now: number
}

/** What reports say about one socket client's connection. */
export function createWebsocketConnectionDiagnostics(
  idHolder: Ref<string | null>,
  readState: () => ConnectionReading,
) {
  // Survives clear(), so it goes on numbering the attempts of this client.
  let sequence = 0
  let openedAt: number | null = null
  let endpointPath: string | null = null

  // The open time is dropped here, so until markOpen runs the new attempt reports no age instead
  // of the previous one's.
  function beginConnection(): void {
    const id = createClientConnectionId()
    idHolder.value = id
    sequence += 1
    openedAt = null
    endpointPath = getWsEndpointPath(readState().url)
    setWebsocketDiagnosticContext({
      client_connection_id: id,
      connection_sequence: sequence,
      ws_endpoint_path: endpointPath,
    })
  }

  function clear(): void {
    // A client that has no connection must not take the name off another one's.
    if (idHolder.value) clearWebsocketDiagnosticContext(idHolder.value)
    // Emptied after the context is cleared, since that step needs the id to tell whose context it
    // is.
    idHolder.value = null
    openedAt = null
    endpointPath = null
  }

  function getProperties(givenSocket?: WebSocket | null): DiagnosticFields {
    // One reading serves all fields, so every age is measured against the same `now`.
    const { url, messages, pings, socket: currentSocket, now } = readState()
    // A caller can pass the socket its report is about; without one the current socket is
    // described.
    const socket = givenSocket ?? currentSocket
    // Null stands for something that has not happened, which an age of 0 would hide.
    const age = (at: number | null): number | null => (at === null ? null : Math.round(now - at))
    // If the present url yields no path, the one stored when the attempt began is reported.
    return {
      client_connection_id: idHolder.value,
      connection_sequence: sequence,
      ws_endpoint_path: getWsEndpointPath(url) ?? endpointPath,
      connection_age_ms: age(openedAt),
      last_server_message_age_ms: age(messages.lastServerMessageAt),
      last_server_message_action: messages.lastServerMessageAction,
      last_business_message_age_ms: age(messages.lastBusinessMessageAt),
      last_business_message_action: messages.lastBusinessMessageAction,
      last_pong_age_ms: age(pings.lastAnswerAt),
      last_ping_age_ms: age(pings.lastSentAt),
      pending_ping_age_ms: age(pings.askedAt),
      last_pong_rtt_ms: pings.roundTripMs === null ? null : Math.round(pings.roundTripMs),
      server_message_count_since_open: messages.serverMessages,
      business_message_count_since_open: messages.businessMessages,
      ping_count_since_open: pings.sent,
      pong_count_since_open: pings.answered,
      socket_ready_state: socket?.readyState ?? null,
      socket_buffered_amount: socket?.bufferedAmount ?? null,
    }
  }

  return {
    beginConnection,
    // Takes the reading's own clock, because the connection's age is later found by subtracting
    // from another reading's `now`.
    markOpen: (): void => {
      openedAt = readState().now
    },
    clear,
    getProperties,
    /** Lets the service's own diagnostics name this connection and this attempt. */
    withClientConnectionId: (data: unknown): unknown =>
      isRecord(data)
        ? { ...data, diagnosticContext: realtimeObservation.context(), clientConnectionId: idHolder.value }
        : data,
  }
}
