/** Tells the rest of the client, and analytics, that a task began or ended. */
import {
  AnalyticsEvent,
  hasUserEventMarker,
  trackTranslationTaskCompleted,
  trackTranslationTaskStarted,
} from '@/core/analytics'
import { useUserTimeCreditStore } from '../../usage/store'
import type { TaskChoice } from '../choice'
import {
  localRecordingsPort as recordings,
  personalizationPort as personalization,
  recordsPort as records,
} from '../ports'
import type { TaskSession } from '../session'
import type { TaskId } from '../types'

/** What is known of a task when it ends, before everything about it is forgotten. */
export interface EndedTask {
  /**
   * The id and account stay together here, because the end can be announced after the task has
   * been cleared from the session.
   */
  taskId: TaskId
  accountId: number | string | null
  userId: number | null
  /**
   * Passed on unchanged as the reported duration, in seconds.
   */
  elapsedSeconds: number
  languagePairs: readonly string[]
  model: string
}

type TaskStoppedCallback = (taskId: TaskId, accountId: number | string | null) => void

export function createTaskEvents(
  { task, account, clock }: TaskSession,
  { selection, activeModel }: TaskChoice,
) {
  const usage = useUserTimeCreditStore()
  // There is room for one listener: setting another replaces the one before, and until one is set
  // the call is skipped.
  let onTaskStopped: TaskStoppedCallback | null = null

  // False when nobody is signed in, or when this user already carries the activation marker.
  // Otherwise the used time decides: a total of 0 gives true, a total of 120 gives false.
  // Statistics that haven't been loaded count as no time used, so they give true as well.
  function isFirstTask(): boolean {
    const userId = account.userId()
    if (userId === null || hasUserEventMarker(AnalyticsEvent.USER_ACTIVATED, userId)) return false
    return !usage.creditStatistics?.totalUsedTime
  }

  function started(taskId: TaskId): void {
    // What the last launch resolved goes before the present selection, which only fills in for the
    // requested model and its source when the launch left them out.
    const meta = selection.lastResolvedLaunchMeta.value
    const model = activeModel()
    void trackTranslationTaskStarted(account.userId(), {
      taskId,
      translateLanguage: selection.activeTransLangList.value,
      modelVersion: model,
      resolvedModelVersion: model,
      requestedModelVersion: meta?.requestedPublicModelCode ?? selection.selectedModel.value,
      modelSelectionSource: meta?.modelSelectionSource ?? selection.getModelSelectionSource(),
      isFirstTask: isFirstTask(),
    })
  }

  // Reads the live session and selection, so it has to run while the task is still in place; a
  // stop calls it before it tells the service. The language list is copied, so that a later change
  // of the selection can't alter what is reported.
  const describe = (taskId: TaskId): EndedTask => ({
    taskId,
    userId: account.userId(),
    accountId: account.workspace.accountId(),
    elapsedSeconds: clock.totalElapsedTime.value,
    languagePairs: [...selection.activeTransLangList.value],
    model: activeModel(),
  })

  // Works from the snapshot alone and doesn't wait for analytics, so a slow report never holds up
  // the end of a task.
  function reportEnd(ended: EndedTask, completionStatus: 'completed' | 'failed'): void {
    void trackTranslationTaskCompleted({
      taskId: ended.taskId,
      taskDurationSeconds: ended.elapsedSeconds,
      completionStatus,
      translateLanguage: ended.languagePairs,
      modelVersion: ended.model,
    })
  }

  function keepResults(taskId: TaskId, userId: number | null): void {
    recordings.complete(taskId, userId)
    personalization.onTaskCompleted(taskId, userId)
  }

  // The account time is asked for without waiting. If that fails it is only logged, and the caller
  // sees no rejection.
  function refresh(): void {
    records.triggerRefresh()
    usage
      .getUserCreditStatistics()
      .catch((error: unknown) => console.warn('[TransRecord] the account time was not refreshed:', error))
  }

  return {
    started,
    describe,
    refresh,
    // Separate from `ended`, because a stop reports completion before it clears the task, and
    // calls `ended` once that is done.
    completed: (ended: EndedTask): void => reportEnd(ended, 'completed'),
    // Takes its snapshot at the moment of the call, so the current id must still be set. With a
    // null id nothing is reported.
    failed(): void {
      if (task.currentTaskId.value !== null) reportEnd(describe(task.currentTaskId.value), 'failed')
    },
    // Uses nothing but the snapshot, since a stop has already cleared the task by now.
    ended({ taskId, userId, accountId }: EndedTask): void {
      try {
        // Caught on its own, so that a listener that throws can't keep the results from being
        // stored or the lists from being refreshed.
        onTaskStopped?.(taskId, accountId)
      } catch (error) {
        console.error('[TransRecord] the listener of the stop failed:', error)
      }
      keepResults(taskId, userId)
      records.startTaskAutoTitlePolling(taskId)
      refresh()
    },
    // Only hands over the results: no completion is reported here, no listener is called and no
    // list is refreshed. The id is read live, so this too must come before the task is cleared.
    endedByService(): void {
      if (task.currentTaskId.value !== null) keepResults(task.currentTaskId.value, account.userId())
    },
    setOnTaskStopped(callback: TaskStoppedCallback): void {
      onTaskStopped = callback
    },
  }
}
