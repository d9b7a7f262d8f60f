/** The phone's native microphone, as the store of sound follows it. Only phones load how that is done. */
import type { CapturePipeline } from '../graph/pipeline'
import type { VolumeHistory } from '../levels/volumeHistory'
import type { AudioDeviceOption } from '../types'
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
  lists: { getMicrophoneSources(): Promise<AudioDeviceOption[]> }
}
