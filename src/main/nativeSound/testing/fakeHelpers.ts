/** Helper programs that do what a test says, in place of real processes. */
import { EventEmitter } from 'node:events'
import { PassThrough } from 'node:stream'

export class FakeHelper extends EventEmitter {
  readonly pid = 4711
  readonly stdin = new PassThrough()
  readonly stdout = new PassThrough()
  readonly stderr = new PassThrough()
  readonly signals: string[] = []

  constructor(
    readonly program: string,
    readonly args: string[],
    readonly env?: NodeJS.ProcessEnv,
  ) {
    super()
  }

  kill(signal = 'SIGTERM'): boolean {
    this.signals.push(signal)
    return true
  }

  /** Writes records, and hears what the shell makes of them. */
  async write(...records: object[]): Promise<void> {
    this.stdout.write(records.map((record) => `${JSON.stringify(record)}\n`).join(''))
    await turn()
  }

  async exit(code: number | null, signal: string | null = null, errorText = ''): Promise<void> {
    this.stderr.write(errorText)
    await turn()
    this.emit('close', code, signal)
    await turn()
  }
}

/** Lets streams and promises do what they can do now. */
export const turn = (): Promise<void> => new Promise((resolve) => setImmediate(resolve))

export const launched: FakeHelper[] = []

export function spawn(program: string, args: string[], options: { env?: NodeJS.ProcessEnv }): FakeHelper {
  const helper = new FakeHelper(program, args, options.env)
  launched.push(helper)
  return helper
}
