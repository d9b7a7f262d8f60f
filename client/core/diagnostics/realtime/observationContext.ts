/** Which of the caller's facts an observation may carry, and in what form. */
import type { DiagnosticFields, ObservationContext } from '../types'

const CONTEXT_KEYS = [
  'region',
  'platform',
  'product_version',
  'web_build',
  'native_build',
  'client_connection_id',
  'arms_session_id',
  'posthog_session_id',
  'audio_source',
  'pipeline_owner',
  'task_status',
  'capture_expected',
  'page_hidden',
  'is_online',
] as const satisfies (keyof ObservationContext)[]

const PLAIN_WORD = /^[\w.:-]{1,96}$/

const isAllowed = (value: unknown): boolean =>
  typeof value === 'boolean' || (typeof value === 'string' && PLAIN_WORD.test(value))

/** `staleTaskId` is the task that was still current when a new one was being started. */
export function filterObservationContext(given: ObservationContext, staleTaskId: unknown): DiagnosticFields {
  const kept: DiagnosticFields = {}
  for (const key of CONTEXT_KEYS) {
    if (isAllowed(given[key])) kept[key] = given[key]
  }
  const { task_id } = given
  if (Number.isSafeInteger(task_id) && Number(task_id) > 0 && task_id !== staleTaskId) kept.task_id = task_id
  if (kept.region !== 'global') delete kept.posthog_session_id
  return kept
}

/** Changes of the surroundings that belong into an attempt's trail, as [step, state]. */
export function describeContextChanges(
  before: DiagnosticFields,
  after: DiagnosticFields,
): [string, string][] {
  const changed = (key: string): boolean => after[key] !== undefined && after[key] !== before[key]
  const steps: [string, string][] = []
  if (changed('page_hidden')) steps.push(['visibility', after.page_hidden ? 'hidden' : 'visible'])
  if (changed('is_online')) steps.push(['network', after.is_online ? 'online' : 'offline'])
  if (changed('audio_source')) steps.push(['audio_source', String(after.audio_source)])
  if (changed('task_status')) steps.push(['task_state', String(after.task_status)])
  return steps
}
