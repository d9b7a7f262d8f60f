/** Tells the rest of the client, and analytics, that a task began or ended. */
import {
  AnalyticsEvent,
  hasUserEventMarker,
  trackTranslationTaskCompleted,
  trackTranslationTaskStarted,
} from '@/core/analytics'
import type { PanelSelection } from '../../selection/panelSelection'
import { useUserTimeCreditStore } from '../../usage/store'
import type { TaskClock } from '../clock'
import type { EndedTask } from '../lifecycle/stop'
import type { LocalRecordingsPort, PersonalizationPort, RecordsPort } from '../ports'
import type { TaskState } from '../state'
import type { TaskAccount } from '../account/taskAccount'
import type { TaskId } from '../types'

/**
 * Passes the start and end of a task on to analytics, the records list, local recordings,
 * personalization and the usage store. An ending task is first captured with describe; that
 * snapshot then serves completed, which only reports to analytics, and ended, which does the
 * follow-up work. The two are separate calls, so a caller chooses which apply. An end that comes
 * from the service takes a shorter path that only keeps the results.
 */
export interface TaskEventsOptions {
  task: TaskState
  account: TaskAccount
  clock: TaskClock
  selection: PanelSelection
  activeModel(): string
  records: Pick<RecordsPort, 'triggerRefresh' | 'startTaskAutoTitlePolling'>
  recordings: Pick<LocalRecordingsPort, 'complete'>
  personalization: Pick<PersonalizationPort, 'onTaskCompleted'>
}

export type TaskStoppedCallback = (taskId: TaskId, accountId: number | string | null) => void

export function createTaskEvents(options: TaskEventsOptions) {
  const { task, account, selection, records } = options
  const usage = useUserTimeCreditStore()
  let onTaskStopped: TaskStoppedCallback | null = null

  // Needs a signed-in user who has no activation marker yet. After that the used time decides: 0
  // counts as a first task, and so do statistics that have not been loaded.
  function isFirstTask(): boolean {
    const userId = account.userId()
    if (userId === null || hasUserEventMarker(AnalyticsEvent.USER_ACTIVATED, userId)) return false
    return !usage.creditStatistics?.totalUsedTime
  }

  function started(taskId: TaskId): void {
    // The launch meta may be absent; the requested model and the source of the choice then come
    // from the current selection.
    const meta = selection.lastResolvedLaunchMeta.value
    const model = options.activeModel()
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

  // Copies user, workspace, elapsed time, languages and model as they are now. Take it before the
  // task's state is cleared, since the later steps read this object and not the live state. The
  // language list is copied too, so later changes to the selection's list don't reach it.
  const describe = (taskId: TaskId): EndedTask => ({
    taskId,
    userId: account.userId(),
    accountId: account.workspace.accountId(),
    elapsedSeconds: options.clock.totalElapsedTime.value,
    languagePairs: [...selection.activeTransLangList.value],
    model: options.activeModel(),
  })

  function reportEnd(ended: EndedTask, completionStatus: 'completed' | 'failed'): void {
    void trackTranslationTaskCompleted({
      taskId: ended.taskId,
      taskDurationSeconds: ended.elapsedSeconds,
      completionStatus,
      translateLanguage: ended.languagePairs,
      modelVersion: ended.model,
    })
  }

  // Takes the user id as an argument, so that after a stop the results go to the user in the
  // snapshot, even if another has signed in since.
  function keepResults(taskId: TaskId, userId: number | null): void {
    options.recordings.complete(taskId, userId)
    options.personalization.onTaskCompleted(taskId, userId)
  }

  function refresh(): void {
    records.triggerRefresh()
    // The caller doesn't wait for the statistics; a failure is logged and the end of the task goes
    // on.
    usage
      .getUserCreditStatistics()
      .catch((error: unknown) => console.warn('[TransRecord] the account time was not refreshed:', error))
  }

  return {
    started,
    describe,
    refresh,
    completed: (ended: EndedTask): void => reportEnd(ended, 'completed'),
    // Describes the task from live state, so it must be called while the task id is still set;
    // without one nothing is reported.
    failed(): void {
      if (task.currentTaskId.value !== null) reportEnd(describe(task.currentTaskId.value), 'failed')
    },
    ended({ taskId, userId, accountId }: EndedTask): void {
      // The listener is outside code. An exception from it is logged, so that results are still
      // kept, the title polling starts and the lists refresh.
      try {
        onTaskStopped?.(taskId, accountId)
      } catch (error) {
        console.error('[TransRecord] the listener of the stop failed:', error)
      }
      keepResults(taskId, userId)
      records.startTaskAutoTitlePolling(taskId)
      refresh()
    },
    // Neither calls the stop listener nor polls for a title nor refreshes; refresh is offered
    // separately.
    endedByService(): void {
      if (task.currentTaskId.value !== null) keepResults(task.currentTaskId.value, account.userId())
    },
    // Holds a single listener: a second call replaces the first.
    setOnTaskStopped(callback: TaskStoppedCallback): void {
      onTaskStopped = callback
    },
  }
}

export type TaskEvents = ReturnType<typeof createTaskEvents>
