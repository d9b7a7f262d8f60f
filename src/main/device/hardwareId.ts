/** The machine's own id, asked of the operating system. */
import { win32 } from 'node:path'
import { type RunTool, runTool, windowsSystemFolder } from './systemTools'

export interface HardwareProbe {
  id: string | null
  /** The question itself failed, so that another try may succeed. */
  retryable: boolean
}

const MAC_PROPERTY = /"IOPlatformUUID"\s*=\s*"([^"]+)"/
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

/** Boards without an id report all zeros or all F. */
function normalizeHardwareUuid(text: string): string | null {
  const id = text.trim().toLowerCase()
  return UUID.test(id) && !/^[0-]+$/.test(id) && !/^[f-]+$/.test(id) ? id : null
}

export const powerShellPath = (env = process.env, arch: string = process.arch): string =>
  win32.join(windowsSystemFolder(env, arch), 'WindowsPowerShell', 'v1.0', 'powershell.exe')

const WINDOWS_QUESTION = '(Get-CimInstance -ClassName Win32_ComputerSystemProduct -ErrorAction Stop).UUID'

export async function probeAccessDeviceUuid(
  system: NodeJS.Platform,
  run: RunTool = runTool,
): Promise<HardwareProbe> {
  if (system !== 'darwin' && system !== 'win32') return { id: null, retryable: false }
  try {
    const candidate =
      system === 'darwin'
        ? (MAC_PROPERTY.exec(await run('/usr/sbin/ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice']))?.[1] ??
          '')
        : await run(powerShellPath(), [
            '-NoLogo',
            '-NoProfile',
            '-NonInteractive',
            '-Command',
            WINDOWS_QUESTION,
          ])
    return { id: normalizeHardwareUuid(candidate), retryable: false }
  } catch {
    return { id: null, retryable: true } // not started, failed, too slow or too long
  }
}
