/**
 * Resuming: a new launch, a new connection, and `resume`. An attempt counts for as long as its phase of the
 * task lasts; one that was overtaken closes what it opened and changes nothing else.
 */
import { TransError, TransErrorType, taskError, userMessage } from '../feedback/errors'
import type { TaskMessages } from '../requests/messages'
import type { PhoneTaskAudioPort } from '../phone'
import { aiSettingsPort } from '../ports'
import type { ValidateAudio } from '../sound/audioValidation'
import type { TaskState } from '../state'
import { answerTo } from '../status'
import type { KeywordResumeMode, ResumeOperation } from '../types'
import type { TaskConnection } from './connection'
import type { LinkStep, ServiceLink } from './serviceLink'

const STAGES: Readonly<Record<LinkStep, string>> = {
  connect: 'websocket_connect',
  send: 'resume_send',
  speech: 'tts_sync',
}

/** Follows one resume through its stages, for diagnostics. */
export interface ResumeTrace {
  evidence?: number
  mark(stage: string): void
  finish(outcome: string, error?: unknown): void
}

export interface ResumeOptions<Operation> {
  task: TaskState
  beginTrace(reason: string): ResumeTrace
  copyCause(from: unknown, to: TransError): void
  validateAudio: ValidateAudio<Operation>
  recoverInterruptedCapture(operation?: Operation): Promise<void>
  phone: PhoneTaskAudioPort
  connection: TaskConnection
  messages: TaskMessages
  link: ServiceLink
  recording: { detach(): void; attach(): void; isDetachedWhileResuming(): boolean }
  waitForRecordingHandoff(): Promise<unknown>
  lockWorkspace(): void
}

export function createResume<Operation>(options: ResumeOptions<Operation>) {
  const { task, phone, connection, link, recording } = options

  /** Sound is back on this side. False when the attempt was overtaken. */
  async function takeSound(owns: () => boolean, trace: ResumeTrace, operation?: Operation): Promise<boolean> {
    await options.waitForRecordingHandoff()
    if (!owns()) return false
    trace.mark('audio_recovery')
    await phone.startBroadcastWhenNeeded()
    if (!owns()) return false
    phone.resolveUsesExtension()
    recording.attach()
    await recoverCapture(operation)
    if (!owns()) return false
    await options.validateAudio({ operation, evidence: trace.evidence, isWanted: owns })
    return owns()
  }

  async function recoverCapture(operation?: Operation): Promise<void> {
    try {
      await options.recoverInterruptedCapture(operation)
    } catch (error) {
      throw new TransError(TransErrorType.DEVICE_ERROR, userMessage(error, 'audioSource.nativeCaptureFailed'))
    }
  }

  async function reachService(
    owns: () => boolean,
    mode: KeywordResumeMode,
    trace: ResumeTrace,
  ): Promise<boolean> {
    trace.mark('account_context')
    options.lockWorkspace()
    trace.mark('launch_resolve')
    // A keyword that was typed just before may still be on its way. A reconnection keeps the old ones.
    const keywords = mode === 'refresh' ? aiSettingsPort.whenLoaded() : undefined
    const launch = await link.resolveLaunch(owns, trace.mark)
    await keywords
    if (!owns()) return false
    trace.mark('audio_pipeline')
    await link.freezeCapturePipeline(launch.resolvedPublicModelCode)
    if (!owns()) return false
    trace.mark('transport_setup')
    link.chooseTransport()
    return await link.ask({
      action: 'resume',
      data: () => options.messages.resume(launch, mode, phone.isActive()),
      owns,
      onStep: (step) => trace.mark(STAGES[step]),
    })
  }

  function failureOf(error: unknown): TransError {
    if (error instanceof TransError) return error
    console.error('[TransRecord] resume failed:', error instanceof Error ? error.stack : typeof error)
    const failure = taskError(TransErrorType.UNKNOWN_ERROR, 'transRecord.resumeTaskFailed')
    options.copyCause(error, failure)
    return failure
  }

  /** Resolves with true when the request is out or nothing was to do, with false when it was overtaken. */
  return async function resumeTransTask(
    mode: KeywordResumeMode = 'refresh',
    operation: ResumeOperation = 'task_resume',
    reason = 'unknown',
    audioOperation?: Operation,
  ): Promise<boolean> {
    const trace = options.beginTrace(reason)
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
    if (recording.isDetachedWhileResuming()) recording.detach()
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
