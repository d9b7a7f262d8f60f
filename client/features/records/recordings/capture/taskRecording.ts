/** The recording of the live task: its capture, the notice when that fails, and its end. */
import { ref } from 'vue'
import { usePersistentToast } from '@/kit'
import { t } from '@/locales'
import { taskNotifications } from '@/realtime/notices'
import type { RecordingTaskState, TaskId } from '@/realtime/task'
import { steadyTimers } from '@/core/timers'
import { coreTransWorkerTransport } from '@/realtime/line'
import { recordingStorageBridge } from '../bridge/bridge'
import { logLifecycle, warnOnly } from '../bridge/log'
import { isSameScope } from '../bridge/scope'
import type { RecordingOwner } from '../library/owner'
import { createLocalRecordingCapture, recordedTaskKey } from './capture'

const DISK_TOAST = 'recording-disk-full'

export function createTaskRecording(owner: RecordingOwner) {
  const libraryRevision = ref(0)
  const diskNotice = usePersistentToast()
  const incompleteTasks = new Set<string | null>()
  let currentTaskKey: string | null = null

  /** Judged by the task, not by its phase: a recording lasts through reconnections. */
  function announceLoss(error: unknown, state: RecordingTaskState): void {
    warnOnly('recording the task')(error)
    const key = recordedTaskKey(state)
    incompleteTasks.add(key)
    if (key !== currentTaskKey) return
    const message = t('settingsStorage.recordingFailed')
    taskNotifications.notify({ key: 'recording-failed', type: 'warning', message })
  }

  /** Stands until there is room again: most of the meeting may still be saved. */
  function showDiskFull(isFull: boolean): void {
    const close = (): void => diskNotice.close(DISK_TOAST)
    if (isFull) diskNotice.show(DISK_TOAST, t('recordings.lowSpace'), t('common.understood'), close)
    else close()
  }

  const capture = createLocalRecordingCapture({
    findBridge: recordingStorageBridge,
    startCopy: (onFrame, onError) => coreTransWorkerTransport.startRecordingCopy(onFrame, onError),
    // A window behind the meeting's is hidden, and its own timers would tick once a minute.
    timers: steadyTimers,
    log: logLifecycle,
    onLoss: announceLoss,
    isIncomplete: (state) => incompleteTasks.has(recordedTaskKey(state)),
    onDiskFull: showDiskFull,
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
    const isIncomplete = incompleteTasks.delete(recordedTaskKey({ scope: library.scope, taskId }))
    await library.bridge
      .taskEnded(library.scope, Number(taskId), isIncomplete)
      .catch(warnOnly('marking the task ended'))
    if (library.isCurrent()) libraryRevision.value += 1
  }

  return { capture, libraryRevision, follow, complete }
}
