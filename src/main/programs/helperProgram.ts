/**
 * Starts a helper that comes with the shell: a native program, or a script of ours. A script runs in a process
 * of Electron's, so that the installed program need not become a Node.js, which would run anybody's scripts
 * with the permissions that people have given to the application.
 */
import { basename, join } from 'node:path'
import { PassThrough } from 'node:stream'
import { utilityProcess } from 'electron'
import { programEnvironment, startProgram, type StartProgram } from './runningProgram'
import type { MessageFromScript, MessageToScript } from './scriptHost'

const startScript: StartProgram = (path, args, signal) => {
  const child = utilityProcess.fork(join(import.meta.dirname, 'scriptHost.cjs'), [path, ...args], {
    env: programEnvironment(),
    serviceName: basename(path),
  })
  const input = new PassThrough()
  const output = new PassThrough()
  const pieces = input[Symbol.asyncIterator]()
  let exitCode: number | null = null

  async function sendNext(): Promise<void> {
    const { value, done } = await pieces.next()
    child.postMessage((done ? null : value) satisfies MessageToScript)
  }
  child.on('message', (message: MessageFromScript) => {
    if (message === 'next') return void sendNext().catch(() => undefined) // the process has ended
    if (typeof message !== 'number') return void output.write(message)
    exitCode = message
    child.kill()
  })

  // Unheard, it would be an error of the shell itself, which people are shown. The exit follows in any case.
  child.on('error', (type, location) =>
    console.error(`[shell] ${basename(path)} has failed: ${type}`, location),
  )

  const kill = (): void => void child.kill()
  signal?.addEventListener('abort', kill)
  const ended = new Promise<number | null>((resolve, reject) => {
    child.once('exit', () => {
      signal?.removeEventListener('abort', kill)
      input.destroy()
      output.end()
      if (signal?.aborted) reject(signal.reason)
      else resolve(exitCode)
    })
  })
  ended.catch(() => undefined) // whoever feeds the script asks for its end later
  return { input, output, ended, kill }
}

export const startHelper: StartProgram = (path, args, signal) =>
  (path.endsWith('.mjs') ? startScript : startProgram)(path, args, signal)
