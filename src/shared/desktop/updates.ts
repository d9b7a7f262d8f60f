/** Updates of the shell itself: what crosses the desktop bridge. */

export type ShellUpdateChannel = 'mas' | 'direct' | 'msstore' | 'unsupported'

export type ShellUpdatePhase = 'idle' | 'checking' | 'available' | 'downloading' | 'downloaded' | 'error'

export interface ShellUpdateStatus {
  supported: boolean
  channel: ShellUpdateChannel
  phase: ShellUpdatePhase
  currentVersion: string
  developmentDisabled: boolean
  /**
   * Null and 0 differ: null means that there is no figure.
   */
  percent: number | null
  errorCode: string | null
  errorMessage: string | null
}

export interface ShellInstallResult {
  ok: boolean
  code?: string
  message?: string
}

/**
 * Brings the status along, so the caller of `start` needs no second call for it; `quitAndInstall`
 * answers without one.
 */
export interface ShellUpdateResult extends ShellInstallResult {
  status: ShellUpdateStatus
}

/**
 * Test `type` first: only a status event carries the phase, and only a progress event the amounts.
 */
export type ShellUpdateEvent =
  | { type: 'status'; status: ShellUpdateStatus }
  | { type: 'progress'; percent: number; transferred: number; total: number }
