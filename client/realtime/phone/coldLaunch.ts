/**
 * A broadcast outlives the application. When the client starts anew, it ends what an earlier life left
 * behind, once and before the first task.
 */
import { sleep } from '@shared/util/time'
import { phoneAudioPort } from '@/audio'
import { useVersionStore } from '@/core/versions'
import { t } from '@/locales'
import { recordsPort } from '../task/ports'
import { useTransRecordStore } from '../task/store'
import { clearIosRealtimeSession } from './extension'
import type { InternalAudio } from './internalAudio'

/** The service needs a moment until the list shows the ended task. */
const SETTLE_MS = 750

export function createColdLaunch(internalAudio: Pick<InternalAudio, 'setActive'>): () => Promise<boolean> {
  let result: boolean | null = null
  let running: Promise<boolean> | null = null

  async function reconcile(): Promise<boolean> {
    try {
      await useVersionStore().initVersionInfo()
    } catch (error) {
      console.warn('[TransRecord] the shell is not known yet, a left broadcast stays:', error)
      return false
    }
    if (!phoneAudioPort.isIosAppAudioCaptureSupported()) return (result = false)
    internalAudio.setActive(false)
    let isEnded: boolean
    try {
      isEnded = await phoneAudioPort.finishIosBroadcast(t('transRecord.translationStopped'), {
        waitForFinish: true,
      })
    } catch (error) {
      // No reason to refuse the new task; the next one tries again.
      console.warn('[TransRecord] a left broadcast did not end:', error)
      return false
    } finally {
      // In any case: a session that nobody sees costs the user's time.
      await clearIosRealtimeSession()
    }
    if (isEnded) await sleep(SETTLE_MS)
    recordsPort.triggerRefresh()
    return (result = isEnded)
  }

  return async function reconcileIosAppAudioColdLaunch() {
    const { currentTaskId, taskStatus } = useTransRecordStore()
    if (currentTaskId !== null || taskStatus !== 'idle') return false
    if (result !== null) return result
    running ??= reconcile().finally(() => {
      running = null
    })
    return await running
  }
}
