/** The sound broke off while the task ran. It is paused, so that no silence is interpreted and paid for. */
import { watch } from 'vue'
import { t } from '@/locales'
import { describeWebsocketDiagnosticError } from '../../socket/diagnostics/reports'
import type { TaskConnection } from '../lifecycle/connection'
import type { TaskNotices } from '../feedback/notices'
import type { TaskState } from '../state'
import type { PauseTaskOptions } from '../types'

const REASON = 'audio_worklet_processor_error'

export interface CaptureFailureOptions {
  task: TaskState
  connection: TaskConnection
  notices: TaskNotices
  pipeline(): string
  pauseTransTask(request: PauseTaskOptions): Promise<unknown>
  pauseCapture(): void
}

/** The pause is complete; what is said before that is forgotten with it. */
function whenPaused({ taskStatus }: TaskState): Promise<void> {
  return new Promise((resolve) => {
    if (taskStatus.value !== 'pausing') return resolve()
    watch(taskStatus, () => resolve(), { flush: 'sync', once: true })
  })
}

export function createCaptureFailure(options: CaptureFailureOptions): (error: unknown) => Promise<void> {
  const { task } = options
  return async function handleCaptureFailure(error) {
    if (task.taskStatus.value !== 'running') {
      // It was left on for the reconnection, which opens it anew.
      if (task.isReconnecting()) options.pauseCapture()
      return
    }
    const properties = {
      audio_pipeline: options.pipeline(),
      ...describeWebsocketDiagnosticError(error, 'audio_capture_error'),
    }
    try {
      await options.pauseTransTask({ reason: REASON, properties })
      await whenPaused(task)
    } catch (failure) {
      console.error('[TransRecord] pausing after a capture failure failed:', failure)
      if (task.taskStatus.value === 'running') {
        task.moveTo('paused')
        options.connection.close(REASON)
      }
    }
    options.notices.fail(t('transRecord.audioInitFailed'))
  }
}
