/** Evidence about resumes of a task: which run at the same time, and how automatic reconnects end. */
import { monitoringOwner } from '../monitoring/monitoring'
import { startDiagnosticOperation } from '../requests/operations'
import { quietly } from '../quietly'
import type { DiagnosticFields, DiagnosticOperation } from '../types'
import { finiteNumber } from '../values'

export const RESUME_DIAGNOSTIC_CALLERS = [
  'unknown',
  'audio_control',
  'speech_overlay',
  'speech_recovery',
  'auto_reconnect',
  'system_notification',
  'pip',
  'native_source_switch',
  'native_source_rollback',
] as const
export type ResumeDiagnosticCaller = (typeof RESUME_DIAGNOSTIC_CALLERS)[number]

const MAX_TRACKED = 4
const TRACKING_MS = 30 * 60_000

interface Invocation {
  id: string
  task: unknown
  owner: string
  at: number
}

/**
 * Resumes begun and not yet finished, shared by all callers. Entries of another owner or older
 * than 30 minutes are removed when the next resume starts.
 */
let tracked: Invocation[] = []
/** Until when the list of open resumes must be taken as incomplete, and for whom. */
let incomplete = { until: 0, owner: '' }

function startResume(task: unknown, state: string, caller: string): DiagnosticOperation {
  const now = Date.now()
  const owner = monitoringOwner()
  if (incomplete.owner !== owner) incomplete = { until: 0, owner }
  // Pruned before it is counted, so that resumes which never finished do not hold their places for
  // good.
  tracked = tracked.filter((open) => open.owner === owner && now - open.at <= TRACKING_MS)
  const isFull = tracked.length >= MAX_TRACKED
  // A fifth resume beside four open ones is not tracked and may go on unseen. For as long as it
  // would have been tracked, 30 minutes, reports therefore say that their list may lack something.
  if (isFull) incomplete.until = now + TRACKING_MS

  // Taken before the new resume is added, so that it does not name itself as pending. Tasks are
  // compared strictly: 12 and '12' are two different tasks.
  const sameTask = tracked.filter((open) => open.task === task)
  const operation = startDiagnosticOperation('resume', {
    task,
    state_start: state,
    caller: RESUME_DIAGNOSTIC_CALLERS.some((known) => known === caller) ? caller : 'unknown',
    pending_invocations: sameTask.map((open) => open.id).join(','),
    pending_incomplete: isFull || now < incomplete.until,
  })
  if (!isFull) tracked.push({ id: operation.id, task, owner, at: now })
  return operation
}

/** `caller` is a `ResumeDiagnosticCaller`; any other word is recorded as `unknown`. */
export function startResumeDiagnostic(
  taskId: number | string | null | undefined,
  taskStatus: string,
  caller: string = 'unknown',
): DiagnosticOperation {
  // Both undefined and null become null, so that resumes without a task number are recognised as
  // belonging together.
  const operation = startResume(taskId ?? null, taskStatus, caller)
  return {
    ...operation,
    // Replaces the operation's own `finish`. The entry is removed first, so the resume no longer
    // counts as open even if reporting its outcome throws.
    finish(outcome, error, fields) {
      tracked = tracked.filter((open) => open.id !== operation.id)
      operation.finish(outcome, error, fields)
    },
  }
}

const MAX_SOURCE_TEXT_LENGTH = 100

const sourceText = (value: unknown): string | null =>
  typeof value === 'string' ? value.slice(0, MAX_SOURCE_TEXT_LENGTH) : null

const RECONNECT_OUTCOMES: Record<string, string> = {
  websocket_auto_reconnect_fail: 'failure',
  websocket_auto_reconnect_success: 'recovered',
}

/** Given every diagnostic event of the sockets; only outcomes of automatic reconnects leave evidence. */
export function reportReconnectEvidence(name: string, properties: DiagnosticFields): void {
  // Asks for own keys only, because an event named like an inherited member, such as `toString`,
  // would otherwise find a value.
  const outcome = Object.hasOwn(RECONNECT_OUTCOMES, name) ? RECONNECT_OUTCOMES[name] : undefined
  if (!outcome) return
  quietly(() => {
    // Started directly and finished in the same go: it records an outcome that is already known,
    // so it must not appear among the open resumes.
    const operation = startDiagnosticOperation('resume', { task: finiteNumber(properties.task_id) })
    operation.mark('reconnect_outcome')
    operation.finish(outcome, undefined, {
      final: properties.final_failure === true,
      retry: finiteNumber(properties.retry_count),
      failure_stage: sourceText(properties.failure_stage),
      source_operation: sourceText(properties.diagnostic_operation),
      source_stage: sourceText(properties.diagnostic_stage),
      source_request: sourceText(properties.diagnostic_request),
      source_category: sourceText(properties.diagnostic_category),
      connection: sourceText(properties.client_connection_id),
    })
  }, undefined)
}
