/**
 * The service announces that its server goes away. The task moves to another one, at once or at the
 * end of a sentence, and the sound of the gap follows after.
 */
import { ref } from 'vue'
import type { SocketCloseEvent } from '@/core/events'
import { describeWebsocketDiagnosticError } from '../../socket/diagnostics/reports'
import type { Timers } from '@shared/util/timers'
import type { TaskConnection } from '../lifecycle/connection'
import type { LinkStep, ServiceLink } from '../lifecycle/serviceLink'
import { TransErrorType, taskError } from '../feedback/errors'
import type { TaskMessages } from '../requests/messages'
import type { TaskState } from '../state'
import { DRAIN_RESUME_TIMEOUT_MS, softDrainWaitMs } from './reconnectPolicy'

/**
 * The last step the request reached picks the word reported as drain_failure_reason.
 */
const FAILURE_AT: Readonly<Record<LinkStep, string>> = {
  connect: 'drain_connect_failed',
  send: 'drain_resume_send_failed',
  speech: 'drain_resume_flow_failed',
}

export interface DrainOptions {
  task: TaskState
  timers: Timers
  connection: TaskConnection
  messages: TaskMessages
  link: ServiceLink
  validateAudio(context: { isWanted: () => boolean }): Promise<void>
  lockWorkspace(): void
  pauseSpeech(): void
  /** Other reconnections give way. */
  cancelAutoReconnect(): void
  attemptAutoReconnect(close: SocketCloseEvent): void
  pauseRuntimeForResumeFailure(reason?: string, properties?: Record<string, unknown>): void
  onDrain(): void
}

export function createDrain(options: DrainOptions) {
  const { task, timers, connection, link } = options
  const isDrainingReconnecting = ref(false)
  const isSoftDrainPending = ref(false)
  // Goes up when a move starts and when one is cancelled. A move keeps the number it began with,
  // so a late result of an abandoned move is recognised and ignored.
  let generation = 0
  let cancelSoftWait: (() => void) | null = null
  let cancelStart: (() => void) | null = null
  // Set from openRequest until takeRequest, at most one at a time. Whoever takes it settles it or
  // drops it, so the answer, the timeout and a cancel can't each act on the same request.
  let request: { resolve: () => void; reject: (error: Error) => void; cancelTimer: () => void } | null = null

  function clearSoftDrainReconnect(): void {
    isSoftDrainPending.value = false
    cancelSoftWait?.()
    cancelSoftWait = null
  }

  /** The next finished sentence moves the task, at the latest the end of the wait does. */
  function armSoftDrainReconnect(notification: unknown): void {
    if (isDrainingReconnecting.value || task.taskStatus.value !== 'running') return
    // A repeated announcement replaces the wait instead of adding a second timer. With
    // maxWaitSeconds 10 the wait is raised to 30 s; without a usable number it is 300 s.
    clearSoftDrainReconnect()
    isSoftDrainPending.value = true
    const waitMs = softDrainWaitMs(notification)
    console.log(`[TransRecord] moving to another server within ${Math.round(waitMs / 1000)} s`)
    cancelSoftWait = timers.after(waitMs, triggerDrainingReconnect)
  }

  function takeRequest() {
    const taken = request
    request = null
    taken?.cancelTimer()
    return taken
  }

  // Returns false when no request is pending, and then nothing is paused or reported. Otherwise
  // the rejection travels through reachNewServer to the catch in moveTask, which runs recover.
  function failDrainResume(reason: string, error: Error): boolean {
    const failed = takeRequest()
    if (!failed) return false
    console.warn(`[TransRecord] moving to another server failed: ${reason}`)
    options.pauseRuntimeForResumeFailure('drain_resume_failed', {
      drain_failure_reason: reason,
      ...describeWebsocketDiagnosticError(error),
    })
    failed.reject(error)
    return true
  }

  function openRequest(): Promise<void> {
    takeRequest()?.reject(taskError(TransErrorType.STATE_ERROR, 'transRecord.resumeTaskFailed'))
    return new Promise((resolve, reject) => {
      const cancelTimer = timers.after(DRAIN_RESUME_TIMEOUT_MS, () => {
        const error = taskError(TransErrorType.NETWORK_ERROR, 'transRecord.resumeTaskFailed')
        failDrainResume('drain_resume_response_timeout', error)
      })
      request = { resolve, reject, cancelTimer }
    })
  }

  async function askToResume(data: () => object, owns: () => boolean): Promise<void> {
    // A failure before the link reports any step counts as a failed connect.
    let reached: LinkStep = 'connect'
    try {
      await link.ask({ action: 'resume', data, owns, onStep: (step) => (reached = step) })
    } catch (error) {
      // Once the move has lost the task, the error is only passed on, because the pause was or
      // will be handled elsewhere.
      if (owns() && error instanceof Error) failDrainResume(FAILURE_AT[reached], error)
      throw error
    }
  }

  async function reachNewServer(owns: () => boolean): Promise<void> {
    await options.validateAudio({ isWanted: owns })
    if (!owns()) return
    options.lockWorkspace()
    const launch = await link.resolveLaunch(owns)
    if (!owns()) return
    // openRequest comes first in the list, so the request is registered before the resume leaves
    // and a quick answer or failure finds it. The move is complete only when the sending and the
    // answer have both succeeded.
    await Promise.all([openRequest(), askToResume(() => options.messages.drainResume(launch), owns)])
  }

  async function moveTask(ownGeneration: number): Promise<void> {
    const isCurrent = (): boolean => ownGeneration === generation
    task.moveTo('resuming')
    const isSamePhase = task.holdPhase()
    try {
      await reachNewServer(() => isCurrent() && isSamePhase())
    } catch (error) {
      // Tests the generation only, not the phase: failDrainResume may already have paused the
      // task, and the recovery must still run.
      if (isCurrent()) recover(error)
      return
    }
    if (isCurrent()) isDrainingReconnecting.value = false
  }

  /** The quick way failed; the patient one takes over. */
  function recover(error: unknown): void {
    console.warn('[TransRecord] moving to another server failed:', error)
    // Stops the timeout of a request that is still open, so it can't fire during the automatic
    // tries.
    takeRequest()
    options.pauseRuntimeForResumeFailure(
      'server_draining_fast_reconnect_failed',
      describeWebsocketDiagnosticError(error),
    )
    connection.close('server_draining_failed')
    options.attemptAutoReconnect({ code: 1012, reason: 'server_draining', wasClean: false })
    // Cleared last, because quietForPause asks isReconnecting while the task pauses and may then
    // stop only the speech, sparing the microphone.
    isDrainingReconnecting.value = false
  }

  function triggerDrainingReconnect(): void {
    if (isDrainingReconnecting.value || task.taskStatus.value !== 'running') return
    clearSoftDrainReconnect()
    // Stops only the automatic tries. The controller's own cancelAutoReconnect would also cancel
    // this drain.
    options.cancelAutoReconnect()
    generation += 1
    const ownGeneration = generation
    // Set before the connection closes, so that whoever asks during the close sees a reconnection
    // under way.
    isDrainingReconnecting.value = true
    options.onDrain()
    options.pauseSpeech()
    connection.close('server_draining')
    // The status stays 'running' until this timer fires, which is why cancel has to handle a move
    // that hasn't begun.
    cancelStart = timers.after(0, () => {
      cancelStart = null
      void moveTask(ownGeneration)
    })
  }

  /** Whoever cancels ends or pauses the task, so no reconnection may follow. */
  function cancel(): void {
    clearSoftDrainReconnect()
    cancelStart?.()
    cancelStart = null
    if (!isDrainingReconnecting.value) return
    // Must precede the rejection below; otherwise moveTask would take the cancel for a failure and
    // start the automatic tries.
    generation += 1
    // Cleared before the pause, unlike in recover, so this move no longer keeps the microphone
    // open.
    isDrainingReconnecting.value = false
    const pending = takeRequest()
    // Its old connection is gone already, also when the new one was still to be asked for.
    if (task.taskStatus.value === 'running') task.moveTo('paused')
    options.pauseRuntimeForResumeFailure('drain_resume_cancelled')
    connection.close('drain_resume_cancelled')
    pending?.reject(taskError(TransErrorType.STATE_ERROR, 'transRecord.resumeTaskFailed'))
  }

  return {
    isDrainingReconnecting,
    isSoftDrainPending,
    clearSoftDrainReconnect,
    armSoftDrainReconnect,
    triggerDrainingReconnect,
    failDrainResume,
    // Does nothing when no request is pending, so a late or repeated answer has no effect.
    resolveDrainResumeRequest: (): void => takeRequest()?.resolve(),
    cancel,
  }
}

/**
 * ReconnectController extends this type without cancel, so a member added to the returned object
 * shows up there too.
 */
export type Drain = ReturnType<typeof createDrain>
