/** Short names for what the virtual microphone's programs complain about. */

/** What the message contains, and its name; `*` takes the system's error number along. */
type Rule = readonly [sign: RegExp, code: string]

/**
 * The first matching rule wins, so order decides when a message fits several. "SetupDi call timed
 * out" becomes setupapi_failed, not timeout, because the broad timeout rule stands last. A new
 * narrow rule belongs above the wider ones it overlaps with.
 */
const INSTALL_RULES: readonly Rule[] = [
  [/not bundled/i, 'driver_package_missing'],
  [/did not appear/i, 'device_not_created'],
  [/did not start|problem code/i, 'device_not_started'],
  [/administrator|elevation required/i, 'elevation_required'],
  [/UpdateDriverForPlugAndPlayDevices/i, 'update_driver_failed*'],
  [/SetupDi/i, 'setupapi_failed*'],
  [/INF file not found/i, 'inf_not_found'],
  [/powershell|Start-Process|execution policy/i, 'elevation_launcher_failed'],
  [/timed? ?out/i, 'timeout'],
]

/**
 * The bare word "exited" is tried last, so a message that also names a failed call keeps the more
 * telling code. The same first-match order applies as for the install rules.
 */
const RELAY_RULES: readonly Rule[] = [
  [/not installed or not started/i, 'relay_driver_missing'],
  [/protocol mismatch/i, 'relay_protocol_mismatch'],
  [/start timeout/i, 'relay_start_timeout'],
  [/failed to open relay interface/i, 'relay_open_failed*'],
  [/IOCTL_ROVUZE_VMIC_WRITE/i, 'relay_write_failed*'],
  [/IOCTL_ROVUZE_VMIC_QUERY/i, 'relay_query_failed*'],
  [/ActivateAudioInterfaceAsync|IAudioClient/i, 'loopback_activate_failed'],
  [/build 19041|process loopback requires/i, 'loopback_unsupported'],
  [/helper binary not found/i, 'helper_missing'],
  [/exited/i, 'relay_exited'],
]

/**
 * Takes the digits after "win32 error", in upper or lower case: relay_open_failed with "Win32
 * error 5" gives relay_open_failed_5. Without such a number the code stays bare.
 */
export function appendWin32ErrorCode(code: string, message: string): string {
  const number = /win32 error (\d{1,10})/i.exec(message)?.[1]
  return number ? `${code}_${number}` : code
}

function classify(message: string, rules: readonly Rule[]): string {
  // An empty message fits no rule and ends as unknown.
  const code = rules.find(([sign]) => sign.test(message))?.[1] ?? 'unknown'
  // The star is a marker inside the tables and is cut off here, so it never reaches the caller.
  return code.endsWith('*') ? appendWin32ErrorCode(code.slice(0, -1), message) : code
}

export const classifyWindowsVirtualMicInstallError = (message = ''): string =>
  classify(message, INSTALL_RULES)
export const classifyWindowsVirtualMicRelayError = (message = ''): string => classify(message, RELAY_RULES)
