/** Packs a report into texts that the monitoring service keeps whole; a long one loses its details first. */
import { fieldsOf } from '@shared/util/record'
import { splitText } from '@/core/diagnostics'
import { type Fields } from '../fields'

const SCHEMA = 2
const PART_LENGTH = 480
/**
 * Equals six full parts of 480. The limit applies to the JSON text before it is split.
 */
const MAX_LENGTH = 2880

const SUMMARY_FIELDS = ['method', 'ok', 'error', 'selection', 'inputs', 'outputs', 'effective']
const FAILURE_FIELDS = [
  'method',
  'stage',
  'ok',
  'error',
  'domain',
  'code',
  'underlyingDomain',
  'underlyingCode',
  'at',
  'preCleanup',
  'failureContext',
]

const pick = (fields: Fields, names: readonly string[]): Fields =>
  Object.fromEntries(names.filter((name) => fields[name] !== undefined).map((name) => [name, fields[name]]))

const omit = (fields: Fields, ...names: string[]): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => !names.includes(name)))

const nativeCalls = ({ native }: Fields): Fields[] => (Array.isArray(native) ? native.map(fieldsOf) : [])

/**
 * The first failed call, or the first call when none failed; undefined without calls.
 */
const decisiveCall = (report: Fields): Fields | undefined => {
  const calls = nativeCalls(report)
  return calls.find(({ ok }) => ok === false) ?? calls[0]
}

const withoutTrails = (report: Fields): Fields => ({
  ...omit(report, 'trail', 'nativeTrail'),
  detailOmitted: true,
})

const withoutNativeTrails = (report: Fields): Fields =>
  report.native ? { ...report, native: nativeCalls(report).map((call) => omit(call, 'trail')) } : report

/**
 * Keeps the decisive call whole and the last one as a summary. A report with fewer than two calls
 * is returned unchanged, since there is nothing to choose between.
 */
function withShortNativeCalls(report: Fields): Fields {
  const calls = nativeCalls(report)
  const last = calls.at(-1)
  if (calls.length < 2 || !last) return report
  return { ...report, native: [decisiveCall(report), pick(last, SUMMARY_FIELDS)] }
}

/**
 * Turns `native` from a list into a single object, which `nativeCalls` would read as no calls. It
 * therefore has to be the last reduction.
 */
const withFailureOnly = (report: Fields): Fields => ({
  ...omit(report, 'counts', 'before', 'after'),
  native: pick(decisiveCall(report) ?? {}, FAILURE_FIELDS),
  detailOmitted: true,
})

/**
 * Ordered from the least to the most telling loss. Each step works on the result of the one before
 * and runs only while the text is over the limit: a report of 2880 characters goes out untouched,
 * one of 2881 loses its trails first.
 */
const REDUCTIONS = [withoutTrails, withoutNativeTrails, withShortNativeCalls, withFailureOnly]

/** Null for a report that stays too long whatever it loses. */
export function packOperationReport(report: Fields): Fields | null {
  let text = JSON.stringify(report)
  let reduced = report
  for (const reduce of REDUCTIONS) {
    if (text.length <= MAX_LENGTH) break
    reduced = reduce(reduced)
    text = JSON.stringify(reduced)
  }
  if (text.length > MAX_LENGTH) return null
  const parts = splitText(text, PART_LENGTH)
  return {
    schema: SCHEMA,
    parts: parts.length,
    ...Object.fromEntries(parts.map((part, index) => [`a${index}`, part])),
  }
}
