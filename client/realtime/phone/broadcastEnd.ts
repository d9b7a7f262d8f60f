/** The user can end the broadcast from anywhere in the system. The task that lived on it ends, too. */
import { watch } from 'vue'
import { iosBroadcastActive, useAudioStreamStore } from '@/audio'
import { t } from '@/locales'
import { taskNotifications } from '../notices/noticeToast'
import { useTransRecordStore } from '../task/store'
import { clearIosRealtimeSession } from './extension'
import { attempt } from './failures'
import { type InternalAudio, notRunning } from './internalAudio'

async function endTask(internalAudio: InternalAudio): Promise<void> {
  const task = useTransRecordStore()
  const isUnderWay = task.taskStatus === 'starting' || task.taskStatus === 'resuming'
  if (isUnderWay && !internalAudio.isSessionOpen()) {
    // Else the next try would go on with the microphone, which nobody asked for.
    const isByItself = task.isAutoReconnecting || task.isDrainingReconnecting
    if (isByItself) task.abortAutoReconnect()
    // The start or resume fails by itself: it tells the user why, and leaves the task paused or idle.
    internalAudio.giveUpWaiting(notRunning())
    if (isByItself) await internalAudio.rollBack()
    return
  }

  internalAudio.setActive(false)
  internalAudio.giveUpWaiting(notRunning())
  task.clearPauseTimeout()
  useAudioStreamStore().stopRecording()
  task.interruptAllTts()
  await clearIosRealtimeSession()
  if (task.currentTaskId === null || task.taskStatus === 'idle' || task.taskStatus === 'stopping') return
  try {
    await task.stopTransTask()
  } catch (error) {
    console.error('[TransRecord] the task without its broadcast could not be ended:', error)
    const message = t('transRecord.stopTaskFailed')
    taskNotifications.notify({ key: 'task-error', message, type: 'error', terminal: true })
  }
}

export function watchBroadcastEnd(internalAudio: InternalAudio): () => void {
  return watch(
    iosBroadcastActive,
    (isBroadcasting) => {
      if (isBroadcasting || !internalAudio.isActive()) return
      void attempt('following the end of the broadcast', () => endTask(internalAudio))
    },
    { flush: 'sync' },
  )
}
