/** Stage of the service and test harness: what crosses the desktop bridge. */

export type SwitchableStage = 'dev' | 'test'

export interface RuntimeEnvStatus {
  switchEnabled: boolean
  currentStage: string
  nextStage: string | null
  currentAppUrl: string
  nextAppUrl: string | null
}

export interface RuntimeEnvSwitchResult {
  ok: boolean
  status: RuntimeEnvStatus
}

export interface HarnessConfig {
  enabled: boolean
  audioFileConfigured: boolean
  audioFileName: string | null
}

export interface HarnessAudioFile {
  fileName: string
  mimeType: string
  data: Uint8Array<ArrayBuffer>
}
