/** Processes of the shell for scripts. Here they are Node.js, with the port that Electron would give them. */
import { fork } from 'node:child_process'
import { EventEmitter } from 'node:events'
import type { ForkOptions, UtilityProcess as ElectronProcess } from 'electron'
import type { Members } from './settings'

const createParentPort = () => {
  // It ends with the shell, whatever it is doing. Its script may have taken over `process.exit`.
  process.once('disconnect', () => process.kill(process.pid))
  return {
    on: (_event: 'message', listener: (event: { data: unknown }) => void) =>
      void process.on('message', (data) => listener({ data })),
    postMessage: (message: unknown): void => void process.send?.(message),
  }
}
export type ParentPort = ReturnType<typeof createParentPort>

/** Runs in the new process before its script. */
const OPEN_PORT = `data:text/javascript,${encodeURIComponent(`process.parentPort = (${createParentPort})()`)}`

class UtilityProcess extends EventEmitter implements Members<ElectronProcess, 'postMessage' | 'kill'> {
  private readonly child

  constructor(script: string, args: string[], { env }: ForkOptions) {
    super()
    this.child = fork(script, args, {
      env: env as NodeJS.ProcessEnv,
      execArgv: ['--import', OPEN_PORT],
      serialization: 'advanced',
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    })
    this.child.on('message', (message) => this.emit('message', message))
    this.child.once('exit', (code) => this.emit('exit', code ?? 1))
  }

  postMessage(message: unknown): void {
    // Electron, too, drops what is meant for a process that has ended.
    if (this.child.connected) this.child.send(message as object, () => undefined)
  }

  kill(): boolean {
    return this.child.kill()
  }
}

export const utilityProcess = {
  fork: (script: string, args: string[] = [], options: ForkOptions = {}): UtilityProcess =>
    new UtilityProcess(script, args, options),
}
