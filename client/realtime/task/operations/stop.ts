/**
 * Ending a task: over the socket when the service confirms it in time, else by a plain request. A stop
 * that fails both ways leaves the task paused. When the service can't be reached, it hears of the end later.
 */
import { watch } from 'vue'
import { fieldsOf } from '@shared/util/record'
import { stopTask } from '@shared/service/task'
import { eventBus, type WebsocketClosePayload } from '@/core/events'
import { callService } from '@/core/http'
import { taskError, TransError, TransErrorType, userMessage } from '../../notices/transError'
import { WsAction } from '../../socket/protocol'
import type { TaskObserver } from '../diagnostics/observedOperations'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'
import { keywordAssistantPort as keywords } from '../ports'
import type { StopTaskOptions, TaskId } from '../types'
import type { EndedTask } from './taskEvents'
import { createUnsentEnd, isFinalAnswer, type UnsentTaskEnd } from './unsentEnd'

const RESPONSE_LIMIT_MS = 8000
const CLOSE_LIMIT_MS = 20_000
const LONG_NOTICE = { duration: 10_000, showClose: true }

const stopFailed = (type: TransErrorType) => taskError(type, 'transRecord.stopTaskFailed')

/**
 * A stop over the socket counts only when the service has confirmed it and has then closed the
 * connection. Everything else fails the wait, and the stop goes another way.
 */
function createStopConfirmation({ session, connection, sound, speech }: TaskParts) {
  const { timers, task } = session
  let pending: { hasResponse: boolean; settle: (error?: Error) => void } | null = null
  let cancelTimer: (() => void) | null = null

  const settle = (error?: Error): void => pending?.settle(error)
  const giveUp = (): void => settle(stopFailed(TransErrorType.NETWORK_ERROR))

  function onSocketClose({ event, role }: WebsocketClosePayload): void {
    if (role && role !== 'core-trans') return
    if (pending?.hasResponse) return settle()
    const closed = `WebSocket closed before stop response: ${event.code} ${event.reason}`.trimEnd()
    settle(new TransError(TransErrorType.NETWORK_ERROR, closed))
  }

  // Whoever still waits is released when the task ends in another way, so that nothing stays blocked.
  watch(task.taskStatus, () => settle(stopFailed(TransErrorType.STATE_ERROR)), { flush: 'sync' })

  return {
    settle,
    ask(stop?: StopTaskOptions): Promise<void> {
      return new Promise((resolve, reject) => {
        cancelTimer = timers.after(RESPONSE_LIMIT_MS, giveUp)
        eventBus.on('websocket:close', onSocketClose)
        pending = {
          hasResponse: false,
          settle(error) {
            pending = null
            cancelTimer?.()
            eventBus.off('websocket:close', onSocketClose)
            if (error) reject(error)
            else resolve()
          },
        }
        if (!connection.socket.send(WsAction.STOP, stop)) giveUp()
      })
    },
    handleStopResponse(data: unknown): void {
      if (!pending || pending.hasResponse) return
      if (fieldsOf(data).status !== 'idle') return settle(stopFailed(TransErrorType.STATE_ERROR))
      pending.hasResponse = true
      cancelTimer?.()
      sound.capture.stop()
      speech.pauseAll()
      cancelTimer = timers.after(CLOSE_LIMIT_MS, giveUp)
    },
  }
}

export type StopConfirmation = ReturnType<typeof createStopConfirmation>

export function createStop(parts: TaskParts, observer: TaskObserver, cancelAutoReconnect: () => void) {
  const { session, connection, sound, speech, results, ending } = parts
  const { task, account, workspace, notices } = session
  const confirmation = createStopConfirmation(parts)
  let running: { isCurrent: () => boolean; done: Promise<void> } | null = null

  const stage = (name: string): void => observer.stage('stop', name)

  /** Else whoever loads the page anew finds it empty, and takes the text for lost. */
  function tellOfClosedPage({ cutOffBy }: UnsentTaskEnd): void {
    if (cutOffBy === 'page') notices.show(notices.text('transRecord.endedWithPage'), 'info', LONG_NOTICE)
  }

  const unsentEnd = createUnsentEnd({
    timers: session.timers,
    end: task.unsentEnd,
    identity: account.identity,
    stopOnService: ({ id, stop, accountId }) =>
      callService(
        stopTask,
        { path: { id }, body: stop },
        { showError: false, accountContextSnapshot: accountId },
      ),
    onSent(end) {
      if (task.currentTaskId.value === end.id) return finish(ending.events.describe(end.id), false)
      ending.events.refresh()
      tellOfClosedPage(end)
    },
    onRefused(end, error) {
      // Of a task that isn't here any more, nothing is left to try again.
      if (task.currentTaskId.value === end.id) notices.fail(userMessage(error, 'transRecord.stopTaskFailed'))
      else tellOfClosedPage(end)
    },
  })

  /** No task is known yet; a start that is under way gives up. */
  function stopLocally(): void {
    // A `start` that is out already makes a task, whose id will never be heard here.
    if (task.taskStatus.value === 'starting' && connection.isConnected())
      connection.socket.send(WsAction.STOP)
    phone.forget()
    ending.endTask()
    connection.close('stopped_before_start')
  }

  async function stopOnSocket(options?: StopTaskOptions): Promise<boolean> {
    if (phone.isActive()) return await phone.stop(options)
    if (!connection.isConnected()) return false
    try {
      await confirmation.ask(options)
      return true
    } catch (error) {
      console.warn('[TransRecord] the socket did not confirm the stop:', error)
      sound.loss.noteUnconfirmed()
      return false
    }
  }

  async function stopByRequest(id: TaskId, options?: StopTaskOptions): Promise<void> {
    sound.capture.stop()
    speech.pauseAll()
    connection.close('force_stop_rest_fallback')
    workspace.enterTaskWorkspace()
    stage('rest_stop')
    await callService(stopTask, { path: { id }, body: options })
  }

  function finish(ended: EndedTask, finishesBroadcast: boolean): void {
    workspace.enterTaskWorkspace()
    stage('local_cleanup')
    phone.forget()
    ending.events.completed(ended)
    sound.evidence.endPageObservation('stop')
    ending.endTask()
    ending.events.ended(ended)
    if (finishesBroadcast) void phone.finishBroadcast('transRecord.translationStopped')
  }

  async function stop(id: TaskId, options?: StopTaskOptions): Promise<void> {
    const ended = ending.events.describe(id)
    const end: UnsentTaskEnd = {
      id,
      stop: options,
      accountId: workspace.accountId(),
      identity: account.identity(),
    }
    const finishesBroadcast = phone.isActive() && phone.isBroadcasting()
    // What was said just before the press still leaves.
    sound.uplink.flushShort()
    // For a window that is closed before the service has answered.
    unsentEnd.prepare(end)
    task.moveTo('stopping')
    // The service or a sign-out may end the task first; then there is nothing left to do here.
    const owns = task.holdPhase()
    try {
      stage('speaker_edits')
      await results.speakers.waitForRealtimeSpeakerOperations()
      if (!owns()) return
      stage('stop_response')
      const isConfirmed = await stopOnSocket(options)
      if (!owns()) return
      if (!isConfirmed) await stopByRequest(id, options)
    } catch (error) {
      if (!owns()) return
      if (isFinalAnswer(error)) unsentEnd.withdraw(id)
      else unsentEnd.keep(end)
      task.moveTo('paused')
      throw error
    }
    if (owns()) finish(ended, finishesBroadcast)
  }

  async function begin(options?: StopTaskOptions): Promise<void> {
    await phone.abortPendingStart()
    keywords.endInteraction()
    cancelAutoReconnect()
    sound.loss.endOutage()
    const taskId = task.currentTaskId.value
    if (taskId === null) stopLocally()
    else await stop(taskId, options)
  }

  /** A second stop joins the first. */
  async function stopTransTask(options?: StopTaskOptions): Promise<void> {
    if (running?.isCurrent()) return await running.done
    const taskId = task.currentTaskId.value
    const own = { isCurrent: () => task.currentTaskId.value === taskId, done: begin(options) }
    running = own
    try {
      await own.done
    } finally {
      if (running === own) running = null
    }
  }

  return {
    stopTransTask,
    stopConfirmation: confirmation,
    unsentEnd,
    handleStopResponse(data: unknown): void {
      if (fieldsOf(data).status === 'idle') stage('ws_close')
      confirmation.handleStopResponse(data)
    },
  }
}
