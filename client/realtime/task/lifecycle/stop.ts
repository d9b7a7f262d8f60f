/**
 * Ending a task: over the socket when the service confirms it in time, else by a plain request. A stop
 * that fails both ways leaves the task paused. When the service can't be reached, it hears of the end later.
 */
import type { PhoneTaskAudioPort } from '../phone'
import type { KeywordAssistantPort } from '../ports'
import type { TaskCapture } from '../sound/capture'
import type { TaskState } from '../state'
import type { StopTaskOptions, TaskId } from '../types'
import type { TaskWorkspace } from '../account/workspace'
import type { TaskConnection } from './connection'
import type { WsStopController } from './stopConfirmation'
import { isRefusal } from './unsentEnd'

/** What is known of a task when it ends, before everything about it is forgotten. */
export interface EndedTask {
  taskId: TaskId
  accountId: number | string | null
  userId: number | null
  elapsedSeconds: number
  languagePairs: readonly string[]
  model: string
}

export interface StopOptions {
  task: TaskState
  connection: TaskConnection
  confirmation: WsStopController
  sendStop(): void
  /** What was said just before the press still leaves. */
  sendWaitingSound(): void
  noteUnconfirmedSound(): void
  capture: TaskCapture
  pauseSpeech(): void
  phone: PhoneTaskAudioPort
  keywords: Pick<KeywordAssistantPort, 'endInteraction'>
  workspace: TaskWorkspace
  cancelAutoReconnect(): void
  waitForSpeakerEdits(): Promise<void>
  stopOnService(taskId: TaskId, stop?: StopTaskOptions): Promise<unknown>
  stage(name: string): void
  describeTask(taskId: TaskId): EndedTask
  /** For a window that is closed before the service has answered. */
  prepareUnsentEnd(taskId: TaskId, stop?: StopTaskOptions): void
  keepUnsentEnd(taskId: TaskId, stop?: StopTaskOptions): void
  withdrawUnsentEnd(taskId: TaskId): void
  /** To `idle`, with everything that belonged to the task: transcript, queues, clock. */
  endTask(): void
  /** Before anything is forgotten. */
  reportCompleted(ended: EndedTask): void
  /** Tells the rest of the client, which may ask for lists and titles. */
  announceEnd(ended: EndedTask): void
}

export function createStop(options: StopOptions) {
  const { task, connection, confirmation, phone, workspace } = options
  let running: { isCurrent: () => boolean; done: Promise<void> } | null = null

  /** No task is known yet; a start that is under way gives up. */
  function stopLocally(): void {
    // A `start` that is out already makes a task, whose id will never be heard here.
    if (task.taskStatus.value === 'starting' && connection.isConnected()) options.sendStop()
    phone.forget()
    options.endTask()
    connection.close('stopped_before_start')
  }

  async function stopOnSocket(stop?: StopTaskOptions): Promise<boolean> {
    if (phone.isActive()) return await phone.stop(stop)
    if (!connection.isConnected()) return false
    try {
      await confirmation.waitForWsStopCompletion(stop)
      return true
    } catch (error) {
      console.warn('[TransRecord] the socket did not confirm the stop:', error)
      options.noteUnconfirmedSound()
      return false
    }
  }

  async function stopByRequest(taskId: TaskId, stop?: StopTaskOptions): Promise<void> {
    options.capture.stop()
    options.pauseSpeech()
    connection.close('force_stop_rest_fallback')
    workspace.enterTaskWorkspace()
    options.stage('rest_stop')
    await options.stopOnService(taskId, stop)
  }

  function finish(ended: EndedTask, finishesBroadcast: boolean): void {
    workspace.enterTaskWorkspace()
    options.stage('local_cleanup')
    phone.forget()
    options.reportCompleted(ended)
    options.endTask()
    options.announceEnd(ended)
    if (finishesBroadcast) void phone.finishBroadcast('transRecord.translationStopped')
  }

  async function stop(taskId: TaskId, stopOptions?: StopTaskOptions): Promise<void> {
    const ended = options.describeTask(taskId)
    const finishesBroadcast = phone.isActive() && phone.isBroadcasting()
    options.sendWaitingSound()
    options.prepareUnsentEnd(taskId, stopOptions)
    task.moveTo('stopping')
    // The service or a sign-out may end the task first; then there is nothing left to do here.
    const owns = task.holdPhase()
    try {
      options.stage('speaker_edits')
      await options.waitForSpeakerEdits()
      if (!owns()) return
      options.stage('stop_response')
      const isConfirmed = await stopOnSocket(stopOptions)
      if (!owns()) return
      if (!isConfirmed) await stopByRequest(taskId, stopOptions)
    } catch (error) {
      if (!owns()) return
      if (isRefusal(error)) options.withdrawUnsentEnd(taskId)
      else options.keepUnsentEnd(taskId, stopOptions)
      task.moveTo('paused')
      throw error
    }
    if (owns()) finish(ended, finishesBroadcast)
  }

  async function begin(stopOptions?: StopTaskOptions): Promise<void> {
    await phone.abortPendingStart()
    options.keywords.endInteraction()
    options.cancelAutoReconnect()
    const taskId = task.currentTaskId.value
    if (taskId === null) stopLocally()
    else await stop(taskId, stopOptions)
  }

  /** A second stop joins the first. */
  async function stopTransTask(stopOptions?: StopTaskOptions): Promise<void> {
    if (running?.isCurrent()) return await running.done
    const taskId = task.currentTaskId.value
    const own = { isCurrent: () => task.currentTaskId.value === taskId, done: begin(stopOptions) }
    running = own
    try {
      await own.done
    } finally {
      if (running === own) running = null
    }
  }

  return {
    stopTransTask,
    /** The service has heard of the end at last. False for a task that isn't here any more. */
    finishStop(taskId: TaskId): boolean {
      const isOurs = task.currentTaskId.value === taskId
      if (isOurs) finish(options.describeTask(taskId), false)
      return isOurs
    },
  }
}
