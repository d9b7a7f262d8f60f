/** The phone's native microphone, as the store of sound follows it. Only phones load how that is done. */
import type { DeviceLists } from '../devices/deviceLists'
import type { CapturePipeline } from '../graph/pipeline'
import type { VolumeHistory } from '../levels/volumeHistory'
import type { CaptureState } from '../state'
import { phoneAudioPort } from './port'
import type { AndroidStartFailureRecorder, AudioOperationRecord, MobileAudioSession } from './types'

export interface NativeCapture {
  /** The phone's session, or null; subscribed to once. */
  subscribeNativeMobileCapture(): MobileAudioSession | null
  unsubscribeNativeMobileCapture(): void
  /** Settles with the next frame, or with false when none comes. */
  hearsMicrophone(): Promise<boolean>
  recoverInterruptedMobileCapture(record?: AudioOperationRecord): Promise<void>
}

export interface NativeCaptureNeeds {
  history: Pick<VolumeHistory, 'recordVolumeSample'>
  pipeline: Pick<CapturePipeline, 'listeners'>
  startFailures: Pick<AndroidStartFailureRecorder, 'recordState'>
  lists: Pick<DeviceLists, 'getMicrophoneSources'>
}

export const createNativeCapture = (state: CaptureState, needs: NativeCaptureNeeds): NativeCapture =>
  phoneAudioPort.createNativeCapture(state, needs)
