/**
 * Starting a task: from the user's press to the sent `start`. The task runs only when the service has
 * answered. Between the steps the user may end, sign out or start anew; then this start closes what
 * it opened and says nothing.
 */
import { TransError, TransErrorType, taskError, userMessage } from '../errors'
import type { TaskLaunch, TaskMessages } from '../messages'
import type { PhoneSession, PhoneTaskAudio } from '../phone'
import type { ValidateAudio } from '../sound/audioValidation'
import type { TaskState } from '../state'
import type { StartTaskOptions } from '../types'
import type { TaskConnection } from './connection'
import { prepareAudioDevice, refuseUnlessIdle, type AudioReadiness } from './preflight'

export interface StartAudio<Operation> extends AudioReadiness<Operation> {
  prepareAndroidTaskAudio(): Promise<boolean>
  releaseAndroidTaskAudio(): void
}

/** The launch resolution, the pipeline and the transport: what both start and resume set up. */
export interface TaskRoad {
  /** `owns` tells whether the answer is still wanted when it comes. */
  resolveLaunch(owns: () => boolean, onStage?: (stage: string) => void): Promise<TaskLaunch>
  freezeCapturePipeline(publicModelCode: string): Promise<unknown>
  /** Chooses who owns the next connection; only possible while none is open. */
  chooseTransport(isPhoneTask: boolean): void
  getWsUrl(): string
  setupWsEventHandlers(): void
  send(action: 'start' | 'resume', data: object): boolean
  phoneRecording(isResuming: boolean): PhoneSession['recording']
  /** Tells the service which voices to use, when it is the one that speaks. */
  syncSpeech(): void
}

export interface StartOptions<Operation> {
  task: TaskState
  checkStart(isConfirmed: boolean): Promise<boolean>
  audio: StartAudio<Operation>
  validateAudio: ValidateAudio<Operation>
  phone: PhoneTaskAudio
  connection: TaskConnection
  messages: TaskMessages
  road: TaskRoad
  recordings: { waitForRecordingHandoff(): Promise<unknown>; isOpenInPhonePlayer(): boolean }
  workspace: { lockTaskAccountContext(): void; releaseTaskAccountContext(): void }
  cleanup(): void
  pauseSpeech(): void
  observer: { stage(name: string): void; recordError(error: unknown): void }
}

export function createStart<Operation>(options: StartOptions<Operation>) {
  const { task, audio, phone, connection, messages, road, observer } = options

  /** Steps up to the decision; a refusal here leaves the task as it is. */
  async function prepare(
    isConfirmed: boolean,
    operation?: Operation,
  ): Promise<{ isDevicePending: boolean } | null> {
    if (!(await phone.abortPendingStart())) {
      throw taskError(TransErrorType.STATE_ERROR, 'transRecord.operationTooFast')
    }
    if (!(await options.checkStart(isConfirmed))) return null
    const isDevicePending = options.recordings.isOpenInPhonePlayer()
    if (!isDevicePending) {
      observer.stage('device_prepare')
      await prepareAudioDevice(audio, operation)
    }
    refuseUnlessIdle(task.taskStatus.value)
    return { isDevicePending }
  }

  /** Sound and the player: everything on this side. False when this start is over. */
  async function takeSound(
    owns: () => boolean,
    isDevicePending: boolean,
    operation?: Operation,
  ): Promise<boolean> {
    await options.recordings.waitForRecordingHandoff()
    if (!owns()) return false
    phone.resolveRoad()
    // Superseded by a newer request for the phone's sound.
    if (!(await audio.prepareAndroidTaskAudio())) return false
    if (!owns()) return false
    if (isDevicePending) await prepareAudioDevice(audio, operation)
    if (!owns()) return false
    observer.stage('audio_validate')
    await options.validateAudio({ operation })
    return owns()
  }

  /** The service's side: which model, which address, and the `start` itself. */
  async function reachService(owns: () => boolean): Promise<boolean> {
    options.workspace.lockTaskAccountContext()
    const launch = await road.resolveLaunch(owns, observer.stage)
    if (!owns()) return false
    options.cleanup()
    observer.stage('feature_flags')
    await road.freezeCapturePipeline(launch.resolvedPublicModelCode)
    if (!owns()) return false
    connection.close('replaced')
    road.chooseTransport(phone.isActive())
    observer.stage('ws_connect')
    if (phone.isActive()) return await startOnPhone(launch)

    const outcome = await connection.open(road.getWsUrl())
    if (!owns()) {
      if (outcome === 'open') connection.close('abandoned')
      return false
    }
    if (outcome !== 'open') throw taskError(TransErrorType.NETWORK_ERROR, 'transRecord.connectionFailed')
    road.setupWsEventHandlers()
    observer.stage('start_response')
    if (!road.send('start', messages.start(launch))) {
      throw taskError(TransErrorType.NETWORK_ERROR, 'transRecord.startTaskFailed')
    }
    road.syncSpeech()
    return true
  }

  /** Here the answer to `start` has already been handled when this resolves. */
  async function startOnPhone(launch: TaskLaunch): Promise<true> {
    road.setupWsEventHandlers()
    options.pauseSpeech()
    observer.stage('start_response')
    await phone.openSession({
      action: 'start',
      url: road.getWsUrl(),
      data: messages.start(launch),
      recording: road.phoneRecording(false),
    })
    return true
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
    options.workspace.releaseTaskAccountContext()
  }

  async function startBroadcast(isPhoneTask: boolean): Promise<void> {
    observer.stage('ios_broadcast')
    try {
      await phone.startBroadcastWhenNeeded()
    } catch (error) {
      observer.recordError(error)
      await phone.rollBack()
      throw failureOf(error, isPhoneTask)
    }
    refuseUnlessIdle(task.taskStatus.value)
  }

  /** Resolves with false when something else became of the task meanwhile. */
  async function startTransTask(start: StartTaskOptions = {}, operation?: Operation): Promise<false | void> {
    const prepared = await prepare(start.skipMultiTargetConfirm === true, operation)
    if (!prepared) return
    const isPhoneTask = phone.usesInternalAudio()
    await startBroadcast(isPhoneTask)
    task.moveTo('starting')
    const owns = task.holdPhase()
    try {
      const hasSound = await takeSound(owns, prepared.isDevicePending, operation)
      if (hasSound && (await reachService(owns))) return
    } catch (error) {
      if (!owns()) return false
      observer.recordError(error)
      giveBack()
      await phone.rollBack()
      throw failureOf(error, isPhoneTask)
    }
    if (owns()) giveBack()
    return false
  }

  return { startTransTask }
}
