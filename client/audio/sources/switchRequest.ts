import type { AudioOperationRecord } from '../phone'

/** Which sources are wanted, and for whom. */
export interface SwitchRequest {
  useMicrophone: boolean
  useSystem: boolean
  /** None means the default input. */
  deviceId?: string | null
  allowDefaultMicrophoneFallback?: boolean
  allowNativeMacVoiceMic?: boolean
  signal?: AbortSignal
  /** Who asked, for the evidence. */
  evidenceOrigin: string
  evidenceParent?: number
  diagnosticContext?: AudioOperationRecord
}
