/**
 * Resuming: a new launch, a new connection, and `resume`. Several may want to resume the same task
 * (the user, the automatic reconnection, a notice of the service); the newest attempt counts, and one
 * that was overtaken closes what it opened and changes nothing else.
 */
import { TransError, TransErrorType, taskError, userMessage } from '../feedback/errors'
import type { TaskMessages } from '../requests/messages'
import type { PhoneTaskAudioPort } from '../phone'
import { aiSettingsPort } from '../ports'
import type { ValidateAudio } from '../sound/audioValidation'
import type { TaskState } from '../state'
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
  /** Sound from before a pause, or from the pause itself, must not go out now. */
  clearUplink(): void
  /** What waits was said while the connection was lost, and is wanted. */
  isReconnecting(): boolean
}

export function createResume<Operation>(options: ResumeOptions<Operation>) {
  const { task, phone, connection, link, recording } = options
  let newest = 0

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

  function refusal(): TransError | null {
    const status = task.taskStatus.value
    if (status === 'paused') return null
    return taskError(
      TransErrorType.STATE_ERROR,
      status === 'pausing' ? 'transRecord.operationTooFast' : 'transRecord.resumeOnlyInPausedState',
    )
  }

  function failureOf(error: unknown): TransError {
    if (error instanceof TransError) return error
    console.error('[TransRecord] resume failed:', error instanceof Error ? error.stack : typeof error)
    const failure = taskError(TransErrorType.UNKNOWN_ERROR, 'transRecord.resumeTaskFailed')
    options.copyCause(error, failure)
    return failure
  }

  /** Resolves with true when the request is out or nothing was to do, with false when it was overtaken. */
  async function resumeTransTask(
    mode: KeywordResumeMode = 'refresh',
    operation: ResumeOperation = 'task_resume',
    reason = 'unknown',
    audioOperation?: Operation,
  ): Promise<boolean> {
    const trace = options.beginTrace(reason)
    await phone.abortPendingStart()
    if (task.taskStatus.value === 'running') {
      trace.finish('already_running')
      return true
    }
    const refused = refusal()
    if (refused) {
      trace.finish('refused', refused)
      throw refused
    }
    if (operation === 'task_resume' && !options.isReconnecting()) options.clearUplink()
    if (recording.isDetachedWhileResuming()) recording.detach()
    task.moveTo('resuming')
    newest += 1
    const attempt = newest
    const isSamePhase = task.holdPhase()
    const owns = (): boolean => attempt === newest && isSamePhase()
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
      await phone.rollBack()
      throw failureOf(error)
    }
  }

  return {
    resumeTransTask,
    /** The running attempt gives up at its next step, without touching the status. */
    invalidateResumeAttempt: (): void => {
      newest += 1
    },
  }
}
