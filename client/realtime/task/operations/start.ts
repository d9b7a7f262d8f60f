/**
 * Starting a task: from the user's press to the sent `start`, and on from the service's answer, from which the
 * task exists and its time is billed. Between the steps the user may end, sign out or start anew; then this
 * start closes what it opened and says nothing.
 */
import { computed, shallowRef } from 'vue'
import { parse } from 'valibot'
import { taskResponse, type TaskResponse } from '@shared/service/liveSocket'
import type { AudioOperationRecord } from '@/audio'
import { isSameId } from '@/core/account'
import { isApp } from '@/core/platform'
import { taskError, TransError, TransErrorType, userMessage } from '../../notices/transError'
import type { TaskObserver } from '../diagnostics/observedOperations'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'
import { keywordAssistantPort as keywords, localRecordingsPort as recordings } from '../ports'
import type { StartTaskOptions, TaskId } from '../types'
import { checkStart, prepareAudioDevice, refuseUnlessIdle } from './preflight'

interface StartRun {
  isWanted: () => boolean
  done?: Promise<false | void>
}

/** What a confirmed start and a confirmed resume have in common: what the service decided, the clock, the sound. */
export async function runTask(
  { session, choice, sound, results }: TaskParts,
  activation: 'start' | 'resume',
  response: TaskResponse,
): Promise<void> {
  results.applyParagraphPolicy(response.paragraphSegmentationPolicy)
  choice.model.applyResolvedModelState(response)
  sound.pipeline.demoteWhenIneligible()
  sound.evidence.begin(activation, response.audioDiagnosticsVersion)
  session.clock.syncElapsedTime(response.elapsedTime)
  session.clock.startTimer(response.remainingTime)
  sound.receiveFrames()
  await sound.capture.run()
}

export function createStart(parts: TaskParts, observer: TaskObserver) {
  const { session, connection, sound, speech, request, ending } = parts
  const { task, audio, notices } = session
  /** Lasts for as long as the phase in which a start was asked for, or until that start is over. */
  const isAsked = shallowRef<() => boolean>(() => false)
  /** The checks and the microphone take their time. Nothing has changed for the task yet. */
  const isStartPending = computed(() => isAsked.value())
  let running: StartRun | null = null

  const stage = (name: string): void => observer.stage('start', name)

  /** Steps up to the decision; a refusal here leaves the task as it is. */
  async function prepare(
    isConfirmed: boolean,
    operation?: AudioOperationRecord,
  ): Promise<{ isDevicePending: boolean } | null> {
    if (!(await phone.abortPendingStart())) {
      throw taskError(TransErrorType.STATE_ERROR, 'transRecord.operationTooFast')
    }
    if (!(await checkStart(parts, isConfirmed, stage))) return null
    // A phone's player that is open still holds the device, until the hand-over below.
    const isDevicePending = isApp() && recordings.currentId() !== null
    if (!isDevicePending) {
      stage('device_prepare')
      await prepareAudioDevice(audio, operation)
    }
    refuseUnlessIdle(task.taskStatus.value)
    return { isDevicePending }
  }

  /** Sound and the player: everything on this side. False when this start is over. */
  async function takeSound(
    owns: () => boolean,
    isDevicePending: boolean,
    operation?: AudioOperationRecord,
  ): Promise<boolean> {
    await recordings.waitForRecordingHandoff()
    if (!owns()) return false
    phone.resolveUsesExtension()
    // Superseded by a newer request for the phone's sound.
    if (!(await audio.prepareAndroidTaskAudio())) return false
    if (!owns()) return false
    if (isDevicePending) await prepareAudioDevice(audio, operation)
    if (!owns()) return false
    stage('audio_validate')
    await sound.validateAudio({ operation, isWanted: owns })
    return owns()
  }

  /** The service's side: which model, which address, and the `start` itself. */
  async function reachService(owns: () => boolean): Promise<boolean> {
    session.workspace.lockTaskAccountContext()
    const launch = await request.resolveLaunch(owns, stage)
    if (!owns()) return false
    ending.cleanupTransTask({ preserveActiveModelCode: true })
    stage('feature_flags')
    await sound.pipeline.freezeCapturePipelineForTask(launch.resolvedPublicModelCode)
    if (!owns()) return false
    request.chooseTransport()
    if (phone.isActive()) speech.pauseAll()
    return await request.ask({
      action: 'start',
      data: () => request.messages.start(launch),
      owns,
      onStep: (step) => stage(step === 'connect' ? 'ws_connect' : 'start_response'),
    })
  }

  function failureOf(error: unknown, isPhoneTask: boolean): TransError {
    if (error instanceof TransError) return error
    console.error('[TransRecord] start failed:', error instanceof Error ? error.stack : typeof error)
    if (!isPhoneTask) return taskError(TransErrorType.UNKNOWN_ERROR, 'transRecord.startTaskFailed')
    const reason = userMessage(error, 'transRecord.startTaskFailed')
    return taskError(TransErrorType.UNKNOWN_ERROR, 'uiText.iosAudioStartFailed', { reason })
  }

  /** Takes back what this start set up. A start that no longer owns the task leaves all of it alone. */
  function giveBack(): void {
    connection.close('start_failed')
    audio.releaseAndroidTaskAudio()
    task.moveTo('idle')
  }

  async function startBroadcast(isPhoneTask: boolean): Promise<void> {
    stage('ios_broadcast')
    try {
      await phone.startBroadcastWhenNeeded()
    } catch (error) {
      observer.recordError('start', error)
      await phone.rollBack()
      throw failureOf(error, isPhoneTask)
    }
  }

  async function begin(
    run: StartRun,
    start: StartTaskOptions,
    operation?: AudioOperationRecord,
  ): Promise<false | void> {
    const prepared = await prepare(start.skipMultiTargetConfirm === true, operation)
    if (!prepared) return
    if (!run.isWanted()) return false
    const isPhoneTask = phone.usesInternalAudio()
    await startBroadcast(isPhoneTask)
    if (!run.isWanted()) return false
    refuseUnlessIdle(task.taskStatus.value)
    task.moveTo('starting')
    const owns = task.holdPhase()
    run.isWanted = owns
    // A socket that the last task left open could close now, and would seem to be this one's.
    connection.close('replaced')
    try {
      const hasSound = await takeSound(owns, prepared.isDevicePending, operation)
      if (hasSound && (await reachService(owns))) return
    } catch (error) {
      if (!owns()) return false
      observer.recordError('start', error)
      giveBack()
      await phone.rollBack()
      throw failureOf(error, isPhoneTask)
    }
    if (owns()) giveBack()
    return false
  }

  /** Resolves with false when something else became of the task meanwhile. A second start joins the first. */
  async function startTransTask(
    start: StartTaskOptions = {},
    operation?: AudioOperationRecord,
  ): Promise<false | void> {
    if (running?.isWanted()) return await running.done
    const run: StartRun = { isWanted: task.holdPhase() }
    running = run
    isAsked.value = run.isWanted
    run.done = begin(run, start, operation)
    try {
      return await run.done
    } finally {
      if (running === run) {
        running = null
        isAsked.value = () => false
      }
    }
  }

  /**
   * The start was given up before the service answered. Without an end on the service the task would
   * go on and cost time. The second copy of an answer is no such task.
   */
  function endStrayTask(taskId: TaskId | null): void {
    if (taskId === null || isSameId(taskId, task.currentTaskId.value)) return
    console.warn('[TransRecord] a start that was given up got a task, ending it')
    if (task.currentTaskId.value === null) connection.close('start_abandoned')
    ending.sendEnd(taskId, session.workspace.accountId())
  }

  function fail(key: 'transRecord.startTaskFailed' | 'transRecord.audioInitFailed', reason: string): void {
    ending.handleError(notices.text(key))
    connection.close(reason)
  }

  function announce(response: TaskResponse, taskId: TaskId): void {
    keywords.activate(taskId, response.keywordAssistant)
    ending.events.started(taskId)
    speech.startVoiceClone('[TransRecord] Voice clone enable action send failed after start')
    if (response.speakerDiarizationUnavailableReason) {
      notices.warn('translatePanel.diarizationTemporarilyUnavailable')
    }
    notices.success('transRecord.startRecording')
  }

  async function handleStartResponse(data: unknown): Promise<void> {
    const response = parse(taskResponse, data)
    const { taskId } = response
    if (task.taskStatus.value !== 'starting' || task.currentTaskId.value !== null) return endStrayTask(taskId)
    if (taskId === null) return fail('transRecord.startTaskFailed', 'start_response_without_task')
    // The worker lets sound through only for a task that the service calls running.
    if (response.status !== 'running' && connection.socket.isWorkerTransportEnabled()) {
      endStrayTask(taskId)
      return fail('transRecord.startTaskFailed', 'start_response_invalid_state')
    }

    const isStillStarting = task.holdPhase()
    stage('audio_capture')
    task.currentTaskId.value = taskId
    keywords.confirmRuntimeKeywords(taskId)
    keywords.prepareActivation(taskId)
    parts.results.activeDiarizationEnabled.value = response.speakerDiarizationEnabled === true
    try {
      await runTask(parts, 'start', response)
    } catch (error) {
      if (!isStillStarting()) return
      observer.recordError('start', error)
      fail('transRecord.audioInitFailed', 'audio_init_failed_after_start')
      return
    }
    if (!isStillStarting()) return
    task.moveTo('running')
    announce(response, taskId)
  }

  return { startTransTask, handleStartResponse, isStartPending }
}
