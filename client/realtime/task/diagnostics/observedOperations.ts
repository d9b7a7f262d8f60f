/** The operations as screens call them: each is followed by the diagnostics of tasks and of the sound source. */
import { runObservedAudioOperation, type AudioOperationRecord, type useAudioStreamStore } from '@/audio'
import { copyRealtimeDiagnosticCause, realtimeObservation, startResumeDiagnostic } from '@/core/diagnostics'
import type { TaskLifecycleObserver } from './lifecycleObserver'
import type { TaskLifecycleStage } from './lifecycleRecord'
import type { WebsocketClient } from '../../line'
import type { TransError } from '../../notices/transError'
import type { TaskState } from '../status'
import type {
  KeywordResumeMode,
  PauseTaskOptions,
  ResumeOperation,
  StartTaskOptions,
  StopTaskOptions,
} from '../types'

type AudioStore = ReturnType<typeof useAudioStreamStore>

/** Follows one resume through its stages. */
export interface ResumeTrace {
  /**
   * The context of the web audio evidence that was begun together with this trace.
   */
  evidence?: number
  mark(stage: string): void
  finish(outcome: string, error?: unknown): void
}

/**
 * What the task's own code needs of the diagnostics. Stages are plain strings here, so that code
 * does not depend on the list of lifecycle stages.
 */
export interface TaskObserver {
  stage(operation: 'start' | 'stop', stage: string): void
  recordError(operation: 'start' | 'stop', error: unknown): void
  beginResume(reason: string): ResumeTrace
  copyCause(from: unknown, to: TransError): void
}

/**
 * The bare operations. Start and resume can take the record of the audio observation that
 * surrounds them; pause and stop get none.
 */
export interface UnobservedOperations {
  startTransTask(options?: StartTaskOptions, record?: AudioOperationRecord): Promise<false | void>
  pauseTransTask(options?: PauseTaskOptions): Promise<true>
  resumeTransTask(
    mode: KeywordResumeMode,
    operation: ResumeOperation,
    reason?: string,
    record?: AudioOperationRecord,
  ): Promise<boolean>
  stopTransTask(options?: StopTaskOptions): Promise<void>
}

export function createTaskObserver(
  task: TaskState,
  audio: AudioStore,
  socket: Pick<WebsocketClient, 'clientConnectionId'>,
  lifecycle: TaskLifecycleObserver,
): TaskObserver {
  // The diagnostic comes before the audio evidence because the evidence is begun with its id,
  // which ties the two together.
  function beginResume(reason: string): ResumeTrace {
    realtimeObservation.ensureResumeAttempt()
    const operation = startResumeDiagnostic(task.currentTaskId.value, task.taskStatus.value, reason)
    const evidence = audio.beginWebAudioResumeEvidence(operation.id, reason)
    return {
      evidence: evidence.context,
      mark: operation.mark,
      // Both traces end with the same outcome, but only the diagnostic gets the error. Status and
      // connection id are read here, so they describe the end of the resume and not its beginning.
      finish(outcome, error) {
        evidence.finish(outcome)
        operation.finish(outcome, error, {
          state_end: task.taskStatus.value,
          connection: socket.clientConnectionId.value,
        })
      },
    }
  }

  return {
    beginResume,
    copyCause: copyRealtimeDiagnosticCause,
    // The cast checks nothing; the lifecycle observer compares the name with its list and ignores
    // one that is not there.
    stage: (operation, name) => lifecycle.stage(operation, name as TaskLifecycleStage),
    recordError: lifecycle.recordError,
  }
}

/**
 * Wraps each operation without changing its result, so screens can call these in place of the bare
 * ones.
 */
export function observeOperations(
  task: TaskState,
  audio: AudioStore,
  lifecycle: TaskLifecycleObserver,
  operations: UnobservedOperations,
) {
  function observed<T>(name: string, run: (record?: AudioOperationRecord) => Promise<T>): Promise<T> {
    // A function and not a snapshot, so each call sees the audio state and task status of its own
    // moment. `task` comes last and wins over a field of that name from the audio side.
    const readState = () => ({ ...audio.audioObservationState(), task: task.taskStatus.value })
    return runObservedAudioOperation(name, readState, run)
  }

  return {
    // The lifecycle observation is the outer one: it must see the status before the operation
    // changes it, and its time then includes the audio observation.
    startTransTask: (options?: StartTaskOptions): Promise<false | void> =>
      lifecycle.observe('start', () =>
        observed('task_start', (record) => operations.startTransTask(options, record)),
      ),
    // Pauses have no lifecycle record, since that observer knows only starts and stops.
    pauseTransTask: (options?: PauseTaskOptions): Promise<true> =>
      observed('task_pause', () => operations.pauseTransTask(options)),
    // `operation` also serves as the name of the audio observation, so resumes with different
    // causes stay apart there. Their stages are followed through `beginResume`, not through the
    // lifecycle observer.
    resumeTransTask: (
      mode: KeywordResumeMode = 'refresh',
      operation: ResumeOperation = 'task_resume',
      reason?: string,
    ): Promise<boolean> =>
      observed(operation, (record) => operations.resumeTransTask(mode, operation, reason, record)),
    // The audio record is not handed on, because a stop takes only its options.
    stopTransTask: (options?: StopTaskOptions): Promise<void> =>
      lifecycle.observe('stop', () => observed('task_stop', () => operations.stopTransTask(options))),
  }
}
