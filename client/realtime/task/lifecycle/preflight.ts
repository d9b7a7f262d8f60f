/** Everything that must be true before a new task is begun. Nothing here changes the task. */
import type { Ref } from 'vue'
import { awaitDeferredSetup } from '@/core/deferredSetup'
import { TransError, TransErrorType, taskError, userMessage } from '../feedback/errors'
import { aiSettingsPort } from '../ports'
import { answerTo } from '../status'
import type { TaskStatus } from '../types'

export interface PreflightOptions {
  taskStatus: Readonly<Ref<TaskStatus>>
  isSignedIn(): boolean
  speechShare: { isOn(): boolean; isReleased(): boolean; switchOff(): void }
  isLocalMultiTargetMode(): boolean
  /** Asks the user, who then starts again with `skipMultiTargetConfirm`. */
  askMultiTargetConfirmation(): void
  stage(name: string): void
  /** Phone only: ends what an earlier life of the application left behind. */
  reconcileColdLaunch(): Promise<unknown>
}

export interface AudioReadiness<Operation> {
  getDeviceState(): string
  /** The refused permission that keeps the sources closed. */
  getMicrophoneObstacle?(): Error | null
  whenInitialized(): Promise<void>
  forceReinitializeAudioStream(operation?: Operation, evidence?: number): Promise<boolean>
}

/** False when the user was asked first. */
export function createPreflight(options: PreflightOptions): (isConfirmed: boolean) => Promise<boolean> {
  const { taskStatus, speechShare } = options
  return async function checkStart(isConfirmed) {
    if (!options.isSignedIn()) throw taskError(TransErrorType.AUTH_ERROR, 'auth.pleaseLoginFirst')
    options.stage('ios_reconcile')
    const areas = awaitDeferredSetup().then(() => aiSettingsPort.whenLoaded())
    await Promise.all([options.reconcileColdLaunch(), areas])
    options.stage('preflight')
    if (speechShare.isOn() && !speechShare.isReleased()) {
      speechShare.switchOff()
      throw taskError(TransErrorType.STATE_ERROR, 'speechShare.releaseDisabled')
    }
    if (!options.isLocalMultiTargetMode() || isConfirmed) return true
    refuseUnlessIdle(taskStatus.value)
    options.askMultiTargetConfirmation()
    return false
  }
}

export function refuseUnlessIdle(status: TaskStatus): void {
  const answer = answerTo('start', status)
  if (answer !== 'go' && answer !== 'done') throw taskError(TransErrorType.STATE_ERROR, answer)
}

/** One more try to open the chosen source, then the user has to choose. */
export async function prepareAudioDevice<Operation>(
  audio: AudioReadiness<Operation>,
  operation?: Operation,
): Promise<void> {
  // Whoever presses Start while the page is still opening the microphone has chosen nothing wrong.
  await audio.whenInitialized()
  if (audio.getDeviceState() === 'READY') return
  const isReopened = await audio.forceReinitializeAudioStream(operation)
  if (isReopened && audio.getDeviceState() === 'READY') return
  const advice = userMessage(audio.getMicrophoneObstacle?.(), 'transRecord.selectAudioSource')
  throw new TransError(TransErrorType.NOT_CHOOSE_DEVICE_WARNING, advice)
}
