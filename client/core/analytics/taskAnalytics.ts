/** Started and completed translation tasks; the start's facts are kept for the end of the task. */
import { quietly } from '../diagnostics/quietly'
import { readLocalText, writeLocalMark } from '../platform/localText'
import { getCurrentRegion } from '../region/region'
import { AnalyticsEvent, type AnalyticsProperties, type AnalyticsUserId } from './events'
import { taskEventMarker, userEventMarker } from './markers'
import { onboardingFunnelProperties } from './onboardingFunnel'
import { experimentPort } from './ports'
import { trackAnalyticsEvent } from './productAnalytics'
import { analyticsPlatformLabel, normalizeLanguageList } from './properties'

type TaskId = string | number | null | undefined
type Languages = string | readonly string[] | null

export interface TaskStartFacts {
  taskId: TaskId
  translateLanguage?: Languages
  modelVersion?: string | null
  requestedModelVersion?: string | null
  resolvedModelVersion?: string | null
  modelSelectionSource?: string | null
  isFirstTask?: boolean
}

export interface TaskEndFacts {
  taskId: TaskId
  taskDurationSeconds?: number | null
  completionStatus: 'completed' | 'failed'
  translateLanguage?: Languages
  modelVersion?: string | null
  isFirstTask?: boolean
}

/**
 * What the start of a task leaves in local storage as JSON, for the completion to fill its gaps
 * from, possibly after a reload.
 */
interface TaskAnalyticsMeta {
  taskId: string
  translateLanguage: string
  modelVersion: string | null
  requestedModelVersion: string | null
  resolvedModelVersion: string | null
  modelSelectionSource: string
  isFirstTask: boolean
  platform: string
}

const metaKey = (taskId: string | number): string => `analytics_task_meta:${taskId}`

/**
 * Nothing stored and a stored `null` both give an empty object, so callers can read any field but
 * must expect each to be missing.
 */
const readMeta = (taskId: string | number): Partial<TaskAnalyticsMeta> =>
  quietly(() => JSON.parse(readLocalText(metaKey(taskId)) ?? '{}') ?? {}, {})

function buildMeta(taskId: string | number, facts: TaskStartFacts, platform: string): TaskAnalyticsMeta {
  // An empty version becomes null. The requested and the resolved version fall back to this one:
  // with only "1.1" given, all three are "1.1".
  const modelVersion = facts.modelVersion || null
  return {
    taskId: String(taskId),
    translateLanguage: normalizeLanguageList(facts.translateLanguage),
    modelVersion,
    requestedModelVersion: facts.requestedModelVersion || modelVersion,
    resolvedModelVersion: facts.resolvedModelVersion || modelVersion,
    modelSelectionSource: facts.modelSelectionSource || 'unknown',
    isFirstTask: facts.isFirstTask === true,
    platform,
  }
}

function reportActivation(
  userId: string | number,
  meta: TaskAnalyticsMeta,
  funnel: AnalyticsProperties,
): void {
  const marker = userEventMarker(AnalyticsEvent.USER_ACTIVATED, userId)
  if (marker.isSet()) return
  const captured = trackAnalyticsEvent(AnalyticsEvent.USER_ACTIVATED, {
    ...funnel,
    activation_type: 'first_translation_task',
    platform: meta.platform,
    translate_language: meta.translateLanguage,
  })
  // An event that wasn't captured leaves no mark, so activation can still be reported with a later
  // start that counts as a first task.
  if (captured) marker.set()
}

export async function trackTranslationTaskStarted(
  userId: AnalyticsUserId,
  facts: TaskStartFacts,
): Promise<void> {
  const { taskId } = facts
  if (!taskId) return
  // Stands before the region and marker checks, so experiments hear of starts in every region, and
  // again when a call is repeated for one task.
  experimentPort.recordExperiment('translation_started')
  if (getCurrentRegion() !== 'global') return
  // Awaited before the marker is read. Everything after it runs without a pause, so of two
  // overlapping calls for one task the second sees the mark that a captured first one has set.
  const platform = await analyticsPlatformLabel()
  const marker = taskEventMarker(AnalyticsEvent.TRANSLATION_TASK_STARTED, taskId)
  if (marker.isSet()) return

  const meta = buildMeta(taskId, facts, platform)
  // Stored before the event is sent and whether or not it is captured, so that the completion
  // finds the facts either way.
  writeLocalMark(metaKey(taskId), JSON.stringify(meta))
  const funnel = onboardingFunnelProperties(userId)
  const captured = trackAnalyticsEvent(AnalyticsEvent.TRANSLATION_TASK_STARTED, {
    ...funnel,
    task_id: meta.taskId,
    translate_language: meta.translateLanguage,
    platform,
    is_first_task: meta.isFirstTask,
    model_version: meta.modelVersion,
    requested_model_version: meta.requestedModelVersion,
    resolved_model_version: meta.resolvedModelVersion,
    model_selection_source: meta.modelSelectionSource,
  })
  if (captured) marker.set()
  // Reached only while the start itself is unmarked, and needs a user, since the activation marker
  // is kept per user.
  if (userId && meta.isFirstTask) reportActivation(userId, meta, funnel)
}

export async function trackTranslationTaskCompleted(facts: TaskEndFacts): Promise<void> {
  const { taskId, completionStatus } = facts
  if (!taskId) return
  // As with starts, this goes out in every region and before any check for repeats.
  experimentPort.recordExperiment(completionStatus === 'failed' ? 'translation_failed' : 'translation_ended')
  if (getCurrentRegion() !== 'global') return
  const currentPlatform = await analyticsPlatformLabel()
  const marker = taskEventMarker(AnalyticsEvent.TRANSLATION_TASK_COMPLETED, taskId)
  if (marker.isSet()) return

  const meta = readMeta(taskId)
  // Facts given at the end win over the stored ones. `??` lets an explicit `false` for the first
  // task stand, while `||` passes over empty versions and language lists. A duration of 12.6
  // becomes 13, a negative one 0, and NaN, which `Math.max` lets through, ends as 0 too.
  trackAnalyticsEvent(AnalyticsEvent.TRANSLATION_TASK_COMPLETED, {
    task_id: String(taskId),
    platform: meta.platform ?? currentPlatform,
    task_duration_seconds: Math.max(0, Math.round(facts.taskDurationSeconds ?? 0)) || 0,
    is_first_task: facts.isFirstTask ?? meta.isFirstTask ?? false,
    completion_status: completionStatus,
    model_version: facts.modelVersion || meta.modelVersion || 'unknown',
    translate_language: normalizeLanguageList(facts.translateLanguage) || (meta.translateLanguage ?? ''),
  })
  marker.set()
}
