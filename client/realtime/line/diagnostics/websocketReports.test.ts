/*
 * Runs the real reporting code against replaced monitoring functions and looks at what reaches
 * them. The cases cover the limit for each event name, the shared connection context, the fields
 * made from closes and errors, and the wait of uplink evidence while offline. Report counts live
 * in the module and carry over between tests, so each test uses event names of its own.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { createWebsocketConnectionDiagnostics } from './connectionDiagnostics'
import {
  clearWebsocketDiagnosticContext,
  describeWebsocketCloseEvent,
  describeWebsocketDiagnosticError,
  reportWebsocketDiagnostic,
  setWebsocketDiagnosticContext,
} from './websocketReports'
import { reportUplinkEvidence } from './uplinkReports'

/**
 * Hoisted because vi.mock is moved above the imports, where an ordinary constant would not exist
 * yet.
 */
const monitoring = vi.hoisted(() => ({
  trackArmsCustomEvent: vi.fn((_name: string, _properties: Record<string, unknown>) => true),
  reportReconnectEvidence: vi.fn(),
  getArmsDiagnosticIdentity: vi.fn((): string | null => 'global:42'),
}))
// Only these three are replaced; the rest, such as the cleaning of properties, stays real.
vi.mock('@/core/diagnostics', async (original) => ({ ...(await original<object>()), ...monitoring }))

const { trackArmsCustomEvent, reportReconnectEvidence } = monitoring

beforeEach(() => {
  // Forgets the calls but keeps the implementations, so tracking still returns true.
  vi.clearAllMocks()
})

it('sends a kind of event a limited number of times, and still keeps the evidence', () => {
  for (let i = 0; i < 101; i += 1) reportWebsocketDiagnostic('websocket_close', { i })
  for (let i = 0; i < 4; i += 1) reportWebsocketDiagnostic('transcript_scroll_anomaly')
  // 100 of the 101 closes and 3 of the 4 scroll anomalies pass, while the evidence gets all 105.
  expect(trackArmsCustomEvent).toHaveBeenCalledTimes(103)
  expect(reportReconnectEvidence).toHaveBeenCalledTimes(105)
  expect(trackArmsCustomEvent.mock.calls[99]?.[1]).toMatchObject({ diagnostic_occurrence_index: 100, i: 99 })
})

it('names the connection, but not for another one that ended', () => {
  const context = { client_connection_id: 'b', connection_sequence: 2, ws_endpoint_path: '/api/ws/asr' }
  setWebsocketDiagnosticContext(context)
  clearWebsocketDiagnosticContext('a')
  // This client has no id, so its clear() must leave the context of "b" alone.
  createWebsocketConnectionDiagnostics(ref(null), vi.fn()).clear()
  reportWebsocketDiagnostic('first', { detail: { a: 1 }, text: 'x'.repeat(600), odd: Number.NaN })
  clearWebsocketDiagnosticContext('b')
  reportWebsocketDiagnostic('second')
  const [first, second] = trackArmsCustomEvent.mock.calls.map(([, properties]) => properties)
  // Objects become JSON text, long text is cut at 500 characters with dots added, and NaN becomes
  // null.
  expect(first).toMatchObject({ ...context, detail: '{"a":1}', text: `${'x'.repeat(500)}...`, odd: null })
  expect(second).not.toHaveProperty('client_connection_id')
})

it('describes closes and errors under a prefix', () => {
  expect(describeWebsocketCloseEvent({ code: 1006, reason: '', wasClean: false }, 'trigger_close')).toEqual({
    trigger_close_code: 1006,
    trigger_close_reason: null,
    trigger_close_was_clean: false,
  })
  expect(describeWebsocketDiagnosticError('gone')).toEqual({ error_name: null, error_message: 'gone' })
  expect(describeWebsocketDiagnosticError(new TypeError('bad'), 'capture')).toMatchObject({
    capture_name: 'TypeError',
    capture_message: 'bad',
    capture_code: null,
  })
})

it('keeps the evidence of a stall until the network is back, routine records not', () => {
  const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const about = { task: 1, connection: 'c', owner: 'worker' } as const
  const evidence = (kind: 'health' | 'backlog', samples: unknown[] = []) =>
    ({ schema: 1, kind, samples }) as unknown as Parameters<typeof reportUplinkEvidence>[0]
  // A health record is not kept for later, so nothing of it may show up once the network returns.
  expect(reportUplinkEvidence(evidence('health'), about)).toBe(false)
  // With the other fields around it this text exceeds one part of 1800 characters, hence the two
  // parts below.
  expect(reportUplinkEvidence(evidence('backlog', ['x'.repeat(1800)]), about)).toBe(false)
  // Longer than the 14400 characters allowed, so it is refused outright and not queued.
  expect(reportUplinkEvidence(evidence('backlog', ['x'.repeat(15000)]), about)).toBe(false)
  expect(trackArmsCustomEvent).not.toHaveBeenCalled()

  online.mockReturnValue(true)
  window.dispatchEvent(new Event('online'))
  expect(trackArmsCustomEvent).toHaveBeenCalledOnce()
  const properties = trackArmsCustomEvent.mock.calls[0]?.[1] ?? {}
  expect(properties).toMatchObject({ a_schema: 1, a_parts: 2 })
  // The parts are plain slices of one JSON text and parse only when joined in order.
  expect(JSON.parse(`${String(properties.a_0)}${String(properties.a_1)}`)).toMatchObject({
    kind: 'backlog',
    ...about,
  })
  expect(reportUplinkEvidence(evidence('health'), about)).toBe(true)
})
