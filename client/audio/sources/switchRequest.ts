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
  /** Keeps the choice once its source is open, before a switch that waits behind this one reads it. */
  commit?(): void
  /** Takes the choice back, as early. Without an error the running source was left as it is. */
  rollBack?(error?: unknown): void
  signal?: AbortSignal
  /** Who asked, for the evidence. */
  evidenceOrigin: string
  evidenceParent?: number
  diagnosticContext?: AudioOperationRecord
}
