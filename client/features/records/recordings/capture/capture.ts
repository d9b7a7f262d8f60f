/** Turns the states of the task into recording sessions, one at a time. */
import type { RecordingScope } from '@shared/desktop/recordings'
import type { RecordingTaskState } from '@/realtime/task'
import type { Timers } from '@shared/util/timers'
import type { FindBridge, RecordingStorageBridge } from '../bridge/types'
import type { SessionEnd } from './recording'
import { type RecordingCaptureSession, openCaptureSession, type PcmSource } from './session'

export interface CaptureOptions {
  findBridge: FindBridge
  startCopy: PcmSource
  timers: Timers
  log(operation: string, code: string): void
  /** Sound of the task is lost. */
  onLoss(error: unknown, state: RecordingTaskState): void
  isIncomplete(state: RecordingTaskState): boolean
  onDiskFull(isFull: boolean): void
  onLibraryChanged(scope: RecordingScope): void
}

/**
 * Region "eu", user 5 and task 7 give "eu:5:7". The same task id under another user or region is
 * therefore another recording.
 */
export const recordedTaskKey = ({
  scope,
  taskId,
}: Pick<RecordingTaskState, 'scope' | 'taskId'>): string | null =>
  scope && taskId !== null ? `${scope.region}:${scope.userId}:${taskId}` : null

export function createLocalRecordingCapture(options: CaptureOptions) {
  // Shared by all sessions, so one that is still closing and the one after it count against the
  // same limit.
  const pending = { count: 0 }
  let current: { key: string | null; session: RecordingCaptureSession } | null = null
  let previous: SessionEnd = { work: Promise.resolve(), bounded: Promise.resolve() }

  function findBridge(state: RecordingTaskState): RecordingStorageBridge | null {
    try {
      // A lookup that throws counts as lost sound. One that returns null just leaves the task
      // unrecorded.
      return options.findBridge()
    } catch {
      options.log('begin', 'recording:client:bridge_lookup_failed')
      options.onLoss(undefined, state)
      return null
    }
  }

  function open(state: RecordingTaskState): void {
    const { scope, taskId, metadata } = state
    if (!scope || taskId === null) return
    const bridge = findBridge(state)
    if (!bridge) return
    // An id that came with the state is kept. Where the shell doesn't name captures this stays
    // undefined, even if the state had one.
    const operationId = bridge.newCaptureOperation && (metadata.operationId ?? bridge.newCaptureOperation())
    const session = openCaptureSession({
      ...options,
      bridge,
      scope,
      taskId: Number(taskId),
      metadata: { ...metadata, operationId },
      previous,
      pending,
      // Bound to the state that opened the session, so a loss found late is reported for its own
      // task and not for the one running by then.
      onLoss: (error) => options.onLoss(error, state),
      isIncomplete: () => options.isIncomplete(state),
      onLibraryChanged: () => options.onLibraryChanged(scope),
    })
    current = { key: recordedTaskKey(state), session }
  }

  /** Resolves within five seconds and never rejects. */
  function finish(): Promise<void> {
    const session = current?.session
    current = null
    // The next session gets this end as its `previous` and waits for it. Without a session, the
    // last end is returned again, so repeated calls are harmless.
    if (session) previous = session.end()
    return previous.bounded
  }

  function sync(state: RecordingTaskState): void {
    const isCapturing = state.status === 'running' || state.status === 'resuming'
    // Going from resuming to running with the same key keeps the session. For another task the old
    // one is ended without waiting; `finish` clears `current` at once, so the next line can open
    // the new one in the same call.
    if (!isCapturing || current?.key !== recordedTaskKey(state)) void finish()
    if (isCapturing && !current) open(state)
  }

  return {
    sync,
    finish,
    hurry: (): void => current?.session.hurry(),
    /** For frames that don't pass through the worker. */
    push: (frame: Int16Array): void => current?.session.push(frame),
    reconcile: async (): Promise<void> => current?.session.reconcile(),
  }
}
