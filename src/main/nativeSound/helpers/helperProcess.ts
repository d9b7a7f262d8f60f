/** A helper that runs until it is told to end, and writes one JSON record a line. */
import { spawn } from 'node:child_process'
import { createRecordReader, type RecordListener } from './recordReader'

const KEPT_ERROR_TEXT = 4096

export interface HelperExit {
  code: number | null
  signal: NodeJS.Signals | null
  /** The last that the helper wrote as an error. */
  message: string | undefined
}

export interface HelperListener extends RecordListener {
  /** The process could not be started, or not be reached. */
  hearError(error: Error): void
  hearExit(exit: HelperExit): void
}

export interface HelperProcess {
  readonly hasStarted: boolean
  readonly exited: Promise<void>
  terminate(): void
  /** Calls back when that fails. */
  closeInput(onFailure?: () => void): void
}

/** What is said of a helper that ended without a word. */
export const exitText = (helperName: string, codeOrSignal: number | string | null): string =>
  `${helperName} exited (${codeOrSignal})`

export function launchHelper(
  program: string,
  args: string[],
  listener: HelperListener,
  env: NodeJS.ProcessEnv = process.env,
): HelperProcess {
  const child = spawn(program, args, { env, windowsHide: true })
  let errorText = ''
  // A decoder behind each stream keeps characters whole that come in two pieces.
  child.stdout.setEncoding('utf8').on('data', createRecordReader(listener))
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    errorText = (errorText + text).slice(-KEPT_ERROR_TEXT)
  })
  let hearInputFailure = (): void => undefined
  child.stdin.on('error', () => hearInputFailure())
  child.on('error', (error) => listener.hearError(error))
  const exited = new Promise<void>((resolve) => {
    // The exit itself may come before the last output.
    child.once('close', (code, signal) => {
      listener.hearExit({ code, signal, message: errorText.trim() || undefined })
      resolve()
    })
  })
  return {
    hasStarted: child.pid !== undefined,
    exited,
    terminate: () => void child.kill(),
    closeInput(onFailure) {
      if (onFailure) hearInputFailure = onFailure
      child.stdin.end()
    },
  }
}
