/**
 * The first steps of a new user. They happen before analytics is ready, so each is kept with the moment
 * it was seen and sent later, in order and once per run of the onboarding.
 */
import { isRecord } from '@shared/util/record'
import { quietly } from '../diagnostics/quietly'
import { isHarnessMode } from '../platform/harness'
import { readLocalText, writeLocalMark } from '../platform/localText'
import { getCurrentRegion } from '../region/region'
import { AnalyticsEvent, type AnalyticsProperties, type AnalyticsUserId } from './events'
import { trackAnalyticsEvent } from './productAnalytics'

export type OnboardingLayout = 'desktop' | 'mobile'
export type OnboardingEntryKind = 'initial' | 'replay'

/**
 * One run of the onboarding, stored as JSON. An event waits in `pending` under its name and moves
 * to `sent` once it was captured. `userId` is missing until a user is attached, and from then on
 * the run belongs to that user.
 */
interface OnboardingFunnelRecord {
  flowId: string
  region: string
  layout: OnboardingLayout
  entryKind: OnboardingEntryKind
  startedAt: number
  sent: string[]
  pending: Record<string, AnalyticsProperties>
  userId?: string
}

const ACTIVE_KEY = 'onboarding_analytics_active_v1'
/**
 * The order in which waiting events are sent, whatever order they have in `pending`.
 */
const ORDER = [AnalyticsEvent.ONBOARDING_STARTED, AnalyticsEvent.ONBOARDING_TRIAL_STARTED]
/** Addresses with these open one screen of the onboarding for a look, not a run of it. */
const PREVIEW_PARAMETERS = ['onboardingState', 'onboardingStep', 'desktopOnboarding', 'mobileOnboarding']

/**
 * Takes up the kind of the last run that was started, so a reload finds the same record; any other
 * stored text counts as 'initial'.
 */
let entryKind: OnboardingEntryKind = readLocalText(ACTIVE_KEY) === 'replay' ? 'replay' : 'initial'
/** Serves when the browser denies its storage. */
const remembered = new Map<string, OnboardingFunnelRecord>()

/**
 * Read anew at each use, so the funnel stops when the region or the address changes.
 */
function isEnabled(): boolean {
  const query = new URLSearchParams(location.search)
  const isPreview = PREVIEW_PARAMETERS.some((parameter) => query.has(parameter))
  return getCurrentRegion() === 'global' && !isHarnessMode() && !isPreview
}

/**
 * Region and kind are part of the key, as in onboarding_analytics_v1_global_initial, so a replay
 * never overwrites the first run.
 */
const recordKey = (): string => `onboarding_analytics_v1_${getCurrentRegion()}_${entryKind}`

/**
 * Stored text can hold anything, so the parts that sending relies on are checked before the record
 * is used: a flow id, the right region and kind, a list and a plain record.
 */
function isCurrent(record: Partial<OnboardingFunnelRecord> | null): record is OnboardingFunnelRecord {
  return (
    Boolean(record?.flowId) &&
    record?.region === getCurrentRegion() &&
    record.entryKind === entryKind &&
    Array.isArray(record.sent) &&
    isRecord(record.pending)
  )
}

function readRecord(): OnboardingFunnelRecord | null {
  if (!isEnabled()) return null
  // A missing entry is parsed as 'null', and broken JSON gives null too; both lead on to the copy
  // in memory.
  const stored = quietly(() => JSON.parse(readLocalText(recordKey()) ?? 'null'), null)
  return isCurrent(stored) ? stored : (remembered.get(recordKey()) ?? null)
}

function save(record: OnboardingFunnelRecord): void {
  remembered.set(recordKey(), record)
  writeLocalMark(recordKey(), JSON.stringify(record))
}

/**
 * A run without a user fits everybody, one with a user just that user. Ids are compared as text,
 * so 7 and '7' are the same.
 */
const matches = (record: OnboardingFunnelRecord, userId: AnalyticsUserId): boolean =>
  !record.userId || record.userId === String(userId ?? '')

const describe = (record: OnboardingFunnelRecord): AnalyticsProperties => ({
  onboarding_flow_id: record.flowId,
  onboarding_entry_kind: record.entryKind,
  onboarding_layout: record.layout,
  onboarding_started_at: record.startedAt,
})

/** The run that brought this user; empty for everybody else. */
export function onboardingFunnelProperties(userId: AnalyticsUserId): AnalyticsProperties {
  // Stricter than `matches`: a run that has no user yet gives no properties.
  const record = readRecord()
  return record?.userId && record.userId === String(userId ?? '') ? describe(record) : {}
}

export function flushOnboardingFunnel(userId?: AnalyticsUserId): void {
  const record = readRecord()
  if (!record || !matches(record, userId)) return
  for (const event of ORDER) {
    const observed = record.pending[event]
    if (!observed || record.sent.includes(event)) continue
    // Carries the observed moment and the insert id, so a step sent late still tells when it
    // happened, and each try of it has the same id.
    const captured = trackAnalyticsEvent(event, {
      ...describe(record),
      ...observed,
      $insert_id: `${record.flowId}:${event}`,
    })
    // The step stays pending and the later ones wait behind it; the next flush begins here again.
    if (!captured) return
    record.sent.push(event)
    delete record.pending[event]
    // Saved after each event, so a reload between two steps doesn't send the first one again.
    save(record)
  }
}

function queue(
  record: OnboardingFunnelRecord,
  event: string,
  properties: AnalyticsProperties,
  userId: AnalyticsUserId,
): void {
  // `??=` keeps the first sighting: a repeated call doesn't move `observed_at`, and a step already
  // sent isn't queued again.
  if (!record.sent.includes(event)) record.pending[event] ??= { observed_at: Date.now(), ...properties }
  save(record)
  flushOnboardingFunnel(userId)
}

export function startOnboardingFunnel(
  layout: OnboardingLayout,
  kind: OnboardingEntryKind,
  userId?: AnalyticsUserId,
): void {
  if (!isEnabled()) return
  // Must come before `readRecord`, whose key depends on the kind.
  entryKind = kind
  writeLocalMark(ACTIVE_KEY, kind)
  // A run that is already stored is continued with its old flow id and start time. `randomUUID` is
  // missing on insecure origins, hence the id made from the clock.
  const record = readRecord() ?? {
    flowId: quietly(() => crypto.randomUUID(), `flow_${Date.now()}`),
    region: getCurrentRegion(),
    layout,
    entryKind,
    startedAt: Date.now(),
    sent: [],
    pending: {},
  }
  if (matches(record, userId)) queue(record, AnalyticsEvent.ONBOARDING_STARTED, {}, userId)
}

export function attachOnboardingFunnelUser(userId: AnalyticsUserId): void {
  const record = readRecord()
  // A run of another user isn't taken over; one without a user gets this id, and its waiting steps
  // are sent.
  if (!userId || !record || !matches(record, userId)) return
  record.userId = String(userId)
  save(record)
  flushOnboardingFunnel(userId)
}

export function trackOnboardingTrialStarted(trialId: string | number, userId?: AnalyticsUserId): void {
  const record = readRecord()
  if (!record || !matches(record, userId)) return
  queue(record, AnalyticsEvent.ONBOARDING_TRIAL_STARTED, { trial_id: trialId }, userId)
}
