import type { IsCurrent } from '@shared/util/latest'
import type { CallState, ReportDeviceError } from '../state'

/** An open microphone, of the page or of the phone shell. */
export interface Capture {
  readonly isOfPage: boolean
  switchTo(deviceId: string | null, isStrict: boolean): Promise<void>
  applyMute(): void
  close(): void
}

export interface CaptureNeeds {
  state: CallState
  sendFrame(samples: Int16Array): void
  onDeviceError: ReportDeviceError
  /** False once the microphone was released, or is being opened anew. */
  isCurrent: IsCurrent
}
