/** Everything that must be true before a new task is begun. Nothing here changes the task. */
import type { AudioOperationRecord } from '@/audio'
import { awaitDeferredSetup } from '@/core/deferredSetup'
import { isSpeechShareReleaseEnabled } from '../../catalogue/releaseSwitch'
import { TransErrorType, taskError } from '../../notices/transError'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'
import { aiSettingsPort } from '../ports'
import { answerTo, type TaskStatus } from '../status'

/** What the sound source tells before a start. */
export interface AudioReadiness {
  readonly getDeviceState: string
  whenInitialized(): Promise<void>
  forceReinitializeAudioStream(operation?: AudioOperationRecord): Promise<boolean>
}

/** False when the user was asked first, who then starts again with `skipMultiTargetConfirm`. */
export async function checkStart(
  { session, choice }: TaskParts,
  isConfirmed: boolean,
  stage: (name: string) => void,
): Promise<boolean> {
  const { selection } = choice
  if (!session.account.auth.isAuthenticated)
    throw taskError(TransErrorType.AUTH_ERROR, 'auth.pleaseLoginFirst')
  stage('ios_reconcile')
  const areas = awaitDeferredSetup().then(() => aiSettingsPort.whenLoaded())
  await Promise.all([phone.reconcileColdLaunch(), areas])
  stage('preflight')
  if (selection.speechShareModeEnabled.value && !isSpeechShareReleaseEnabled()) {
    selection.setSpeechShareModeEnabled(false)
    throw taskError(TransErrorType.STATE_ERROR, 'speechShare.releaseDisabled')
  }
  if (!selection.isLocalMultiTargetMode.value || isConfirmed) return true
  refuseUnlessIdle(session.task.taskStatus.value)
  session.dialogs.askMultiTargetConfirmation()
  return false
}

export function refuseUnlessIdle(status: TaskStatus): void {
  const answer = answerTo('start', status)
  if (answer !== 'go' && answer !== 'done') throw taskError(TransErrorType.STATE_ERROR, answer)
}

/** One more try to open the chosen source, then the user has to choose. */
export async function prepareAudioDevice(
  audio: AudioReadiness,
  operation?: AudioOperationRecord,
): Promise<void> {
  const isReady = (): boolean => audio.getDeviceState === 'READY'
  // Whoever presses Start while the page is still opening the microphone has chosen nothing wrong.
  await audio.whenInitialized()
  if (isReady()) return
  const isReopened = await audio.forceReinitializeAudioStream(operation)
  if (isReopened && isReady()) return
  // The choice of the sources opens with this, and says what keeps the microphone closed.
  throw taskError(TransErrorType.NOT_CHOOSE_DEVICE_WARNING, 'transRecord.selectAudioSource')
}
