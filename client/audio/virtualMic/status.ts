/** What the shell says of the virtual microphones, and whether they can be used. */
import { TRANSLATION_MIC_NAME } from '@shared/desktop/soundDevices'
import type { MacVirtualMicStatus, WindowsVirtualMicStatus } from '@shared/desktop/virtualMic'

/** Stands for a shell that has no virtual microphone of macOS. */
export const defaultMacVirtualMicStatus: Readonly<MacVirtualMicStatus> = {
  supported: false,
  supportReason: 'not-mac',
  platform: '',
  darwinKernelVersion: '',
  currentMacOsVersion: null,
  minimumMacOsVersion: '14.2',
  microphoneAccess: 'unknown',
  screenAccess: 'unknown',
  nativeHelperReady: false,
  relayDeviceName: TRANSLATION_MIC_NAME,
}

export const createDefaultWindowsVirtualMicStatus = (): WindowsVirtualMicStatus => ({
  supported: false,
  supportReason: 'not-windows',
  platform: '',
  arch: '',
  osBuild: 0,
  minimumOsBuild: 19_041,
  processLoopbackSupported: false,
  processLoopbackError: '',
  driverPackageAvailable: false,
  driverPackageVersion: '1.0.0.0',
  driverInstalled: false,
  driverVersion: null,
  devicePresent: false,
  deviceStarted: false,
  deviceProblemCode: 0,
  interfacePresent: false,
  relayReady: false,
  relayProtocolVersion: 0,
  expectedProtocolVersion: 0,
  activeCaptureStreams: 0,
  writers: 0,
  relayRunning: false,
  relayDeviceName: TRANSLATION_MIC_NAME,
})

/** The driver is there and speaks the relay's language. Shells that name no version expect the first. */
export function isWindowsVirtualMicReady(status: WindowsVirtualMicStatus): boolean {
  const { driverInstalled, interfacePresent, relayReady, relayProtocolVersion } = status
  const expected: number | undefined = status.expectedProtocolVersion
  return (
    driverInstalled &&
    interfacePresent &&
    relayReady &&
    relayProtocolVersion > 0 &&
    relayProtocolVersion === (expected ?? 1)
  )
}

/** Why the user needs somebody else's virtual cable. */
export type WindowsVirtualMicFallback = 'unsupported-system' | 'driver-load-failed' | 'driver-package-missing'

export function classifyWindowsVirtualMicFallback(
  status: WindowsVirtualMicStatus,
  { rebootPending = false }: { rebootPending?: boolean } = {},
): WindowsVirtualMicFallback | null {
  if (!status.supported) return status.supportReason === 'not-windows' ? null : 'unsupported-system'
  if (status.driverInstalled) {
    if (rebootPending || isWindowsVirtualMicReady(status)) return null
    if (!status.interfacePresent) return 'driver-load-failed'
  }
  return status.driverPackageAvailable ? null : 'driver-package-missing'
}
