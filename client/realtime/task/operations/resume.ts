/**
 * Resuming: a new launch, a new connection, and `resume`, the person's own or that of a reconnection. An attempt
 * counts for as long as its phase of the task lasts; one that was overtaken closes what it opened and changes
 * nothing else. The task runs again once the service has answered.
 */
import { parse } from 'valibot'
import { taskResponse, type TaskResponse } from '@shared/service/liveSocket'
import type { AudioOperationRecord } from '@/audio'
import { isSameId } from '@/core/account'
import { isIosApp } from '@/core/platform'
import { taskError, TransError, TransErrorType, userMessage } from '../../notices/transError'
import type { RequestStep } from '../connection/request'
import type { ResumeTrace, TaskObserver } from '../diagnostics/observedOperations'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'
import { aiSettingsPort, keywordAssistantPort as keywords, localRecordingsPort as recordings } from '../ports'
import type { Reconnection } from '../recovery/reconnect'
import { FAILURE_WORDS } from '../recovery/reconnectReports'
import { answerTo } from '../status'
import type { KeywordResumeMode, ResumeOperation, TaskId } from '../types'
import { runTask } from './start'

const STAGES: Readonly<Record<RequestStep, string>> = {
  connect: 'websocket_connect',
  send: 'resume_send',
  speech: 'tts_sync',
}

export function createResume(parts: TaskParts, observer: TaskObserver) {
  const { session, connection, sound, request } = parts
  const { task, audio } = session

  async function recoverCapture(operation?: AudioOperationRecord): Promise<void> {
    try {
      await audio.recoverInterruptedMobileCapture(operation)
    } catch (error) {
      throw new TransError(TransErrorType.DEVICE_ERROR, userMessage(error, 'audioSource.nativeCaptureFailed'))
    }
  }

  /** Sound is back on this side. False when the attempt was overtaken. */
  async function takeSound(
    owns: () => boolean,
    trace: ResumeTrace,
    operation?: AudioOperationRecord,
  ): Promise<boolean> {
    await recordings.waitForRecordingHandoff()
    if (!owns()) return false
    trace.mark('audio_recovery')
    await phone.startBroadcastWhenNeeded()
    if (!owns()) return false
    phone.resolveUsesExtension()
    sound.recording.attach()
    await recoverCapture(operation)
    if (!owns()) return false
    await sound.validateAudio({ operation, evidence: trace.evidence, isWanted: owns })
    return owns()
  }

  async function reachService(
    owns: () => boolean,
    mode: KeywordResumeMode,
    trace: ResumeTrace,
  ): Promise<boolean> {
    trace.mark('account_context')
    session.workspace.ensureCurrentTaskAccountContextLocked()
    trace.mark('launch_resolve')
    // A keyword that was typed just before may still be on its way. A reconnection keeps the old ones.
    const settings = mode === 'refresh' ? aiSettingsPort.whenLoaded() : undefined
    const launch = await request.resolveLaunch(owns, trace.mark)
    await settings
    if (!owns()) return false
    trace.mark('audio_pipeline')
    await sound.pipeline.freezeCapturePipelineForTask(launch.resolvedPublicModelCode)
    if (!owns()) return false
    trace.mark('transport_setup')
    request.chooseTransport()
    return await request.ask({
      action: 'resume',
      data: () => request.messages.resume(launch, mode, phone.isActive()),
      owns,
      onStep: (step) => trace.mark(STAGES[step]),
    })
  }

  function failureOf(error: unknown): TransError {
    if (error instanceof TransError) return error
    console.error('[TransRecord] resume failed:', error instanceof Error ? error.stack : typeof error)
    const failure = taskError(TransErrorType.UNKNOWN_ERROR, 'transRecord.resumeTaskFailed')
    observer.copyCause(error, failure)
    return failure
  }

  /** Resolves with true when the request is out or nothing was to do, with false when it was overtaken. */
  return async function resumeTransTask(
    mode: KeywordResumeMode = 'refresh',
    operation: ResumeOperation = 'task_resume',
    reason = 'unknown',
    audioOperation?: AudioOperationRecord,
  ): Promise<boolean> {
    const trace = observer.beginResume(reason)
    await phone.abortPendingStart()
    const answer = answerTo('resume', task.taskStatus.value)
    if (answer === 'done') {
      trace.finish('already_running')
      return true
    }
    // The reconnection was given up in the meantime.
    if (operation === 'automatic_resume' && !task.isReconnecting()) {
      trace.finish('superseded')
      return false
    }
    if (answer !== 'go') {
      const refused = taskError(TransErrorType.STATE_ERROR, answer)
      trace.finish('refused', refused)
      throw refused
    }
    // A phone's own capture has no sound for the recording yet.
    if (isIosApp() || recordings.bridge()?.newCaptureOperation !== undefined) sound.recording.detach()
    task.moveTo('resuming')
    const owns = task.holdPhase()
    connection.close('replaced')
    try {
      const isSent = (await takeSound(owns, trace, audioOperation)) && (await reachService(owns, mode, trace))
      trace.finish(isSent ? 'request_sent' : 'superseded')
      return isSent
    } catch (error) {
      trace.finish('failure', error)
      if (!owns()) return false
      connection.close('resume_failed')
      task.moveTo('paused')
      // The next try of a reconnection goes on with the same source.
      if (operation !== 'automatic_resume') await phone.rollBack()
      throw failureOf(error)
    }
  }
}

/** The service's answer. Whoever replaces a lost connection hears first how it went. */
export function createResumeAnswer(parts: TaskParts, reconnection: Reconnection) {
  const { session, connection, speech, results, ending } = parts
  const { task, notices } = session
  /** The phase whose answer is being worked on, so that a second copy changes nothing. */
  let isAnswered: () => boolean = () => false

  function finishRunning(response: TaskResponse, taskId: TaskId): void {
    task.moveTo('running')
    keywords.activate(taskId, response.keywordAssistant)
    reconnection.confirmRunning(response)
    speech.startVoiceClone('[TransRecord] Voice clone enable action send failed after resume')
  }

  function failForSound(cause: unknown): void {
    console.error('[TransRecord] the sound did not come back:', cause)
    const message = userMessage(cause, 'transRecord.audioInitFailed')
    if (reconnection.failAttempt(new TransError(TransErrorType.DEVICE_ERROR, message), 'sound')) return
    const reason = FAILURE_WORDS.sound.resuming
    connection.reportTaskPauseReason(reason)
    task.moveTo('paused')
    notices.fail(message)
    connection.close(reason)
  }

  function failForState(): void {
    const error = taskError(TransErrorType.STATE_ERROR, 'transRecord.resumeFailedInvalidState')
    if (reconnection.failAttempt(error, 'state')) return
    ending.handleError(error.message)
    connection.close('resume_failed_invalid_state')
  }

  return async function handleResumeResponse(data: unknown): Promise<void> {
    const response = parse(taskResponse, data)
    const { taskId } = response
    if (taskId === null || !isSameId(taskId, task.currentTaskId.value)) return
    if (task.taskStatus.value !== 'resuming' || isAnswered()) return
    reconnection.noteAnswer()
    if (response.status !== 'running') return failForState()

    const isStillResuming = task.holdPhase()
    isAnswered = isStillResuming
    keywords.confirmRuntimeKeywords(taskId)
    keywords.prepareActivation(taskId)
    if (response.speakerDiarizationEnabled !== undefined) {
      results.activeDiarizationEnabled.value = response.speakerDiarizationEnabled
    }
    try {
      await runTask(parts, 'resume', response)
    } catch (error) {
      if (isStillResuming()) failForSound(error)
      return
    }
    if (isStillResuming()) finishRunning(response, taskId)
  }
}
