/** Moves a live task between the phone's own sound and the microphone, and back when that fails. */
import { watch } from 'vue'
import {
  IosAppAudioBroadcastCancelledError,
  iosBroadcastActive,
  runObservedAudioOperation,
  useAudioStreamStore,
  type AudioOperationRecord,
  phoneAudioPort,
} from '@/audio'
import { isIosApp } from '@/core/platform'
import { t, type MessageKey } from '@/locales'
import { taskError, TransErrorType, userMessage } from '../notices/transError'
import type { TaskStatus } from '../task/status'
import { useTransRecordStore } from '../task/store'
import { clearIosRealtimeSession } from './extension'
import type { InternalAudio } from './internalAudio'

/**
 * Applies to each wait for a status, so a switch with both a pause and a resume can take longer.
 */
const STATUS_LIMIT_MS = 15_000

type Target = 'internal' | 'microphone'
type Task = ReturnType<typeof useTransRecordStore>

/** Fails when the task ends first, or takes too long. */
async function waitForStatus(task: Task, wanted: TaskStatus, failure: MessageKey): Promise<void> {
  if (task.taskStatus === wanted) return
  let stopWatching = (): void => {}
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    // The status can change before or after the timer fires. Whichever settles the promise first
    // wins, and later calls to `resolve` or `reject` have no effect.
    await new Promise<void>((resolve, reject) => {
      const fail = (): void => reject(taskError(TransErrorType.STATE_ERROR, failure))
      timer = setTimeout(fail, STATUS_LIMIT_MS)
      // The synchronous flush makes the watcher see each change as it happens, so a status held
      // only briefly isn't missed.
      stopWatching = watch(
        () => task.taskStatus,
        (status) => {
          if (status === wanted) resolve()
          if (status === 'idle') fail()
        },
        { flush: 'sync' },
      )
    })
  } finally {
    stopWatching()
    clearTimeout(timer)
  }
}

/**
 * The return of the call isn't taken as proof; the resume counts once the status is `running`.
 */
async function resume(task: Task, reason: string): Promise<void> {
  await task.resumeTransTask('preserve', 'task_resume', reason)
  await waitForStatus(task, 'running', 'transRecord.resumeTaskFailed')
}

/**
 * `isSwitching` lives in this closure, so the guard against overlapping switches holds only among
 * calls to the same returned function.
 */
export function createSourceSwitch(internalAudio: InternalAudio) {
  let isSwitching = false

  // Speech playback is interrupted only after the source has changed. `takeBackAll` resumes it on
  // both panels if the switch is undone.
  async function useInternalAudio(task: Task): Promise<void> {
    await useAudioStreamStore().toggleSystem(true)
    task.interruptAllTts()
  }

  async function useMicrophone(deviceId: string | null, record?: AudioOperationRecord): Promise<void> {
    // Comes first so that the end of the broadcast, which is waited for next, isn't taken as the
    // loss of a session the task still needs.
    internalAudio.setActive(false)
    await phoneAudioPort.finishIosBroadcast(t('audioSource.microphoneEnabled'), { waitForFinish: true })
    await useAudioStreamStore().toggleSystem(false, {
      diagnosticContext: record,
      manageIosBroadcast: false,
      restoreMicrophone: true,
      microphoneDeviceId: deviceId,
    })
    await clearIosRealtimeSession()
  }

  // `target` is where the failed switch was heading, so the way back leads to the other source.
  async function takeBack(target: Target, microphoneDeviceId: string | null): Promise<void> {
    if (target === 'internal') {
      return await internalAudio.restoreMicrophone({ restoreMicrophone: true, microphoneDeviceId })
    }
    if (!iosBroadcastActive.value) await phoneAudioPort.startIosBroadcast()
    await useAudioStreamStore().toggleSystem(true)
    internalAudio.setActive(true)
  }

  /** Nothing was changed yet, or there is nothing to go back to. */
  const isFinal = (target: Target, error: unknown): boolean =>
    target === 'internal'
      ? error instanceof IosAppAudioBroadcastCancelledError && error.keptMicrophone
      : !iosBroadcastActive.value

  async function switchSource(
    target: Target,
    requestedId: string | null,
    record?: AudioOperationRecord,
  ): Promise<void> {
    const task = useTransRecordStore()
    // Remembered before anything changes. The rollback compares against these to tell whether the
    // same task is still there and was running.
    const { taskStatus, currentTaskId } = task
    const isSettled = taskStatus === 'running' || taskStatus === 'paused'
    // A task that is idle or still resuming can't be switched, and neither can one whose switch is
    // waiting for the user.
    if (!isIosApp() || !isSettled || isSwitching) {
      throw taskError(TransErrorType.STATE_ERROR, 'transRecord.operationTooFast')
    }
    const wasRunning = taskStatus === 'running'
    const previousId = useAudioStreamStore().getAudioState.currentMicrophoneId
    const report = (step: 'begin' | 'end' | 'failed'): void =>
      void phoneAudioPort.reportIosAudioSnapshot(`source_${step}`, {
        target,
        requestedId,
        internalActive: iosBroadcastActive.value,
      })

    async function takeBackAll(failure: unknown): Promise<void> {
      try {
        await takeBack(target, previousId)
        const isInterrupted = wasRunning && task.taskStatus !== 'running'
        // Resumes only what the switch interrupted. A task that was paused before stays paused,
        // and one that has ended or been replaced is left alone.
        if (isInterrupted && currentTaskId !== null && task.currentTaskId === currentTaskId) {
          await waitForStatus(task, 'paused', 'transRecord.pauseTaskFailed')
          await resume(task, 'native_source_rollback')
        }
        for (const panel of [0, 1] as const) task.getTtsSound(panel).resumeTtsPlayback()
      } catch (error) {
        console.error('[TransRecord] the sound source could not be taken back:', error)
        // This error carries both reasons and takes the place of the original one, because the
        // `throw error` in the outer `catch` is then not reached.
        throw taskError(TransErrorType.UNKNOWN_ERROR, 'uiText.audioSourceRollbackFailed', {
          reason: userMessage(failure),
          rollbackReason: userMessage(error),
        })
      }
    }

    // No `await` lies between the check and this line, so a second call can't slip in between.
    isSwitching = true
    report('begin')
    try {
      // The broadcast comes before the pause because the user has to confirm it. Until then the
      // task runs on with the microphone, and a cancelled picker leaves it untouched.
      if (target === 'internal') await phoneAudioPort.startIosBroadcast()
      if (wasRunning) {
        await task.pauseTransTask({ reason: 'ios_audio_source_switch' })
        await waitForStatus(task, 'paused', 'transRecord.pauseTaskFailed')
      }
      if (target === 'internal') await useInternalAudio(task)
      else await useMicrophone(requestedId, record)
      if (wasRunning) await resume(task, 'native_source_switch')
      report('end')
    } catch (error) {
      report('failed')
      // The original error is thrown even after a successful way back, so the caller still learns
      // that the switch failed.
      if (!isFinal(target, error)) await takeBackAll(error)
      throw error
    } finally {
      isSwitching = false
    }
  }

  return (target: Target, microphoneDeviceId: string | null = null): Promise<void> =>
    runObservedAudioOperation(
      target === 'internal' ? 'select_internal' : 'internal_to_microphone',
      () => ({
        ...useAudioStreamStore().audioObservationState(),
        task: useTransRecordStore().taskStatus,
      }),
      (record) => switchSource(target, microphoneDeviceId, record),
    )
}
