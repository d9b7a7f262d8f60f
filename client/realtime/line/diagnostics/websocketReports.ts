/*
 * Sends named events about connections to monitoring, each with facts on the page, the platform
 * and the current connection. That connection is module state, set and cleared from outside, so
 * callers need not pass it. Each report first goes to the reconnect evidence, then is counted
 * under its name, and is tracked only while the count is within that name's limit. The describe
 * functions turn close events and errors into fields that can be passed along with a report.
 */
import {
  quietly,
  realtimeDiagnosticCause,
  reportReconnectEvidence,
  reportableRoutePath,
  sanitizeDiagnosticProperties,
  trackArmsCustomEvent,
} from '@/core/diagnostics'
import type { DiagnosticFields, DiagnosticValue } from '@/core/diagnostics'
import { isAndroidApp, isApp, isBrowser, isDesktop, isIosApp } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import type { SocketCloseEvent } from '@/core/events'

const MAX_EVENTS_PER_NAME_PER_SESSION = 100
/**
 * These replace the general limit, upwards or downwards.
 */
const SPECIAL_CAPS: Readonly<Record<string, number>> = {
  soniox_audio_observation: 1000,
  transcript_late_final_language_revision: 3,
  transcript_history_target_reveal: 3,
  transcript_scroll_anomaly: 3,
}

export interface ConnectionContext {
  client_connection_id: string
  connection_sequence: number
  ws_endpoint_path: string | null
}

let connectionContext: ConnectionContext | null = null
/**
 * Counts last as long as the module is loaded; clearing the connection context does not reset
 * them.
 */
const reported = new Map<string, number>()

/** Names the connection that the reports from now on are about. */
export function setWebsocketDiagnosticContext(context: ConnectionContext): void {
  connectionContext = context
}

/** With an id: only while the context is still that connection's. */
export function clearWebsocketDiagnosticContext(connectionId?: string | null): void {
  // Without an id the context is cleared whoever it belongs to.
  if (connectionId && connectionContext?.client_connection_id !== connectionId) return
  connectionContext = null
}

/**
 * Spreading a null context adds nothing, so reports without a connection lack those fields
 * altogether.
 */
function getBaseProperties(name: string): DiagnosticFields {
  return {
    diagnostic_schema_version: 1,
    diagnostic_name: name,
    region: getCurrentRegion(),
    route_path: reportableRoutePath(),
    page_hidden: document.hidden,
    visibility_state: document.visibilityState,
    is_online: navigator.onLine,
    is_desktop: isDesktop(),
    is_browser: isBrowser(),
    is_app: isApp(),
    is_ios_app: isIosApp(),
    is_android_app: isAndroidApp(),
    ...connectionContext,
  }
}

function report(name: string, properties: DiagnosticFields): void {
  // Reconnect outcomes are evidence of their own, also when this report is one too many.
  reportReconnectEvidence(name, { ...connectionContext, ...properties })
  // Counting goes on past the limit, but tracked events carry the index 1 up to the limit without
  // gaps.
  const occurrence = (reported.get(name) ?? 0) + 1
  reported.set(name, occurrence)
  if (occurrence > (SPECIAL_CAPS[name] ?? MAX_EVENTS_PER_NAME_PER_SESSION)) return
  // The caller's properties come last and win over a base field of the same name.
  const all = { ...getBaseProperties(name), diagnostic_occurrence_index: occurrence, ...properties }
  trackArmsCustomEvent(name, sanitizeDiagnosticProperties(all), {
    type: 'websocket_diagnostic',
    group: 'websocket',
  })
}

/** Tells the monitoring service what happened to a connection, a limited number of times a name. */
export function reportWebsocketDiagnostic(name: string, properties: DiagnosticFields = {}): void {
  quietly(() => report(name, properties), undefined)
}

type Described = Record<string, DiagnosticValue>

export function describeWebsocketCloseEvent(event: SocketCloseEvent, prefix = 'close'): Described {
  // An empty reason is reported as null.
  return sanitizeDiagnosticProperties({
    [`${prefix}_code`]: event.code,
    [`${prefix}_reason`]: event.reason || null,
    [`${prefix}_was_clean`]: event.wasClean,
  })
}

export function describeWebsocketDiagnosticError(error: unknown, prefix = 'error'): Described {
  // Anything can be thrown in JavaScript: a bare string such as "gone" has no name and becomes the
  // message itself.
  if (typeof error !== 'object' || error === null) {
    return sanitizeDiagnosticProperties({ [`${prefix}_name`]: null, [`${prefix}_message`]: String(error) })
  }
  const { name, message, stack, code } = error as Record<string, unknown>
  // The error's own fields follow the derived cause, so they win where both use the same key.
  return sanitizeDiagnosticProperties({
    ...realtimeDiagnosticCause(error),
    [`${prefix}_name`]: name,
    [`${prefix}_message`]: message,
    [`${prefix}_stack`]: typeof stack === 'string' ? stack : null,
    [`${prefix}_code`]: code,
  })
}
