/** Virtual microphones: what crosses the desktop bridge. */

export interface MacVirtualMicStatus {
  supported: boolean
  /**
   * Filled in even when `supported` is true, which is what "ok" is for.
   */
  supportReason: 'ok' | 'system-too-old' | 'not-mac'
  platform: string
  darwinKernelVersion: string
  currentMacOsVersion: string | null
  minimumMacOsVersion: string
  microphoneAccess: string
  screenAccess: string
  nativeHelperReady: boolean
  relayDeviceName: string
}

export type WindowsVirtualMicSupportReason =
  | 'not-windows'
  | 'arch-unsupported'
  | 'helper-missing'
  | 'system-too-old'
  | 'loopback-unsupported'
  | 'ok'

export interface WindowsVirtualMicStatus {
  supported: boolean
  supportReason: WindowsVirtualMicSupportReason
  platform: string
  arch: string
  osBuild: number
  minimumOsBuild: number
  processLoopbackSupported: boolean
  processLoopbackError: string
  driverPackageAvailable: boolean
  driverPackageVersion: string
  driverInstalled: boolean
  /**
   * Of the installed driver, and null without a value; `driverPackageVersion` is a separate field
   * and a plain string.
   */
  driverVersion: string | null
  devicePresent: boolean
  deviceStarted: boolean
  deviceProblemCode: number
  interfacePresent: boolean
  relayReady: boolean
  relayProtocolVersion: number
  /**
   * Reported next to `relayProtocolVersion`, so that a reader can compare the two.
   */
  expectedProtocolVersion: number
  activeCaptureStreams: number
  writers: number
  relayRunning: boolean
  relayDeviceName: string
}

/**
 * A cancelled or failed install is also an outcome with a status, so a promise that resolves
 * doesn't yet mean that the driver is installed.
 */
export interface WindowsVirtualMicInstallResult {
  outcome: 'installed' | 'reboot-required' | 'cancelled' | 'failed' | 'unsupported'
  status: WindowsVirtualMicStatus
  message?: string
  errorCode?: string
  /**
   * The type doesn't tie this to the outcome "failed", so test for it before use.
   */
  failureStage?: 'elevation' | 'helper' | 'verify'
  /**
   * May be absent, null or 0; a plain truth test would mix up all three.
   */
  exitCode?: number | null
  rebootRequired: boolean
}
