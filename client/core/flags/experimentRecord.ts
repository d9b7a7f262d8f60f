/** The installation's stored place in the onboarding experiment, one record a region. */
import { quietly } from '../diagnostics/quietly'
import { readLocalText, writeLocalMark } from '../platform/localText'
import type { Region } from '../region/endpoints'
import { getCurrentRegion } from '../region/region'

/** Also the order in which they are sent. */
export const experimentEvents = [
  'exposed_treatment',
  'exposed_control',
  'entry_fallback',
  'signup_viewed',
  'signup_started',
  'review_viewed',
  'review_clicked',
  'translation_started',
  'translation_ended',
  'translation_failed',
  'onboarding_skipped',
  'onboarding_finished',
] as const
export type ExperimentEvent = (typeof experimentEvents)[number]

export interface ExperimentAssignment {
  enrolled: true
  credential: string
  assignmentId: string
  group: 'control' | 'treatment'
  layout: 'desktop' | 'mobile'
  experimentVersion: number
  expiresAt: number
  nodeProfile?: unknown
  clientVersion?: unknown
}

export interface OnboardingExperimentAssignment extends ExperimentAssignment {
  region: Region
  /** Seen, but not yet confirmed by the rollout endpoint. */
  pending: ExperimentEvent[]
  /** Confirmed by the rollout endpoint. */
  sent: ExperimentEvent[]
  /** Sent to the analytics platform. */
  platformSent: ExperimentEvent[]
}

/**
 * Anchored at both ends: 36 characters of lowercase hex or hyphen, a dot, then 43 letters, digits,
 * underscores or hyphens. One character more or less fails.
 */
const CREDENTIAL = /^[0-9a-f-]{36}\.[\w-]{43}$/
const storageKey = (region: Region): string => `onboarding_experiment_v1_${region}`

/** The rollout's answer, when this installation takes part and the answer is whole. */
export function parseAssignment(answer: unknown): ExperimentAssignment | null {
  const given = (answer ?? {}) as Partial<ExperimentAssignment>
  // Each field is checked because the answer is untyped: a version of "2" or 1.5 fails isInteger,
  // and an expiry equal to the present millisecond already counts as past. The two unknown fields
  // are passed on unchecked.
  const isValid =
    Boolean(given.enrolled) &&
    typeof given.credential === 'string' &&
    CREDENTIAL.test(given.credential) &&
    typeof given.assignmentId === 'string' &&
    (given.group === 'control' || given.group === 'treatment') &&
    (given.layout === 'desktop' || given.layout === 'mobile') &&
    Number.isInteger(given.experimentVersion) &&
    typeof given.expiresAt === 'number' &&
    given.expiresAt > Date.now()
  if (!isValid) return null
  const {
    credential,
    assignmentId,
    group,
    layout,
    experimentVersion,
    expiresAt,
    nodeProfile,
    clientVersion,
  } = given as ExperimentAssignment
  // Copying field by field keeps anything else in the answer out of storage, and a merely truthy
  // enrolled becomes true.
  return {
    enrolled: true,
    credential,
    assignmentId,
    group,
    layout,
    experimentVersion,
    expiresAt,
    nodeProfile,
    clientVersion,
  }
}

/**
 * Absent text is read as JSON null and so yields no record. Expiry is not looked at here, so an
 * expired record can still be updated or removed.
 */
function readStored(region: Region): OnboardingExperimentAssignment | null {
  const stored = quietly(() => JSON.parse(readLocalText(storageKey(region)) ?? 'null'), null)
  const isWhole =
    stored?.region === region &&
    [stored.pending, stored.sent, stored.platformSent].every((list: unknown) => Array.isArray(list))
  return isWhole ? stored : null
}

export function readAssignment(): OnboardingExperimentAssignment | null {
  const stored = readStored(getCurrentRegion())
  return stored && stored.expiresAt > Date.now() ? stored : null
}

const union = (one: ExperimentEvent[], other: ExperimentEvent[]): ExperimentEvent[] => [
  ...new Set([...one, ...other]),
]

const write = (record: OnboardingExperimentAssignment): void =>
  void writeLocalMark(storageKey(record.region), JSON.stringify(record))

/**
 * Replaces whatever the current region had stored, with all three lists empty.
 */
export function storeNewAssignment(assignment: ExperimentAssignment): void {
  write({ ...assignment, region: getCurrentRegion(), pending: [], sent: [], platformSent: [] })
}

/** Another window may have written meanwhile: what either has seen or sent counts. */
export function updateAssignment(record: OnboardingExperimentAssignment): void {
  const stored = readStored(record.region)
  // A record that was removed or replaced meanwhile has another id or none, so a late update can't
  // bring the old assignment back.
  if (stored?.assignmentId !== record.assignmentId) return
  const sent = union(stored.sent, record.sent)
  const platformSent = union(stored.platformSent, record.platformSent)
  // Sent wins over pending: with stored pending A and B and a record that has sent A, only B
  // remains. This needs the merged sent list, so it comes after that union.
  const pending = union(stored.pending, record.pending)
    .filter((event) => !sent.includes(event))
    .slice(0, experimentEvents.length)
  // Only the three lists are merged; the other fields are taken from the caller's record.
  write({ ...record, sent, platformSent, pending })
}

export function removeAssignment(record: OnboardingExperimentAssignment): void {
  // A newer assignment stored for the same region must survive the removal of an older one.
  if (readStored(record.region)?.assignmentId !== record.assignmentId) return
  quietly(() => localStorage.removeItem(storageKey(record.region)), undefined)
}
