/**
 * Starting a task: from the user's press to the sent `start`. The task runs only when the service has
 * answered. Between the steps the user may end, sign out or start anew; then this start closes what
 * it opened and says nothing.
 */
import { computed, shallowRef } from 'vue'
import { TransError, TransErrorType, taskError, userMessage } from '../feedback/errors'
import type { TaskMessages } from '../requests/messages'
import type { PhoneTaskAudioPort } from '../phone'
import type { ValidateAudio } from '../sound/audioValidation'
import type { TaskState } from '../state'
import type { StartTaskOptions } from '../types'
import type { TaskConnection } from './connection'
import { prepareAudioDevice, refuseUnlessIdle, type AudioReadiness } from './preflight'
import type { ServiceLink } from './serviceLink'

export interface StartAudio<Operation> extends AudioReadiness<Operation> {
  prepareAndroidTaskAudio(): Promise<boolean>
  releaseAndroidTaskAudio(): void
}

export interface StartOptions<Operation> {
  task: TaskState
  checkStart(isConfirmed: boolean): Promise<boolean>
  audio: StartAudio<Operation>
  validateAudio: ValidateAudio<Operation>
  phone: PhoneTaskAudioPort
  connection: TaskConnection
  messages: TaskMessages
  link: ServiceLink
  recordings: { waitForRecordingHandoff(): Promise<unknown>; isOpenInPhonePlayer(): boolean }
  lockWorkspace(): void
  cleanup(): void
  pauseSpeech(): void
  observer: { stage(name: string): void; recordError(error: unknown): void }
}

interface StartRun {
  isWanted: () => boolean
  done?: Promise<false | void>
}

export function createStart<Operation>(options: StartOptions<Operation>) {
  const { task, audio, phone, connection, messages, link, observer } = options
  /** Lasts for as long as the phase in which a start was asked for, or until that start is over. */
  const isAsked = shallowRef<() => boolean>(() => false)
  /** The checks and the microphone take their time. Nothing has changed for the task yet. */
  const isStartPending = computed(() => isAsked.value())
  let running: StartRun | null = null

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
    phone.resolveUsesExtension()
    // Superseded by a newer request for the phone's sound.
    if (!(await audio.prepareAndroidTaskAudio())) return false
    if (!owns()) return false
    if (isDevicePending) await prepareAudioDevice(audio, operation)
    if (!owns()) return false
    observer.stage('audio_validate')
    await options.validateAudio({ operation, isWanted: owns })
    return owns()
  }

  /** The service's side: which model, which address, and the `start` itself. */
  async function reachService(owns: () => boolean): Promise<boolean> {
    options.lockWorkspace()
    const launch = await link.resolveLaunch(owns, observer.stage)
    if (!owns()) return false
    options.cleanup()
    observer.stage('feature_flags')
    await link.freezeCapturePipeline(launch.resolvedPublicModelCode)
    if (!owns()) return false
    link.chooseTransport()
    if (phone.isActive()) options.pauseSpeech()
    return await link.ask({
      action: 'start',
      data: () => messages.start(launch),
      owns,
      onStep: (step) => observer.stage(step === 'connect' ? 'ws_connect' : 'start_response'),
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
    observer.stage('ios_broadcast')
    try {
      await phone.startBroadcastWhenNeeded()
    } catch (error) {
      observer.recordError(error)
      await phone.rollBack()
      throw failureOf(error, isPhoneTask)
    }
  }

  async function begin(run: StartRun, start: StartTaskOptions, operation?: Operation): Promise<false | void> {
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
      observer.recordError(error)
      giveBack()
      await phone.rollBack()
      throw failureOf(error, isPhoneTask)
    }
    if (owns()) giveBack()
    return false
  }

  /** Resolves with false when something else became of the task meanwhile. A second start joins the first. */
  async function startTransTask(start: StartTaskOptions = {}, operation?: Operation): Promise<false | void> {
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

  return { startTransTask, isStartPending }
}
