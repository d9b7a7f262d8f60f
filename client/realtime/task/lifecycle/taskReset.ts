/** Clears the task's local state: after a failure, at its end, and before the next one begins. */
import type { Ref } from 'vue'
import type { TaskClock } from '../clock'
import type { TaskNotices } from '../feedback/notices'
import type { PhoneTaskAudioPort } from '../phone'
import type { AudioEvidence } from '../sound/audioEvidence'
import type { TaskCapture } from '../sound/capture'
import type { TaskState } from '../state'

export interface TaskResetOptions {
  task: TaskState
  activeDiarizationEnabled: Ref<boolean | null>
  resetParagraphPolicy(): void
  phone: PhoneTaskAudioPort
  evidence: AudioEvidence
  clock: TaskClock
  capture: TaskCapture
  notices: TaskNotices
  /** Results of the task: transcript and speakers. */
  clearTranscript(): void
  resetSpeakers(): void
  resetPipeline(): void
  forgetModel(): void
  resetSpeech(): void
  clearPendingStop(): void
  reportFailed(): void
}

/** What a clean-up leaves as it is. */
export interface KeptAfterTask {
  preserveActiveModelCode?: boolean
}

export function createTaskReset(options: TaskResetOptions) {
  const { task, evidence, clock, phone } = options

  function abortPhoneStart(): void {
    phone
      .abortPendingStart()
      .catch((error: unknown) => console.warn('[TransRecord] giving up the broadcast failed:', error))
  }

  /** The common exit of a task that failed where nobody waits for the failure. */
  function handleError(message: string): void {
    abortPhoneStart()
    console.error('handleError:', message)
    if (task.currentTaskId.value !== null) options.reportFailed()
    evidence.end('task_error')
    task.moveTo('idle')
    clock.stopTimer()
    task.currentTaskId.value = null
    options.capture.stop()
    options.notices.fail(message)
  }

  /** Resets everything that belongs to one task, but neither its status nor its id. */
  function cleanupTransTask({ preserveActiveModelCode }: KeptAfterTask = {}): void {
    abortPhoneStart()
    evidence.end('cleanup')
    options.clearPendingStop()
    options.clearTranscript()
    options.resetSpeakers()
    options.activeDiarizationEnabled.value = null
    options.resetParagraphPolicy()
    evidence.endPageDiagnostics()
    options.resetPipeline()
    if (!preserveActiveModelCode) options.forgetModel()
    clock.reset()
    options.resetSpeech()
  }

  /** The task is over, in whatever way: its clock and its microphone stop, and its id is gone. */
  function endTask(kept?: KeptAfterTask): void {
    task.endPhase()
    task.moveTo('idle')
    clock.stopTimer()
    options.capture.stop()
    cleanupTransTask(kept)
    task.currentTaskId.value = null
  }

  return { handleError, cleanupTransTask, endTask }
}
