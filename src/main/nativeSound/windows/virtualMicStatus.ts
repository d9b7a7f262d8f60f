/** Whether the virtual microphone of Windows can work on this machine, and what is missing. */
import { TRANSLATION_MIC_NAME } from '@shared/desktop/soundDevices'
import type { WindowsVirtualMicStatus, WindowsVirtualMicSupportReason } from '@shared/desktop/virtualMic'
import { isWindows, systemName } from '@shared/systemName'
import { isWindowsHelperAvailable, resolveWindowsHelper } from '../../device/nativeParts'
import { runHelperCommand } from '../helpers/runHelperCommand'
import { findVirtualMicDriverInf } from './driverPackage'
import { VIRTUAL_MIC_HELPER } from './helperPrograms'
import { virtualMicRelay } from './relay'

/**
 * Applies when the helper names no minimum, or names 0.
 */
const MINIMUM_OS_BUILD = 19_041
const DRIVER_PACKAGE_VERSION = '1.0.0.0'

/**
 * What the shell finds out by itself, without starting the helper.
 */
export interface VirtualMicFacts {
  platform: string
  arch: string
  isHelperAvailable: boolean
  driverPackageAvailable: boolean
  relayRunning: boolean
}

/** What the helper answers; older ones leave out fields. */
export type HelperStatus = Partial<
  Pick<
    WindowsVirtualMicStatus,
    | 'arch'
    | 'osBuild'
    | 'minimumOsBuild'
    | 'processLoopbackSupported'
    | 'processLoopbackError'
    | 'driverInstalled'
    | 'driverVersion'
    | 'devicePresent'
    | 'deviceStarted'
    | 'deviceProblemCode'
    | 'interfacePresent'
    | 'relayReady'
    | 'relayProtocolVersion'
    | 'expectedProtocolVersion'
    | 'activeCaptureStreams'
    | 'writers'
  >
> & { type?: string; osSupported?: boolean }

/**
 * Fills in what a helper left out, mostly with the value that promises least. Loopback is the
 * exception: only an explicit false denies it, so a helper that doesn't mention it passes. An
 * absent build becomes 0, which is below the default minimum and so counts as too old.
 */
function helperFields(status: HelperStatus) {
  return {
    osBuild: status.osBuild ?? 0,
    minimumOsBuild: status.minimumOsBuild || MINIMUM_OS_BUILD,
    processLoopbackSupported: status.processLoopbackSupported !== false,
    processLoopbackError: status.processLoopbackError ?? '',
    driverInstalled: Boolean(status.driverInstalled),
    driverVersion: status.driverVersion ?? null,
    devicePresent: Boolean(status.devicePresent),
    deviceStarted: Boolean(status.deviceStarted),
    deviceProblemCode: status.deviceProblemCode ?? 0,
    interfacePresent: Boolean(status.interfacePresent),
    relayReady: Boolean(status.relayReady),
    relayProtocolVersion: status.relayProtocolVersion ?? 0,
    expectedProtocolVersion: status.expectedProtocolVersion ?? 0,
    activeCaptureStreams: status.activeCaptureStreams ?? 0,
    writers: status.writers ?? 0,
  }
}

/**
 * The first reason that applies wins, so the order decides what people are told. The raw status is
 * needed beside the fields because these leave out its arch and osSupported.
 */
function supportReason(
  { platform, arch, isHelperAvailable }: VirtualMicFacts,
  { osBuild, minimumOsBuild, processLoopbackSupported }: ReturnType<typeof helperFields>,
  status: HelperStatus | null,
): WindowsVirtualMicSupportReason {
  if (platform !== 'win32') return 'not-windows'
  if (arch !== 'x64') return 'arch-unsupported'
  if (!isHelperAvailable || !status) return 'helper-missing'
  // Compared before loopback, so that build 19040 without loopback is told as too old and not as
  // lacking a feature.
  if (osBuild < minimumOsBuild) return 'system-too-old'
  if (!processLoopbackSupported) return 'loopback-unsupported'
  // An answer without osSupported is refused as well.
  if (status.osSupported !== true) return 'system-too-old'
  // The helper's answer can differ from the architecture of this process: an x64 process with a
  // helper that reports arm64 ends here.
  return status.arch === 'x64' ? 'ok' : 'arch-unsupported'
}

export function buildWindowsVirtualMicStatus(
  facts: VirtualMicFacts,
  helperStatus: HelperStatus | null,
): WindowsVirtualMicStatus {
  // Without a status the fields must not claim loopback, which an empty object would do. The
  // reason doesn't depend on this, since a null status is noticed before the fields are looked at.
  const fields = helperFields(helperStatus ?? { processLoopbackSupported: false })
  const reason = supportReason(facts, fields, helperStatus)
  return {
    supported: reason === 'ok',
    supportReason: reason,
    platform: facts.platform,
    arch: facts.arch,
    ...fields,
    driverPackageAvailable: facts.driverPackageAvailable,
    driverPackageVersion: DRIVER_PACKAGE_VERSION,
    relayRunning: facts.relayRunning,
    relayDeviceName: TRANSLATION_MIC_NAME,
  }
}

async function queryWindowsVirtualMicHelper(): Promise<HelperStatus> {
  const { stdout } = await runHelperCommand(resolveWindowsHelper(VIRTUAL_MIC_HELPER), ['status'])
  // The helper may print other lines first, so the first one that begins with a brace is taken.
  // JSON.parse ignores a carriage return at its end.
  const line = stdout.split('\n').find((one) => one.trim().startsWith('{'))
  if (!line) throw new Error('Windows virtual mic helper returned no status line')
  const status = JSON.parse(line) as HelperStatus
  // Valid JSON of another type is no status. The error ends in the catch of
  // readWindowsVirtualMicStatus, like a helper that fails or prints nothing useful.
  if (status.type !== 'status') throw new Error(`Unexpected helper status payload: ${status.type}`)
  return status
}

/** Never fails: a helper that can't be asked counts as missing. */
export async function readWindowsVirtualMicStatus(): Promise<WindowsVirtualMicStatus> {
  const facts: VirtualMicFacts = {
    platform: systemName,
    arch: process.arch,
    isHelperAvailable: isWindowsHelperAvailable(VIRTUAL_MIC_HELPER),
    driverPackageAvailable: findVirtualMicDriverInf() !== null,
    relayRunning: virtualMicRelay.isRunning(),
  }
  // The facts alone already settle the reason here, so no helper is started.
  if (!isWindows || facts.arch !== 'x64' || !facts.isHelperAvailable) {
    return buildWindowsVirtualMicStatus(facts, null)
  }
  try {
    return buildWindowsVirtualMicStatus(facts, await queryWindowsVirtualMicHelper())
  } catch (error) {
    console.warn('[windowsVirtualMic] The state of the virtual microphone is unknown:', error)
    return buildWindowsVirtualMicStatus(facts, null)
  }
}

/**
 * The version must be above 0 because 0 stands for one that the helper didn't give: two absent
 * versions would otherwise count as equal.
 */
export const isVirtualMicDriverReady = (status: WindowsVirtualMicStatus): boolean =>
  status.driverInstalled &&
  status.interfacePresent &&
  status.relayReady &&
  status.relayProtocolVersion > 0 &&
  status.relayProtocolVersion === status.expectedProtocolVersion
