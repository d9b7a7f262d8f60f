/** The hooks through which the HTTP client reports its requests. */
import { getWebBuildVersion, getWebVersion, getWebVersionCode } from '../../platform/build'
import { isApp } from '../../platform/plugins'
import { versionPort } from '../../platform/ports'
import { SERVICE_ENDPOINTS } from '../../region/endpoints'
import { getCurrentRegion } from '../../region/region'
import { fieldsOf } from '@shared/util/record'
import { parseUrl } from '@shared/util/url'
import { sendMonitoringEvent } from '../monitoring/monitoring'
import { startDiagnosticOperation } from './operations'
import { isPageOnline } from '../page'
import type { DiagnosticFields, DiagnosticOperation, DiagnosticRequest } from '../types'
import { finiteNumber, sanitizeDiagnosticProperties } from '../values'

/**
 * The limit of 1 keeps what stands before the first question mark or hash. Splitting gives at
 * least one element, even for an empty text, so the assertion holds.
 */
const withoutQuery = (address: string): string => address.split(/[?#]/, 1)[0]!

/**
 * Looked up by the exact path once the query is cut off: '/realtime/resolve?x=1' is followed, a
 * longer path below it is not.
 */
const OBSERVED_PATHS: Record<string, string> = {
  '/realtime/catalog': 'catalog',
  '/realtime/resolve': 'resolve',
}

const hostOf = (address: string | undefined): string | null => parseUrl(address)?.host ?? null

function reportedHost(baseUrl: string | undefined): string {
  const { production, test } = SERVICE_ENDPOINTS
  const bases = [production.cn, production.global, test.cn, test.global].map(({ api }) => api)
  const own = [...bases.map(hostOf), import.meta.env.VITE_API_HOST_GLOBAL_SECOND]
  const host = hostOf(baseUrl)
  // The check for a host comes first because the list can itself hold null or undefined, from a
  // base that doesn't parse or a variable that isn't set; a missing host must not match those.
  return host && own.includes(host) ? host : 'other'
}

interface Download {
  download_bytes: number
  download_total: number | null
  first_progress_ms: number | null
  last_progress_ms: number | null
}

interface ObservedRequest {
  operation: DiagnosticOperation
  download: Download
}

/**
 * Keyed by the options object itself, so start and finish must get the same object; a copy is not
 * found. Weak keys let a request that never finishes be collected along with its entry.
 */
const observed = new WeakMap<DiagnosticRequest, ObservedRequest>()

/** Watches the answer's bytes arrive; a listener that the caller gave keeps hearing every event. */
function followDownload(request: DiagnosticRequest): Download {
  const startedAt = Date.now()
  // Read before the property is overwritten below; afterwards the caller's own listener could no
  // longer be reached.
  const callersListener = request.onDownloadProgress
  const download: Download = {
    download_bytes: 0,
    download_total: null,
    first_progress_ms: null,
    last_progress_ms: null,
  }
  request.onDownloadProgress = (event) => {
    // The byte count never goes down, and the last known total survives an event that has none.
    download.download_bytes = Math.max(download.download_bytes, finiteNumber(event.loaded) ?? 0)
    download.download_total = finiteNumber(event.total) ?? download.download_total
    if (event.loaded > 0) {
      download.last_progress_ms = Date.now() - startedAt
      // Set by the first event that carries bytes, then left alone. With such events after 120 and
      // 480 ms, first is 120 and last is 480; an answer without bytes leaves both null.
      download.first_progress_ms ??= download.last_progress_ms
    }
    callersListener?.call(request, event)
  }
  return download
}

/** Called with the options that are about to be sent; only the launch calls of a task are followed. */
export function startRequestDiagnostic(request: DiagnosticRequest): void {
  // A failure in here is logged and swallowed, so that the request itself still goes out.
  try {
    const kind = OBSERVED_PATHS[withoutQuery(request.url ?? '')]
    if (!kind || isApp()) return
    const operation = startDiagnosticOperation(kind, {
      host: reportedHost(request.baseURL),
      timeout: finiteNumber(request.timeout),
      task: kind === 'resolve' ? finiteNumber(fieldsOf(request.data).taskId) : null,
    })
    operation.mark('http_request')
    // The listener goes on changing this same download object while bytes arrive;
    // finishRequestDiagnostic copies its values at the end.
    observed.set(request, { operation, download: followDownload(request) })
  } catch (error) {
    console.debug('[request] diagnostics did not start:', error)
  }
}

/**
 * Called with the same options when the answer or the error is there. The error carries the request's
 * cause from then on; for a refused envelope pass `{ businessCode }` and copy the cause from it.
 */
export function finishRequestDiagnostic(
  request: DiagnosticRequest | undefined,
  outcome: 'success' | 'failure',
  error?: unknown,
  httpStatus?: number | null,
): void {
  const found = request && observed.get(request)
  if (!found) return
  // Removed before the operation ends, so a second call for the same request finds nothing and
  // returns. Requests that were not followed leave the same way.
  observed.delete(request)
  found.operation.finish(outcome, error, { http_status: finiteNumber(httpStatus), ...found.download })
}

/**
 * One budget for the whole page, shared by all addresses and methods.
 */
const MAX_NETWORK_REPORTS = 5
let networkReports = 0

function pathOf(address: string | undefined, base: string | undefined): string | null {
  if (!address) return null
  // An empty base counts as none and falls back to the page's origin. Where there is no location,
  // the address has to parse by itself or is only cut at its query.
  const root = base || (typeof location === 'undefined' ? undefined : location.origin)
  return parseUrl(address, root)?.pathname ?? withoutQuery(address)
}

function baseOf(base: string | undefined): string | null {
  if (!base) return null
  const url = parseUrl(base)
  // Origin and path leave out credentials, query and hash. One trailing slash goes too, so a base
  // ending in '/api/' is reported with '/api'.
  return url ? `${url.origin}${url.pathname}`.replace(/\/$/, '') : withoutQuery(base)
}

/**
 * The paths collected here can still hold call or share codes. They are masked only when the
 * caller passes the result through sanitizeDiagnosticProperties, so it must not be sent without
 * that step.
 */
function describeNetworkError(error: unknown, request: DiagnosticRequest): DiagnosticFields {
  const { code, message, request: transport } = fieldsOf(error)
  const { readyState, status, responseURL } = fieldsOf(transport)
  return {
    diagnostic_schema_version: 1,
    region: getCurrentRegion(),
    is_online: isPageOnline(),
    request_method: (request.method ?? 'GET').toUpperCase(),
    request_path: pathOf(request.url, request.baseURL),
    request_base_url: baseOf(request.baseURL),
    xhr_ready_state: finiteNumber(readyState),
    xhr_status: finiteNumber(status),
    xhr_response_path: typeof responseURL === 'string' ? pathOf(responseURL, undefined) : null,
    error_code: code,
    error_message: message,
    web_version: getWebVersion(),
    web_version_code: getWebVersionCode(),
    web_build_version: getWebBuildVersion(),
    platform: versionPort.running().platform,
  }
}

/** For failures of the transport that left no answer. */
export function reportRequestNetworkError(error: unknown, request: DiagnosticRequest = {}): void {
  if (networkReports >= MAX_NETWORK_REPORTS) return
  // Counted before the attempt, so a report that fails to be sent uses up its place as well.
  networkReports += 1
  try {
    sendMonitoringEvent({
      name: 'web_request_network_error',
      type: 'request_diagnostic',
      group: 'request',
      properties: sanitizeDiagnosticProperties(describeNetworkError(error, request)),
    })
  } catch (failure) {
    console.debug('[request] network error was not reported:', failure)
  }
}
