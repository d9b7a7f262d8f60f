/**
 * The running task has lost its sound, whatever page is open. It is paused, so that no silence is interpreted
 * and paid for, and the person is told why.
 */
import { onScopeDispose, watch } from 'vue'
import { AUDIO_CONFLICT_EVENT, type AudioConflict, type AudioConflictReason } from '@/audio'
import { t } from '@/locales'
import { describeWebsocketDiagnosticError } from '../../line'
import type { TaskOperations } from '../operations/operations'
import type { TaskParts } from '../parts'
import type { TaskState } from '../status'
import type { PauseTaskOptions } from '../types'

/** Like a source that is gone for good, it counts even while the service prepares a cloned voice. */
const LASTING_INTERRUPTION: AudioConflictReason = 'audio_input_interrupted_timeout'
const CAPTURE_FAILED = 'audio_worklet_processor_error'

export interface AudioConflictOptions {
  task: TaskState
  isPreparingVoice(): boolean
  isInputLost(): boolean
  pauseTransTask(request: PauseTaskOptions): Promise<unknown>
  explain(): void
}

/** Another application has taken the microphone, or its device is gone. */
export function watchAudioConflicts(options: AudioConflictOptions): void {
  async function pauseFor({ reason }: AudioConflict): Promise<void> {
    const isLasting = reason === LASTING_INTERRUPTION || options.isInputLost()
    if (options.isPreparingVoice() && !isLasting) return
    if (options.task.taskStatus.value !== 'running') return
    try {
      await options.pauseTransTask({
        reason: 'audio_conflict_other_audio_app',
        properties: { audio_conflict_reason: reason },
      })
      options.explain()
    } catch (error) {
      console.error('[TransRecord] the task did not pause after an audio conflict:', error)
    }
  }

  const onEvent = (event: Event): void => void pauseFor((event as CustomEvent<AudioConflict>).detail)
  window.addEventListener(AUDIO_CONFLICT_EVENT, onEvent)
  onScopeDispose(() => window.removeEventListener(AUDIO_CONFLICT_EVENT, onEvent))
}

/** The pause is complete; what is said before that is forgotten with it. */
function whenPaused({ taskStatus }: TaskState): Promise<void> {
  return new Promise((resolve) => {
    if (taskStatus.value !== 'pausing') return resolve()
    watch(taskStatus, () => resolve(), { flush: 'sync', once: true })
  })
}

/** The sound broke off on its way from the microphone. */
function watchCaptureFailures({ session, connection, sound }: TaskParts, operations: TaskOperations): void {
  const { task, audio, notices } = session

  async function pauseFor(error: unknown): Promise<void> {
    if (task.taskStatus.value !== 'running') {
      // It was left on for the reconnection, which opens it anew.
      if (task.isReconnecting()) sound.capture.pause()
      return
    }
    const properties = {
      audio_pipeline: sound.pipelineName(),
      ...describeWebsocketDiagnosticError(error, 'audio_capture_error'),
    }
    try {
      await operations.unobserved.pauseTransTask({ reason: CAPTURE_FAILED, properties })
      await whenPaused(task)
    } catch (failure) {
      console.error('[TransRecord] pausing after a capture failure failed:', failure)
      if (task.taskStatus.value === 'running') {
        task.moveTo('paused')
        connection.close(CAPTURE_FAILED)
      }
    }
    notices.fail(t('transRecord.audioInitFailed'))
  }

  audio.setRealtimePcmCaptureErrorListener((error) => void pauseFor(error))
  onScopeDispose(() => audio.setRealtimePcmCaptureErrorListener(null))
}

export function followCapture(parts: TaskParts, operations: TaskOperations): void {
  const { task, audio, dialogs } = parts.session
  watchAudioConflicts({
    task,
    isPreparingVoice: () => parts.speech.voiceClone.isVoiceCloneActionAwaitingResponse.value,
    isInputLost: () => audio.isInputLost,
    pauseTransTask: operations.pauseTransTask,
    explain: dialogs.showAudioConflict,
  })
  watchCaptureFailures(parts, operations)
}
