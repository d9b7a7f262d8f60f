/*
 * Joins the recordings store to the port of the live task, so that capture, completion and clone
 * claims of that task reach the store from here on.
 */
import { connectPort } from '@/core/port'
import { localRecordingsPort } from '@/realtime/task'
import { recordingStorageBridge } from './bridge/bridge'
import { useLocalRecordingsStore } from './store'

/** From now on every task is recorded. Returns the undo. */
export function connectRecordings(): () => void {
  const store = useLocalRecordingsStore()
  return connectPort(localRecordingsPort, {
    bridge: recordingStorageBridge,
    push: store.capture.push,
    finishCapture: store.capture.finish,
    syncCapture: store.syncCapture,
    complete: (taskId, userId) => void store.complete(taskId, userId),
    waitForRecordingHandoff: store.waitForRecordingHandoff,
    claimClone: store.claimClone,
    releaseClone: store.releaseClone,
    // Read at each call, since a plain property would keep the id from the moment of connecting.
    currentId: () => store.currentId,
  })
}
