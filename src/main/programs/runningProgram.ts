/** A program that the shell starts, feeds and waits for, whatever kind of process it runs in. */
import { spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'

export interface RunningProgram {
  readonly input: Writable
  readonly output: Readable
  /**
   * Settles when the program has ended: with its exit code, or null when it was ended. An abort, and a program
   * that can't be started, make it fail.
   */
  readonly ended: Promise<number | null>
  kill(): void
}

export type StartProgram = (path: string, args: string[], signal?: AbortSignal) => RunningProgram

/** Lets a program that goes on after a crash of the shell notice it. */
export const programEnvironment = () => ({ ...process.env, ROVUZE_SHELL_PID: String(process.pid) })

export const startProgram: StartProgram = (path, args, signal) => {
  const child = spawn(path, args, {
    env: programEnvironment(),
    signal,
    windowsHide: true,
    stdio: ['pipe', 'pipe', 'inherit'],
  })
  const ended = new Promise<number | null>((resolve, reject) => {
    let failure: Error | undefined
    child.on('error', (error) => (failure ??= error))
    child.once('close', (code) => (failure ? reject(failure) : resolve(code)))
  })
  ended.catch(() => undefined) // whoever feeds the program asks for its end later
  return { input: child.stdin, output: child.stdout, ended, kill: () => void child.kill() }
}
