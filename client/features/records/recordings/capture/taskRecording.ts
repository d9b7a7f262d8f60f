/** The recording of the live task: its capture, the notice when that fails, and its end. */
import { ref } from 'vue'
import { t } from '@/locales'
import { taskNotifications } from '@/realtime/notices'
import type { RecordingTaskState, TaskId } from '@/realtime/task'
import { steadyTimers } from '@/core/timers'
import { coreTransWorkerTransport } from '@/realtime/worker'
import { recordingStorageBridge } from '../bridge/bridge'
import { errorMentions, logLifecycle, warnOnly } from '../bridge/log'
import { isSameScope } from '../bridge/scope'
import type { RecordingOwner } from '../library/owner'
import { createLocalRecordingCapture, recordedTaskKey } from './capture'

export function createTaskRecording(owner: RecordingOwner) {
  const libraryRevision = ref(0)
  let currentTaskKey: string | null = null

  /** Judged by the task, not by its phase: a recording lasts through reconnections. */
  function announceFailure(error: unknown, state: RecordingTaskState): void {
    warnOnly('recording the task')(error)
    if (recordedTaskKey(state) !== currentTaskKey) return
    const isDiskFull = errorMentions(error, 'RECORDING_LOW_SPACE')
    const message = t(isDiskFull ? 'recordings.lowSpace' : 'settingsStorage.recordingFailed')
    taskNotifications.notify({ key: 'recording-failed', type: 'warning', message })
  }

  const capture = createLocalRecordingCapture({
    findBridge: recordingStorageBridge,
    startCopy: (onFrame, onError) => coreTransWorkerTransport.startRecordingCopy(onFrame, onError),
    // A window behind the meeting's is hidden, and its own timers would tick once a minute.
    timers: steadyTimers,
    log: logLifecycle,
    onFailure: announceFailure,
    onLibraryChanged(scope) {
      if (isSameScope(scope, owner.scope.value)) libraryRevision.value += 1
    },
  })

  function follow(state: RecordingTaskState): void {
    currentTaskKey = recordedTaskKey(state)
    capture.sync(state)
  }

  /** Only the recording of an ended task is archived, and can be deleted. */
  async function complete(taskId: TaskId | null, userId: number | null): Promise<void> {
    const library = owner.openLibrary()
    if (!taskId || library?.scope.userId !== userId) return
    await capture.finish()
    if (!library.isCurrent()) return
    await library.bridge.taskEnded(library.scope, Number(taskId)).catch(warnOnly('marking the task ended'))
    if (library.isCurrent()) libraryRevision.value += 1
  }

  return { capture, libraryRevision, follow, complete }
}
