import { beforeEach, expect, test, vi } from 'vitest'
import type { DiagnosticFields, DiagnosticRequest, MonitoringEvent } from '../types'

const service = vi.hoisted(() => ({ owner: 'global:7', phone: false, online: true, sent: [] as unknown[] }))

vi.mock('../monitoring/monitoring', () => ({
  monitoringOwner: () => service.owner,
  sendMonitoringEvent: (event: unknown) => service.sent.push(event) > 0,
}))
vi.mock('../../region/region', () => ({ getCurrentRegion: () => 'global' }))
vi.mock('../../region/endpoints', () => {
  const endpoint = { api: 'https://api.rovuze.example' }
  const regions = { cn: endpoint, global: endpoint }
  return { SERVICE_ENDPOINTS: { production: regions, test: regions } }
})
vi.mock('../page', async (original) => ({
  ...(await original<typeof import('../page')>()),
  isPageOnline: () => service.online,
}))
vi.mock('../../platform/plugins', async (original) => ({
  ...(await original<object>()),
  isApp: () => service.phone,
}))

// Loaded here for the first time: a hook has less patience than a file.
let diagnostics = await import('../index')

const events = (name: string): MonitoringEvent[] =>
  (service.sent as MonitoringEvent[]).filter((event) => event.name === name)
const evidence = (): DiagnosticFields[] =>
  events('web_realtime_evidence').map((event) => JSON.parse(String(event.properties.evidence)))

beforeEach(async () => {
  Object.assign(service, { owner: 'global:7', phone: false, online: true, sent: [] })
  vi.resetModules()
  diagnostics = await import('../index')
})

test('a failed launch call can be named by every later report of its error', () => {
  const request: DiagnosticRequest = {
    url: '/realtime/resolve?x=1',
    baseURL: 'https://elsewhere.example/api',
    timeout: 10_000,
    data: { taskId: 12 },
  }
  diagnostics.startRequestDiagnostic(request)
  request.onDownloadProgress?.({ loaded: 300, total: 900 })
  const refused = Object.assign(new Error('timeout of 10000ms exceeded'), {
    name: 'AxiosError',
    code: 'ECONNABORTED',
  })
  diagnostics.finishRequestDiagnostic(request, 'failure', refused)
  diagnostics.finishRequestDiagnostic(request, 'failure', refused)

  expect(evidence()).toEqual([
    expect.objectContaining({
      kind: 'resolve',
      stage: 'http_request',
      outcome: 'failure',
      host: 'other',
      task: 12,
      category: 'timeout',
      error_detail: 'deadline',
      http_status: null,
      download_bytes: 300,
      download_total: 900,
    }),
  ])
  const shown = new Error('The task could not start')
  diagnostics.copyRealtimeDiagnosticCause(refused, shown)
  const [record] = evidence()
  expect(diagnostics.realtimeDiagnosticCause(shown)).toEqual({
    diagnostic_operation: record!.id,
    diagnostic_stage: 'http_request',
    diagnostic_request: record!.id,
    diagnostic_category: 'timeout',
  })

  const resume = diagnostics.startResumeDiagnostic(12, 'paused', 'pip')
  resume.finish('failure', shown)
  expect(evidence()[1]).toMatchObject({ caller: 'pip', diagnostic_request: record!.id })
})

test('a success names the failure that it follows, once', () => {
  const run = (outcome: string): string => {
    const operation = diagnostics.startDiagnosticOperation('catalog')
    operation.finish(outcome)
    return operation.id
  }
  const failed = run('failure')
  run('success')
  run('success')
  expect(evidence().map((record) => record.previous_failure)).toEqual([undefined, failed, undefined])
})

test('a page leaves a bounded number of records a kind and class', () => {
  const run = (outcome: string, fields?: DiagnosticFields): void =>
    diagnostics.startDiagnosticOperation('catalog').finish(outcome, undefined, fields)
  for (let count = 0; count < 12; count += 1) run('success')
  expect(evidence()).toHaveLength(10)
  for (let count = 0; count < 42; count += 1) run('failure')
  expect(evidence()).toHaveLength(50)
  for (let count = 0; count < 12; count += 1) run('failure', { final: true })
  expect(evidence()).toHaveLength(60)
})

test('what is too long, of someone who left, or made on a phone is not sent', () => {
  const tooLong = new Error('resolve failed')
  diagnostics.startDiagnosticOperation('resolve').finish('failure', tooLong, { text: 'x'.repeat(1800) })
  expect(diagnostics.realtimeDiagnosticCause(tooLong)).toHaveProperty('diagnostic_operation')

  const earlier = diagnostics.startDiagnosticOperation('catalog')
  service.owner = 'global:8'
  earlier.finish('success')

  service.phone = true
  diagnostics.startDiagnosticOperation('catalog').finish('success')
  expect(service.sent).toEqual([])
})

test('a fifth resume at once is recorded, but the list of open ones is marked incomplete', () => {
  const open = [1, 2, 3, 4].map(() => diagnostics.startResumeDiagnostic(12, 'paused'))
  diagnostics.startResumeDiagnostic(12, 'paused', 'somebody').finish('success')
  expect(evidence()[0]).toMatchObject({
    caller: 'unknown',
    pending_invocations: open.map(({ id }) => id).join(','),
    pending_incomplete: true,
  })

  for (const operation of open) operation.finish('success')
  diagnostics.startResumeDiagnostic(12, 'paused').finish('success')
  expect(evidence().at(-1)).toMatchObject({ pending_invocations: '', pending_incomplete: true })
})

test('only outcomes of automatic reconnects leave evidence of their own', () => {
  diagnostics.reportReconnectEvidence('websocket_close', { task_id: 12 })
  diagnostics.reportReconnectEvidence('websocket_auto_reconnect_fail', {
    task_id: 12,
    final_failure: true,
    retry_count: 3,
    diagnostic_operation: 'a'.repeat(120),
    client_connection_id: 5,
  })
  expect(evidence()).toEqual([
    expect.objectContaining({
      kind: 'resume',
      stage: 'reconnect_outcome',
      outcome: 'failure',
      final: true,
      retry: 3,
      source_operation: 'a'.repeat(100),
      connection: null,
    }),
  ])
})

test('five network failures a page are reported, on phones too, without query or codes', () => {
  service.phone = true
  const error = Object.assign(new Error('Network Error'), {
    code: 'ERR_NETWORK',
    request: { readyState: 4, status: 0, responseURL: '' },
  })
  for (let count = 0; count < 6; count += 1) {
    diagnostics.reportRequestNetworkError(error, {
      url: '/speech-share/ABC123?token=secret',
      baseURL: 'https://api.rovuze.example/api/',
      method: 'post',
    })
  }
  const reports = service.sent as MonitoringEvent[]
  expect(reports).toHaveLength(5)
  expect(reports[0]).toMatchObject({
    type: 'request_diagnostic',
    group: 'request',
    properties: {
      request_method: 'POST',
      request_base_url: 'https://api.rovuze.example/api',
      xhr_ready_state: 4,
      error_code: 'ERR_NETWORK',
      web_version: '3.0.0',
    },
  })
  expect(JSON.stringify(reports)).not.toMatch(/ABC123|secret/)
})
