/**
 * Multi-step operations (catalogue, resolve, resume) that leave one small evidence record when they end,
 * so that a failed start can be traced to the step that caused it.
 */
import { isApp } from '../../platform/plugins'
import { getCurrentRegion } from '../../region/region'
import { createEvidenceQueue } from '../monitoring/evidenceQueue'
import { monitoringOwner, sendMonitoringEvent } from '../monitoring/monitoring'
import { isPageOnline, monotonicNow, pageVisibility, randomBase36 } from '../page'
import { quietly } from '../quietly'
import { classifyRequestError, realtimeDiagnosticCause, setDiagnosticCause } from './requestErrors'
import type { DiagnosticFields, DiagnosticOperation } from '../types'

const MAX_RECORD_LENGTH = 1800
const MAX_ROUTINE_RECORDS = 10
const MAX_FAILURE_RECORDS = 40
/**
 * These classes get the larger budget of 40 records. Success and exhausted get 10 each, as the
 * class is part of the counter's key.
 */
const FAILURE_CLASSES: readonly string[] = ['failure', 'after_failure']

/**
 * Prefix of this page's operation ids; the running number after it tells them apart.
 */
const pageId = randomBase36(8)
let operationCount = 0
const recordCounts = new Map<string, number>()
const lastFailures = new Map<string, { owner: string; id: string }>()

const evidence = createEvidenceQueue<string>({
  identity: monitoringOwner,
  isOnline: isPageOnline,
  send: (text) =>
    sendMonitoringEvent({
      name: 'web_realtime_evidence',
      type: 'request_diagnostic',
      group: 'realtime',
      properties: { evidence: text },
    }),
})

/** Sends the evidence that waits; also happens whenever the browser is online again. */
export const flushDiagnosticEvidence = evidence.flush

/** The operation that failed before this one of the same kind succeeded, if any. */
function settleFailure(kind: string, owner: string, id: string, failed: boolean): string | undefined {
  if (failed) {
    lastFailures.set(kind, { owner, id })
    return undefined
  }
  const previous = lastFailures.get(kind)
  // Another owner's failure is neither named nor removed: it stays until its own owner succeeds or
  // a new failure of this kind replaces it.
  if (previous?.owner !== owner) return undefined
  lastFailures.delete(kind)
  return previous.id
}

/**
 * Final is tested first, so a final failure doesn't use up the budget of ordinary ones. The last
 * case needs previous_failure, which finish must set before it asks for the class.
 */
function recordClass(record: DiagnosticFields, final: boolean): string {
  if (final) return 'exhausted'
  if (record.outcome === 'failure') return 'failure'
  return record.previous_failure ? 'after_failure' : 'success'
}

function mayRecord(kind: string, className: string): boolean {
  const key = `${kind}:${className}`
  // Refused records count too. Of 12 plain successes of one kind, numbers 11 and 12 are refused.
  const count = (recordCounts.get(key) ?? 0) + 1
  recordCounts.set(key, count)
  return count <= (FAILURE_CLASSES.includes(className) ? MAX_FAILURE_RECORDS : MAX_ROUTINE_RECORDS)
}

function keepRecord(record: DiagnosticFields): void {
  const text = JSON.stringify(record)
  // A record that is too long is dropped whole, not shortened, and it has already used one place
  // in its budget.
  if (text.length > MAX_RECORD_LENGTH) return
  evidence.flush()
  evidence.add(text, record.outcome === 'failure')
  evidence.flush()
}

export function startDiagnosticOperation(
  kind: string,
  startFields: DiagnosticFields = {},
): DiagnosticOperation {
  const id = `${pageId}-${(operationCount += 1)}`
  const at = Date.now()
  const monotonicStart = monotonicNow()
  const owner = monitoringOwner()
  const region = getCurrentRegion()
  const online_start = isPageOnline()
  const visibility_start = pageVisibility()
  let stage = 'entry'
  let stageSince = at
  let finished = false

  // Later spreads win: the caller's fields replace measured ones of the same name, and the
  // classification and cause of the error replace both.
  function buildRecord(outcome: string, error: unknown, fields: DiagnosticFields): DiagnosticFields {
    const end = Date.now()
    const monotonicEnd = monotonicNow()
    return {
      schema: 2,
      id,
      kind,
      at,
      end,
      elapsed: end - at,
      monotonic_ms:
        monotonicStart === null || monotonicEnd === null ? null : Math.round(monotonicEnd - monotonicStart),
      stage,
      stage_ms: end - stageSince,
      outcome,
      region,
      online_start,
      online_end: isPageOnline(),
      visibility_start,
      visibility_end: pageVisibility(),
      ...startFields,
      ...fields,
      ...(outcome === 'failure' ? classifyRequestError(error) : {}),
      ...realtimeDiagnosticCause(error),
    }
  }

  function finish(outcome: string, error: unknown, fields: DiagnosticFields): void {
    // The record must be built before the cause is set, because it reads the cause that an earlier
    // operation left for this error. If request p-1 failed and resume p-2 ends with the same
    // error, diagnostic_request stays p-1 in the record and in the new cause, while the cause's
    // diagnostic_operation becomes p-2.
    const record = buildRecord(outcome, error, fields)
    setDiagnosticCause(error, {
      diagnostic_operation: id,
      diagnostic_stage: stage,
      diagnostic_request: record.diagnostic_request ?? (kind === 'resume' ? '' : id),
      diagnostic_category: record.category ?? 'other',
    })
    // The record of someone who has signed out, or left the region, is nobody's any more.
    if (monitoringOwner() !== owner) return
    // Runs before the budget is checked, so a failure that isn't recorded is still remembered as
    // the last one.
    const previous_failure = settleFailure(kind, owner, id, outcome === 'failure')
    if (previous_failure) record.previous_failure = previous_failure
    if (mayRecord(kind, recordClass(record, fields.final === true))) keepRecord(record)
  }

  return {
    id,
    // Restarts the stage clock but not the total: started at 1000, marked at 1200 and finished at
    // 1500, an operation reports 500 ms elapsed and 300 ms in its stage.
    mark(next) {
      stage = next
      stageSince = Date.now()
    },
    finish(outcome, error, fields = {}) {
      // Phones report through their own shell.
      if (finished || isApp()) return
      finished = true
      quietly(() => finish(outcome, error, fields), undefined)
    },
  }
}
