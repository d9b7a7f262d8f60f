/** Installs the driver of the virtual microphone, with the user's consent to the system. */
import { readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { WindowsVirtualMicInstallResult } from '@shared/desktop/virtualMic'
import { resolveWindowsHelper } from '../../device/nativeParts'
import { findVirtualMicDriverInf } from './driverPackage'
import { runElevated } from './elevation'
import { VIRTUAL_MIC_HELPER } from './helperPrograms'
import { mapVirtualMicInstallOutcome, verifyInstallation } from './installOutcome'
import { readWindowsVirtualMicStatus } from './virtualMicStatus'

/** What the installer leaves in its result file. */
interface InstallReport {
  type?: unknown
  message?: unknown
  rebootRequired?: unknown
}

async function readInstallResultFile(path: string): Promise<InstallReport | null> {
  try {
    const text = await readFile(path, 'utf8')
    return text.trim() ? (JSON.parse(text) as InstallReport | null) : null
  } catch (error) {
    // Without one the installer did not come that far.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      console.warn('[windowsVirtualMic] The result of the installer is unreadable:', error)
    }
    return null
  }
}

async function runInstaller(packageFile: string) {
  const resultFile = join(tmpdir(), `rovuze-vmic-install-${process.pid}-${Date.now()}.json`)
  try {
    const helper = resolveWindowsHelper(VIRTUAL_MIC_HELPER)
    const run = await runElevated(helper, ['install', '--inf', packageFile, '--result', resultFile])
    return { ...run, report: await readInstallResultFile(resultFile) }
  } finally {
    await rm(resultFile, { force: true }).catch(() => undefined) // a leftover in the temporary folder
  }
}

export async function installVirtualMicDriver(): Promise<WindowsVirtualMicInstallResult> {
  const before = await readWindowsVirtualMicStatus()
  if (!before.supported) return { outcome: 'unsupported', status: before, rebootRequired: false }
  const packageFile = findVirtualMicDriverInf()
  if (!packageFile) {
    return {
      outcome: 'failed',
      status: before,
      message: 'Signed driver package (rovuzevmic.inf) is not bundled with this build',
      errorCode: 'driver_package_missing',
      rebootRequired: false,
    }
  }

  const { exitCode, errorText, report } = await runInstaller(packageFile)
  const message = report?.type === 'error' ? String(report.message ?? '') : ''
  const reported = mapVirtualMicInstallOutcome(exitCode, errorText, message)
  const status = await readWindowsVirtualMicStatus()
  const rebootRequired = report?.type === 'installed' && report.rebootRequired === true
  if (reported.outcome !== 'installed') {
    console.warn('[windowsVirtualMic] The driver was not installed:', exitCode, reported)
    return { ...reported, exitCode, status, rebootRequired }
  }
  const verified = verifyInstallation(status, rebootRequired)
  return { ...verified, ...(verified.outcome === 'failed' && { exitCode }), status, rebootRequired }
}
