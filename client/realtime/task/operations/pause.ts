/**
 * Pausing: the service is asked, answers, and closes the connection itself; only the close completes
 * the pause. If it stays silent, the pause is completed here after a few seconds.
 */
import { parse } from 'valibot'
import { taskResponse } from '@shared/service/liveSocket'
import { isSameId } from '@/core/account'
import { t } from '@/locales'
import { taskError, TransError, TransErrorType } from '../../notices/transError'
import { WsAction } from '@shared/service/socketActions'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'
import { keywordAssistantPort as keywords } from '../ports'
import { answerTo, createPhaseLimit } from '../status'
import type { PauseTaskOptions } from '../types'

const PAUSE_TIMEOUT_MS = 5000
/**
 * As a pause reason this value changes two steps of `pause`: a pending phone start is not aborted,
 * and the keywords are suspended instead of their interaction being ended.
 */
const SOURCE_SWITCH = 'ios_audio_source_switch'

export function createPause(
  { session, connection, sound, speech, ending }: TaskParts,
  cancelAutoReconnect: () => void,
) {
  const { task } = session
  const limit = createPhaseLimit(task, session.timers)

  // Does nothing if the task has left 'pausing' when the 5000 ms are over, so a pause completed or
  // replaced meanwhile is not overwritten.
  function startPauseTimeout(): void {
    limit.set(PAUSE_TIMEOUT_MS, () => {
      if (task.taskStatus.value !== 'pausing') return
      console.warn('[TransRecord] the service did not complete the pause')
      connection.reportTaskPauseReason('pause_request_timeout')
      sound.loss.noteUnconfirmed()
      task.moveTo('paused')
    })
  }

  async function pauseOnPhone(): Promise<true> {
    task.moveTo('pausing')
    startPauseTimeout()
    try {
      await phone.pause()
    } catch (error) {
      // The status may have changed during the await, for example to 'paused' through the
      // service's answer. Only a task still 'pausing' goes back to 'running'.
      if (task.taskStatus.value === 'pausing') task.moveTo('running')
      throw error
    }
    return true
  }

  // With no connection, neither an answer nor a close can be waited for, so the task skips
  // 'pausing' and needs no time limit.
  function pauseWithoutConnection(): true {
    console.warn('[TransRecord] pausing without a connection')
    sound.evidence.end('pause_without_websocket')
    task.moveTo('paused')
    return true
  }

  // The status is judged only after the await, during which it can change. Reconnection and outage
  // are ended before that, so even a pause that is then refused has stopped them.
  async function pause(request: PauseTaskOptions): Promise<true> {
    if (request.reason !== SOURCE_SWITCH) await phone.abortPendingStart()
    cancelAutoReconnect()
    sound.loss.endOutage()
    const answer = answerTo('pause', task.taskStatus.value)
    if (answer !== 'go' && answer !== 'done') throw taskError(TransErrorType.STATE_ERROR, answer)
    if (request.reason === SOURCE_SWITCH) keywords.suspend()
    else keywords.endInteraction()
    if (answer === 'done') return true
    if (request.reason) connection.reportTaskPauseReason(request.reason, request.properties)
    if (phone.isActive()) return await pauseOnPhone()
    if (!connection.isConnected()) return pauseWithoutConnection()

    // What was said just before the press still leaves.
    sound.uplink.flushShort()
    // A request that could not be sent takes this step back: 'pausing' becomes 'running' again,
    // and the caller gets a network error.
    task.moveTo('pausing')
    if (!connection.socket.send(WsAction.PAUSE)) {
      task.moveTo('running')
      throw taskError(TransErrorType.NETWORK_ERROR, 'transRecord.pauseTaskFailed')
    }
    startPauseTimeout()
    return true
  }

  return {
    async pauseTransTask(request: PauseTaskOptions = {}): Promise<true> {
      try {
        return await pause(request)
      } catch (error) {
        if (error instanceof TransError) throw error
        console.error('[TransRecord] pause failed:', error instanceof Error ? error.stack : typeof error)
        throw taskError(TransErrorType.UNKNOWN_ERROR, 'transRecord.pauseTaskFailed')
      }
    },
    // Answers for another task, or outside 'pausing', are dropped: one that comes after the time
    // limit finds 'paused' and changes nothing. Any status but 'paused' ends the task instead of
    // letting it run on.
    handlePauseResponse(data: unknown): void {
      const { taskId, status } = parse(taskResponse, data)
      if (taskId === null || !isSameId(taskId, task.currentTaskId.value)) return
      if (task.taskStatus.value !== 'pausing') return
      if (status !== 'paused') {
        ending.handleError(t('transRecord.pauseFailedInvalidState'))
        connection.close('pause_failed_invalid_state')
        return
      }
      sound.evidence.end('pause')
      sound.capture.pause()
      speech.pauseAll()
      // For a phone's capture the answer itself completes the pause. Otherwise the task stays
      // 'pausing', and the limit is set again for the wait until the close.
      if (phone.isActive()) task.moveTo('paused')
      else startPauseTimeout()
    },
    startPauseTimeout,
    clearPauseTimeout: limit.clear,
  }
}
