/** What the monitoring SDK may send of what it collected. */
import { fieldsOf } from '@shared/util/record'
import { splitText } from './encodeDiagnosticParts'
import type { DiagnosticFields } from '../types'
import { hashDiagnosticValue, reportableFields } from '../values'

/** One event of a report, as the monitoring SDK collects it. */
export interface ReportEvent extends DiagnosticFields {
  event_type?: string
  type?: string
  name?: string
  properties?: DiagnosticFields
}

export interface MonitoringReport extends DiagnosticFields {
  events?: ReportEvent[]
  view?: DiagnosticFields
}

/**
 * False drops the whole report, not just one event.
 */
export type ReportFilter = (report: MonitoringReport) => MonitoringReport | false

/**
 * Apart from the first, the patterns match anywhere in the address. None has the g flag, so
 * repeated tests keep no position between calls.
 */
const UNFOLLOWED = [
  /^https?:\/\/([\w-]+\.)*(google-analytics\.com|analytics\.google\.com)\//i,
  /localhost/i,
  /posthog/,
  /\/api\/tts\/synthesize/,
]

export const isIgnoredResource = (address: string): boolean =>
  UNFOLLOWED.some((pattern) => pattern.test(address))

/**
 * Typed as unknown so that `includes` accepts event fields of any type without a cast.
 */
const REQUEST_TYPES: readonly unknown[] = ['xmlhttprequest', 'fetch']
const SLOW_READ_MS = 2000

/** The client reads personalization often; only slow or failed reads are worth a report. */
function isQuickPersonalizationRead(event: ReportEvent): boolean {
  // Every condition must hold, so doubt leads to a report: a missing status becomes NaN and fails
  // the comparison, and a duration that is no number fails too. Status and success may also be
  // numeric strings.
  const { duration, status_code: status } = event
  return (
    event.event_type === 'resource' &&
    REQUEST_TYPES.includes(event.type) &&
    Number(status) === 200 &&
    Number(event.success) === 1 &&
    Number(event.properties?.personalization_business_success) === 1 &&
    typeof duration === 'number' &&
    duration >= 0 &&
    duration < SLOW_READ_MS
  )
}

/** Of a click the SDK reports the element's text, and that may be what people have said. */
const CLICKED_TEXTS = ['name', 'target_name']

/**
 * Cleans the event and its nested properties separately, then replaces the texts of a click by
 * hashes. That needs the cleaned copy, because its values are the ones hashed.
 */
function reportableEvent(event: ReportEvent): ReportEvent {
  const shown = reportableFields(event)
  if (shown.properties) shown.properties = reportableFields(shown.properties)
  if (shown.event_type !== 'action') return shown
  // Absent names are skipped; otherwise the text "undefined" would be hashed and reported as if it
  // had been there.
  const texts = CLICKED_TEXTS.filter((name) => shown[name] !== undefined)
  return {
    ...shown,
    ...Object.fromEntries(texts.map((name) => [name, hashDiagnosticValue(String(shown[name]))])),
  }
}

/**
 * The common exit of both filters: whatever they select is cleaned here, after packing in a field
 * test. A view is added only if the report had one.
 */
function keepEvents(report: MonitoringReport, events: ReportEvent[]): MonitoringReport | false {
  if (events.length === 0) return false
  const view = report.view && { view: reportableFields(report.view) }
  return { ...report, ...view, events: events.map(reportableEvent) }
}

/**
 * A report without events counts as empty and is dropped.
 */
export const filterReport: ReportFilter = (report) =>
  keepEvents(
    report,
    (report.events ?? []).filter((event) => !isQuickPersonalizationRead(event)),
  )

const FIELD_TEST_TYPES: readonly unknown[] = ['audio_diagnostic', 'task_lifecycle']
/**
 * Type and name are checked independently, and an event has to pass both lists.
 */
const FIELD_TEST_EVENTS: readonly unknown[] = [
  'android_input_devices',
  'android_input_capture_ready',
  'android_input_operation',
  'ios_source_snapshot',
  'ios_clone_snapshot',
  'ios_tts_snapshot',
  'ios_audio_operation_v2',
  'realtime_asr_diagnostic',
  'android_audio_operation_v2',
  'task_lifecycle_timing',
  'mobile_js_liveness_gap',
  'mobile_js_liveness_summary',
  'mobile_background_webview_state',
]
const AUDIO_PART_LENGTH = 1800
/**
 * Four parts of 1800, so the last possible field is audio_part_3.
 */
const MAX_AUDIO_TEXT_LENGTH = 7200

/**
 * Returns a list so that flatMap can drop an event through an empty one. A text of 2011 characters
 * becomes two parts, of 1800 and 211.
 */
function packFieldTestEvent(event: ReportEvent): ReportEvent[] {
  if (!FIELD_TEST_TYPES.includes(event.type) || !FIELD_TEST_EVENTS.includes(event.name)) return []
  const text = JSON.stringify(fieldsOf(event.properties))
  if (text.length > MAX_AUDIO_TEXT_LENGTH) return []
  const parts = splitText(text, AUDIO_PART_LENGTH)
  const properties = {
    audio_schema: 2,
    audio_parts: parts.length,
    ...Object.fromEntries(parts.map((part, index) => [`audio_part_${index}`, part])),
  }
  // The parts replace the original properties; the event's other fields stay beside them.
  return [{ ...event, properties }]
}

/** Phones that run against the test environment report their audio and nothing else. */
export const filterFieldTestReport: ReportFilter = (report) =>
  keepEvents(report, (report.events ?? []).flatMap(packFieldTestEvent))
