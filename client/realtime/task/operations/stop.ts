/**
 * Ending a task: over the socket when the service confirms it in time, else by a plain request. A stop
 * that fails both ways leaves the task paused. When the service can't be reached, it hears of the end later.
 * So it does when a task ends without its person, because the sign-in is gone, or the page.
 */
import { useEventListener } from '@vueuse/core'
import { watch } from 'vue'
import * as v from 'valibot'
import { fieldsOf } from '@shared/util/record'
import { stopOptions, stopTask } from '@shared/service/task'
import { awaitDeferredSetup } from '@/core/deferredSetup'
import { createUnsentEnds, unsentEnd } from '@/core/ending'
import { eventBus, type WebsocketClosePayload } from '@/core/events'
import { callService, describeFailure, hasLeftOrganisation } from '@/core/http'
import { taskError, TransError, TransErrorType } from '../../notices/transError'
import { WsAction } from '@shared/service/socketActions'
import type { TaskObserver } from '../diagnostics/observedOperations'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'
import { keywordAssistantPort as keywords, recordsPort as records } from '../ports'
import type { StopTaskOptions, TaskId } from '../types'
import type { EndedTask } from './taskEvents'

const STOP_RESPONSE_TIMEOUT_MS = 8000
const STOP_CLOSE_TIMEOUT_MS = 20_000
const LONG_NOTICE = { duration: 10_000, showClose: true }

const unsentTaskEnd = v.object({
  ...unsentEnd.entries,
  stop: v.optional(stopOptions),
  isPageClosed: v.optional(v.boolean()),
})
type UnsentTaskEnd = v.InferOutput<typeof unsentTaskEnd>

const stopFailed = (type: TransErrorType) => taskError(type, 'transRecord.stopTaskFailed')

/**
 * A stop over the socket counts only when the service has confirmed it and has then closed the
 * connection. Everything else fails the wait, and the stop goes another way.
 */
function createWsStopController({ session, connection, sound, speech }: TaskParts) {
  const { timers, task } = session
  let pending: { responseReceived: boolean; settle: (error?: Error) => void } | null = null
  let cancelTimer: (() => void) | null = null

  const settle = (error?: Error): void => pending?.settle(error)
  const giveUp = (): void => settle(stopFailed(TransErrorType.NETWORK_ERROR))

  function onSocketClose({ event, role }: WebsocketClosePayload): void {
    if (role && role !== 'core-trans') return
    if (pending?.responseReceived) return settle()
    const closed = `WebSocket closed before stop response: ${event.code} ${event.reason}`.trimEnd()
    settle(new TransError(TransErrorType.NETWORK_ERROR, closed))
  }

  // Whoever still waits is released when the task ends in another way, so that nothing stays blocked.
  watch(task.taskStatus, () => settle(stopFailed(TransErrorType.STATE_ERROR)), { flush: 'sync' })

  return {
    /** By another word of the service than its confirmation. */
    resolvePendingWsStopRequest: (): void => settle(),
    rejectPendingWsStopRequest: settle,
    waitForWsStopCompletion(stop?: StopTaskOptions): Promise<void> {
      return new Promise((resolve, reject) => {
        cancelTimer = timers.after(STOP_RESPONSE_TIMEOUT_MS, giveUp)
        eventBus.on('websocket:close', onSocketClose)
        pending = {
          responseReceived: false,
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
      if (!pending || pending.responseReceived) return
      if (fieldsOf(data).status !== 'idle') return settle(stopFailed(TransErrorType.STATE_ERROR))
      pending.responseReceived = true
      cancelTimer?.()
      sound.capture.stop()
      speech.pauseAll()
      cancelTimer = timers.after(STOP_CLOSE_TIMEOUT_MS, giveUp)
    },
  }
}

export type WsStopController = ReturnType<typeof createWsStopController>

export function createStop(parts: TaskParts, observer: TaskObserver, cancelAutoReconnect: () => void) {
  const { session, choice, connection, sound, speech, results, ending } = parts
  const { task, account, workspace, notices } = session
  const wsStop = createWsStopController(parts)
  let running: { isCurrent: () => boolean; done: Promise<void> } | null = null

  const stage = (name: string): void => observer.stage('stop', name)

  const unsentEnds = createUnsentEnds({
    storageKey: 'rovuze_unsent_task_ends',
    schema: unsentTaskEnd,
    identity: account.identity,
    delayed: task.delayedEnds,
    tellService: ({ id, stop }, request) =>
      callService(stopTask, { path: { id }, body: stop }, { showError: false, ...request }),
    async isOver({ id, accountId }, refusal) {
      if (hasLeftOrganisation(refusal)) {
        // Who was removed may neither resume nor end the task on the screen, and would be stuck with it.
        const isStuck = task.currentTaskId.value === id
        // Its end would else lead them back into that organisation.
        if (isStuck) workspace.releaseTaskAccountContext()
        return isStuck
      }
      const { businessCode, status = businessCode } = describeFailure(refusal)
      if (status === 401 || status === 403) return false
      // Of a page that has just been loaded, the records may not be there yet.
      await awaitDeferredSetup()
      return await records.hasEnded(id, accountId)
    },
    onSent({ id, accountId, isPageClosed }) {
      if (task.currentTaskId.value === id) return finish({ ...ending.events.describe(id), accountId }, false)
      ending.events.refresh()
      // Else whoever loads the page anew finds it empty, and takes the text for lost.
      if (isPageClosed) notices.show(notices.text('transRecord.endedWithPage'), 'info', LONG_NOTICE)
    },
    onRefused({ id }, refusal) {
      // Of a task that isn't here any more, nothing is left to try again.
      if (task.currentTaskId.value !== id) return
      notices.fail(describeFailure(refusal).responseMessage || notices.text('transRecord.stopTaskFailed'))
    },
  })

  ending.setSendEnd((id, accountId) => {
    void unsentEnds.send({ id, accountId, identity: account.identity(), endedAt: Date.now() })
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
      await wsStop.waitForWsStopCompletion(options)
      return true
    } catch (error) {
      console.warn('[TransRecord] the socket did not confirm the stop:', error)
      sound.loss.noteUnconfirmed()
      return false
    }
  }

  async function stopByRequest(end: UnsentTaskEnd): Promise<void> {
    sound.capture.stop()
    speech.pauseAll()
    connection.close('force_stop_rest_fallback')
    stage('rest_stop')
    await unsentEnds.tellService(end)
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

  /** Rejects unless the service has heard of it. */
  async function tellService(end: UnsentTaskEnd, owns: () => boolean): Promise<void> {
    stage('speaker_edits')
    await results.speakers.waitForRealtimeSpeakerOperations()
    stage('stop_response')
    if (owns() && (await stopOnSocket(end.stop))) return
    // The service or a sign-out may end the task first; then there is nothing left to do here.
    if (!owns()) throw stopFailed(TransErrorType.STATE_ERROR)
    await stopByRequest(end)
  }

  async function stop(id: TaskId, options?: StopTaskOptions): Promise<void> {
    const ended = ending.events.describe(id)
    const end: UnsentTaskEnd = {
      id,
      stop: options,
      accountId: workspace.accountId(),
      identity: account.identity(),
      endedAt: Date.now(),
    }
    const finishesBroadcast = phone.isActive() && phone.isBroadcasting()
    // What was said just before the press still leaves.
    sound.uplink.flushShort()
    task.moveTo('stopping')
    const owns = task.holdPhase()
    const telling = tellService(end, owns)
    void unsentEnds.send(end, telling)
    try {
      await telling
    } catch (error) {
      if (!owns()) return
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

  /**
   * For a task that is cut off. Only a presentation can be taken up again: any other is over, and until the service
   * hears of it from its owner, the record counts as one of a meeting that goes on. Answers whose end is kept by that.
   */
  function keepCutOffEnd(identity: string | null, isPageClosed = false): TaskId | null {
    const id = task.currentTaskId.value
    if (id === null || choice.selection.speechShareModeEnabled.value || unsentEnds.has(id)) return null
    unsentEnds.keep({ id, accountId: workspace.accountId(), identity, endedAt: Date.now(), isPageClosed })
    return id
  }

  let leftTask: TaskId | null = null
  /** The page is closed, or loaded anew. */
  function leavePage(): void {
    // The phone itself carries that one on.
    leftTask = phone.isActive() ? null : keepCutOffEnd(account.identity(), true)
  }
  /** The browser had only put the page aside. An end that the person had asked for before still holds. */
  function comeBack(): void {
    if (task.currentTaskId.value === leftTask) unsentEnds.withdraw(leftTask)
  }
  useEventListener('pagehide', leavePage)
  useEventListener('pageshow', comeBack)

  return {
    stopTransTask,
    wsStop,
    unsentEnds,
    keepCutOffEnd,
    handleStopResponse(data: unknown): void {
      if (fieldsOf(data).status === 'idle') stage('ws_close')
      wsStop.handleStopResponse(data)
    },
  }
}
