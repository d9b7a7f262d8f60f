/** Presentations that were left open: looked for when the client opens, taken up or ended as the user likes. */
import type { Ref } from 'vue'
import { getClientInstanceId } from '@/core/credentials'
import type { ChineseScript } from '../../launch/chineseScript'
import type { TranscriptState } from '../../results/transcriptState'
import type { PanelSelection } from '../../selection/panelSelection'
import type { Timers } from '@shared/util/timers'
import type { TaskClock } from '../clock'
import { TransError, TransErrorType, userMessage } from '../feedback/errors'
import type { TaskNotices } from '../feedback/notices'
import { recordsPort, speechSharePort } from '../ports'
import { taskApi } from '../requests/taskApi'
import type { TaskState } from '../state'
import type { TaskDialogs } from '../feedback/taskDialogs'
import type { KeywordResumeMode, TaskId } from '../types'
import type { TaskWorkspace } from '../account/workspace'
import { createResumableSpeechShareCheck } from './resumableCheck'
import { createResumableTaskHistory } from './resumeHistory'

/**
 * Connects the check for an open presentation to the task state, the panel selection, the dialogs
 * and the service. The check gets a lookup that hides tasks already being ended, a step that
 * writes the found task's context into the selection, one that loads its transcript, and one that
 * resumes it. Both history steps come from one object, so they work on the same task state and
 * sentence list. A failed resume ends in a single handler, which decides whether the task is kept
 * or dropped.
 */
export interface ResumablesOptions {
  task: TaskState
  timers: Timers
  clock: TaskClock
  selection: PanelSelection
  transcript: TranscriptState
  endTask(): void
  chineseScript: Ref<ChineseScript | null>
  workspace: TaskWorkspace
  dialogs: TaskDialogs
  notices: TaskNotices
  resumeTransTask(mode: KeywordResumeMode): Promise<unknown>
  /** The person has ended it already, and the service is about to hear of it. */
  isBeingEnded(taskId: TaskId): boolean
}

/**
 * The value arrives untyped, so undefined, an empty string or 'Simplified' with a capital all
 * become null and never reach the rest as a script.
 */
const knownScript = (value: unknown): ChineseScript | null =>
  value === 'simplified' || value === 'traditional' ? value : null

export function createResumables(options: ResumablesOptions) {
  const { task, selection, transcript, workspace, dialogs } = options
  const history = createResumableTaskHistory({
    task,
    selection: selection.state,
    sentenceList: transcript.sentenceList,
    activeTransLangList: selection.activeTransLangList,
    speechShareMainLangPair: selection.speechShareMainLangPair,
    normalizeSource: selection.normalizeSpeechShareSourceLangValue,
    normalizeTarget: selection.normalizeSpeechShareTargetLang,
    getTask: taskApi.getTask,
    lockWorkspace: () => void workspace.ensureCurrentTaskAccountContextLocked(),
    clock: options.clock,
  })

  /** A task that can't go on is forgotten; only a missing microphone leaves it for another try. */
  function onResumeFailure(error: unknown): void {
    // Only a TransError of this type keeps the task, its mode and its endpoint. A plain Error, or
    // a TransError of another type, drops all three before the message is shown.
    const isForMissingSound = error instanceof TransError && error.type === TransErrorType.DEVICE_ERROR
    if (!isForMissingSound) {
      options.endTask()
      selection.setSpeechShareModeEnabled(false)
      selection.state.resolvedWsUrl.value = ''
    }
    options.notices.fail(userMessage(error, 'transRecord.resumeTaskFailed'))
  }

  return createResumableSpeechShareCheck({
    task,
    timers: options.timers,
    speechShareModeEnabled: selection.speechShareModeEnabled,
    async getLatestResumable(signal) {
      const found = await speechSharePort.getLatestResumable(getClientInstanceId(), signal)
      // A result without a task id passes through as it came. One whose id is being ended becomes
      // null, so nobody is asked to resume what they have just closed.
      return found?.taskId && options.isBeingEnded(found.taskId) ? null : found
    },
    confirmResumableTask: dialogs.askResumableTask,
    confirmStopTask: dialogs.askStopConfirmation,
    applyResumableTaskContext(info) {
      history.applyResumableTaskContext(info)
      // Runs even when the call above returned early for a task that isn't in speech share mode.
      // An unknown script overwrites the old one with null, so nothing carries over from an
      // earlier task.
      options.chineseScript.value = knownScript(info.chineseScript)
    },
    hydrateResumableTaskHistory: history.hydrateResumableTaskHistory,
    resumeTransTask: options.resumeTransTask,
    refreshTaskList: () => recordsPort.triggerRefresh(),
    onResumeFailure,
  })
}
