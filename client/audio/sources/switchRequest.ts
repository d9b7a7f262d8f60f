import type { AudioOperationRecord } from '../phone/types'

/** Which sources are wanted, and for whom. One that is switched off by the switch's turn is left out. */
export interface SwitchRequest {
  useMicrophone: boolean
  useSystem: boolean
  /** None means the default input. */
  deviceId?: string | null
  allowDefaultMicrophoneFallback?: boolean
  allowNativeMacVoiceMic?: boolean
  /** Only the computer's sound changes, so a browser's running microphone need not be closed. */
  keepsMicrophone?: boolean
  /** Takes the choice back after a failure, before a switch that waits behind this one reads it. */
  rollBack?(): void
  signal?: AbortSignal
  /** Who asked, for the evidence. */
  evidenceOrigin: string
  evidenceParent?: number
  diagnosticContext?: AudioOperationRecord
}
