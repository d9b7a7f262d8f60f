/** The phone's native microphone, as the store of sound follows it. Only phones load how that is done. */
import type { FrameListeners } from '../graph/pipeline'
import type { VolumeHistory } from '../levels/volumeHistory'
import type { CaptureState } from '../state'
import { phoneAudioPort } from './port'
import type { AndroidStartFailureRecorder, AudioOperationRecord, MobileAudioSession } from './types'

export interface NativeCapture {
  /** The phone's session, or null; subscribed to once. */
  subscribeNativeMobileCapture(): MobileAudioSession | null
  unsubscribeNativeMobileCapture(): void
  recoverInterruptedMobileCapture(record?: AudioOperationRecord): Promise<void>
}

export interface NativeCaptureNeeds {
  history: Pick<VolumeHistory, 'recordVolumeSample'>
  listeners: FrameListeners
  startFailures: Pick<AndroidStartFailureRecorder, 'recordState'>
  hasPendingMicrophoneRestore(): boolean
  refreshMicrophones(): Promise<unknown>
  restoreMicrophoneForForeground(): Promise<void>
  saveMicrophoneChoice(): void
}

export const createNativeCapture = (state: CaptureState, needs: NativeCaptureNeeds): NativeCapture =>
  phoneAudioPort.createNativeCapture(state, needs)
