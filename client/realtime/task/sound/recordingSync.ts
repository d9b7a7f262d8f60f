/** Keeps the local recording in step with the task: who is recorded, in which phase, under which name. */
import { watch } from 'vue'
import type { LocalRecordingsPort, RecordingBridge, RecordingScope, RecordingTaskState } from '../ports'
import { ACTIVE_TASK_STATUSES, type TaskState, type TaskStatus } from '../status'
import type { TaskId } from '../types'

export interface RecordingSyncOptions {
  task: TaskState
  scope(): RecordingScope | null
  recordings: Pick<LocalRecordingsPort, 'bridge' | 'syncCapture' | 'finishCapture'>
  /** The task's sound comes from the phone's extension. */
  isAppAudio(): boolean
  workspaceId(): number | string | null
  taskName(taskId: TaskId): string | undefined
}

export interface RecordingSync {
  /** What a phone's extension needs to record the task by itself; null where it can't. */
  describeForPhone(isResuming: boolean): Pick<RecordingTaskState, 'scope' | 'metadata'> | null
  /** From the next change on the recording waits: a resuming task has no sound yet. */
  detach(): void
  attach(): void
  dispose(): void
}

function ignoreFailure(work: Promise<unknown> | undefined, what: string): void {
  work?.catch((error: unknown) => console.warn(`[TransRecord] ${what} failed:`, error))
}

export function createRecordingSync(options: RecordingSyncOptions): RecordingSync {
  const { recordings } = options
  const { taskStatus, currentTaskId, speechGate } = options.task
  let operationId: string | undefined
  let isDetached = false
  let isResuming = true

  /** A lost connection leaves no gap in the recording. Only a phone's own capture ends with every pause. */
  function recordedStatus(): TaskStatus {
    const status = taskStatus.value
    if (status !== 'paused' || speechGate.value !== 'holding') return status
    return recordings.bridge()?.newCaptureOperation ? status : 'resuming'
  }

  const scopeKey = (): string => {
    const scope = options.scope()
    return scope ? `${scope.region}:${scope.userId}` : ''
  }

  function describe(): RecordingTaskState['metadata'] {
    const taskId = currentTaskId.value
    return {
      operationId,
      resuming: isResuming,
      captureSource: options.isAppAudio() ? 'app-audio' : 'microphone',
      workspaceId: options.workspaceId(),
      title: taskId === null ? '' : (options.taskName(taskId) ?? ''),
    }
  }

  function sync(): void {
    recordings.syncCapture({
      scope: options.scope(),
      taskId: isDetached ? null : currentTaskId.value,
      status: recordedStatus(),
      metadata: describe(),
    })
  }

  /** A start that never got a task leaves an operation behind that nobody else will end. */
  function endOperation(lastTaskId: TaskId | null): void {
    if (operationId !== undefined && lastTaskId === null) {
      ignoreFailure(recordings.bridge()?.finish(operationId), 'ending an unused recording')
    }
    operationId = undefined
    isDetached = false
  }

  const stopFollowing = watch(
    [recordedStatus, currentTaskId, scopeKey] as const,
    ([status, taskId, scope], [lastStatus, lastTaskId, lastScope]) => {
      if (status !== lastStatus && status === 'starting') isResuming = false
      if (status !== lastStatus && ['resuming', 'idle', 'paused'].includes(status)) isResuming = true
      if (ACTIVE_TASK_STATUSES.has(status)) {
        const isAnotherTask = lastTaskId !== null && taskId !== null && taskId !== lastTaskId
        if (operationId === undefined || isAnotherTask || scope !== lastScope) {
          operationId = recordings.bridge()?.newCaptureOperation?.()
        }
      } else {
        endOperation(lastTaskId)
      }
      sync()
    },
    { flush: 'sync' },
  )

  let stopListening: (() => void) | undefined
  const stopWatchingBridge = watch(
    () => recordings.bridge(),
    (bridge: RecordingBridge | null) => {
      stopListening?.()
      stopListening = bridge?.onFlushRequested(() => recordings.finishCapture())
      // Storage that arrives in the middle of a task records the rest of it.
      if (!bridge || !ACTIVE_TASK_STATUSES.has(taskStatus.value)) return
      operationId ??= bridge.newCaptureOperation?.()
      sync()
    },
    { immediate: true },
  )

  return {
    describeForPhone(resuming) {
      const scope = options.scope()
      return recordings.bridge() && scope ? { scope, metadata: { ...describe(), resuming } } : null
    },
    detach() {
      isDetached = true
    },
    attach() {
      if (!isDetached) return
      isDetached = false
      sync()
    },
    dispose() {
      stopFollowing()
      stopWatchingBridge()
      stopListening?.()
      ignoreFailure(recordings.finishCapture(), 'ending the recording')
    },
  }
}
