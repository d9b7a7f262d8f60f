/** The machine's own id, asked of the operating system. */
import { execFile } from 'node:child_process'
import { win32 } from 'node:path'
import { promisify } from 'node:util'

export interface HardwareProbe {
  id: string | null
  /** The question itself failed, so that another try may succeed. */
  retryable: boolean
}

export type RunTool = (program: string, args: string[]) => Promise<string>

const MAC_PROPERTY = /"IOPlatformUUID"\s*=\s*"([^"]+)"/
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

const runTool: RunTool = async (program, args) => {
  const limits = { timeout: 5000, maxBuffer: 65_536, windowsHide: true, encoding: 'utf8' } as const
  return (await promisify(execFile)(program, args, limits)).stdout
}

/** Boards without an id report all zeros or all F. */
export function normalizeHardwareUuid(text: string): string | null {
  const id = text.trim().toLowerCase()
  return UUID.test(id) && !/^[0-]+$/.test(id) && !/^[f-]+$/.test(id) ? id : null
}

export function powerShellPath(env = process.env, arch: string = process.arch): string {
  // A 32-bit program sees the 64-bit system folder under another name.
  const folder = arch === 'ia32' && env.PROCESSOR_ARCHITEW6432 ? 'Sysnative' : 'System32'
  const root = env.SystemRoot || 'C:\\Windows'
  return win32.join(root, folder, 'WindowsPowerShell', 'v1.0', 'powershell.exe')
}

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
