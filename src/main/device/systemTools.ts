/** Programs of the operating system that are asked a short question. */
import { execFile } from 'node:child_process'
import { win32 } from 'node:path'
import { promisify } from 'node:util'

interface ToolOptions {
  timeout?: number
  env?: NodeJS.ProcessEnv
}

export type RunTool = (program: string, args: string[], options?: ToolOptions) => Promise<string>

export const runTool: RunTool = async (program, args, options) => {
  const limits = { timeout: 5000, maxBuffer: 65_536, windowsHide: true, encoding: 'utf8' } as const
  return (await promisify(execFile)(program, args, { ...limits, ...options })).stdout
}

/** Called by name alone, a program would also be looked for in the working directory. */
export function windowsSystemFolder(env = process.env, arch: string = process.arch): string {
  // A 32-bit program sees the 64-bit system folder under another name.
  const folder = arch === 'ia32' && env.PROCESSOR_ARCHITEW6432 ? 'Sysnative' : 'System32'
  return win32.join(env.SystemRoot || 'C:\\Windows', folder)
}
