/** What an attempt to install the driver came to, told by its traces. */
import type { WindowsVirtualMicInstallResult, WindowsVirtualMicStatus } from '@shared/desktop/virtualMic'
import { ELEVATION_ERROR, LAUNCH_FAILURE } from './elevation'
import { isVirtualMicDriverReady } from './virtualMicStatus'

type InstallOutcome = Omit<WindowsVirtualMicInstallResult, 'status' | 'rebootRequired'>

const ERROR_CODES: [RegExp, string][] = [
  [/not bundled/i, 'driver_package_missing'],
  [/did not appear/i, 'device_not_created'],
  [/did not start|problem code/i, 'device_not_started'],
  [/administrator|elevation required/i, 'elevation_required'],
  [/UpdateDriverForPlugAndPlayDevices/i, 'update_driver_failed'],
  [/SetupDi/i, 'setupapi_failed'],
  [/INF file not found/i, 'inf_not_found'],
  [/powershell|Start-Process|execution policy/i, 'elevation_launcher_failed'],
  [/\btime(?:d ?| )?out\b|ETIMEDOUT/i, 'timeout'],
]
/** Failures of the system's own functions, which come with a number. */
const NUMBERED = ['update_driver_failed', 'setupapi_failed']
const WIN32_ERROR = /win32 error\D{0,10}(\d{1,10})(?!\d)/i

export function classifyVirtualMicInstallError(message: string): string {
  const code = ERROR_CODES.find(([phrase]) => phrase.test(message))?.[1] ?? 'unknown'
  const number = NUMBERED.includes(code) && WIN32_ERROR.exec(message)?.[1]
  return number ? `${code}_${number}` : code
}

const ERROR_CANCELLED = 1223
const CANCELLED = /\bcancell?ed by the user\b|ERROR_CANCELLED|0x800704C7/i
const NOT_ELEVATED = 3

export function mapVirtualMicInstallOutcome(
  exitCode: number | null,
  errorText: string,
  resultMessage = '',
): InstallOutcome {
  const error = errorText.trim()
  const result = resultMessage.trim()
  const failed = (
    failureStage: InstallOutcome['failureStage'],
    errorCode: string,
    message: string,
  ): InstallOutcome => ({ outcome: 'failed', ...(failureStage && { failureStage }), errorCode, message })

  if (exitCode === 0) return { outcome: 'installed' }
  if (exitCode === ERROR_CANCELLED || CANCELLED.test(error)) {
    return { outcome: 'cancelled', failureStage: 'elevation' }
  }
  if (error.startsWith(LAUNCH_FAILURE)) {
    if (error.endsWith('timeout')) return failed(undefined, 'timeout', error)
    return failed('elevation', 'elevation_launcher_failed', error)
  }
  if (result) return failed('helper', classifyVirtualMicInstallError(result), result)
  if (error.includes(ELEVATION_ERROR)) {
    return failed('elevation', 'elevation_failed', error.replace(ELEVATION_ERROR, ''))
  }
  if (exitCode === NOT_ELEVATED) return failed('helper', 'elevation_required', error || 'elevation required')
  return failed(
    'helper',
    exitCode === null ? 'unknown' : 'helper_failed',
    `installer exited with code ${exitCode ?? 'unknown'}`,
  )
}

/** An installer that reports success is believed only when the system shows a working device. */
export function verifyInstallation(status: WindowsVirtualMicStatus, rebootRequired: boolean): InstallOutcome {
  if (isVirtualMicDriverReady(status)) return { outcome: 'installed' }
  if (rebootRequired) return { outcome: 'reboot-required' }
  const failed = (errorCode: string, message: string): InstallOutcome => ({
    outcome: 'failed',
    failureStage: 'verify',
    errorCode,
    message,
  })
  const { interfacePresent, relayReady, relayProtocolVersion, expectedProtocolVersion } = status
  if (interfacePresent && relayReady && relayProtocolVersion !== expectedProtocolVersion) {
    return failed('relay_protocol_mismatch', 'Driver relay protocol mismatch after installation')
  }
  if (status.driverInstalled) {
    const problem = `problem code ${status.deviceProblemCode}`
    return failed('device_not_started', `Driver installed but the device did not start (${problem})`)
  }
  return failed('device_not_created', 'Installer reported success but the device did not appear')
}
