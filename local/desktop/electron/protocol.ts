/** The browser's debugging protocol on a pipe: when the shell ends, however it ends, so does the browser. */
import type { Readable, Writable } from 'node:stream'
import type { Protocol } from '../../../node_modules/playwright-core/types/protocol'

type Commands = Protocol.CommandParameters
type Answers = Protocol.CommandReturnValues
export type Events = Protocol.Events
export type { Protocol }

interface Incoming {
  id?: number
  method?: keyof Events
  params?: unknown
  sessionId?: string
  result?: unknown
  error?: { message: string }
}

type Listener = (params: never, sessionId: string | undefined) => void

/** Sends a command to one page. */
export type PageCommand = <Name extends keyof Commands & keyof Answers>(
  method: Name,
  params?: Commands[Name],
) => Promise<Answers[Name]>

class ProtocolError extends Error {}

/**
 * Commands and events share one pipe as JSON texts, each ended by a zero byte. `send` files a
 * callback under a fresh number, `read` cuts the incoming bytes into messages, and `hear` hands a
 * message to its callback or to the listeners of its event.
 */
export class ProtocolPipe {
  private lastId = 0
  /**
   * Bytes of a message whose zero byte hasn't come yet. They are kept undecoded, as a chunk may
   * break off inside a letter of several bytes.
   */
  private unfinished: Buffer[] = []
  private readonly waiting = new Map<number, (message: Incoming) => void>()
  private readonly listeners = new Map<string, Listener[]>()

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (data: Buffer) => this.read(data))
    // The browser may be gone before the last command is written; its end is heard elsewhere.
    output.on('error', () => this.end())
    input.on('close', () => this.end())
  }

  send<Name extends keyof Commands & keyof Answers>(
    method: Name,
    params?: Commands[Name],
    sessionId?: string,
  ): Promise<Answers[Name]> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId
      this.waiting.set(id, ({ result, error }) => {
        if (error) reject(new ProtocolError(`${method}: ${error.message}`))
        else resolve(result as Answers[Name])
      })
      // The callback is filed before this, so that `end` rejects this command too when the pipe is
      // already shut; otherwise its promise would stay open.
      if (this.output.writable) this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
      else this.end()
    })
  }

  on<Name extends keyof Events>(
    method: Name,
    listener: (params: Events[Name], sessionId: string | undefined) => void,
  ): void {
    // A new array rather than a push: a listener that is added while an event is being told first
    // hears the next one.
    this.listeners.set(method, [...(this.listeners.get(method) ?? []), listener as Listener])
  }

  /**
   * When `A\0B` comes in, A is heard and B is kept; a following `C\0` then completes BC.
   */
  private read(data: Buffer): void {
    let start = 0
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      const text = Buffer.concat([...this.unfinished, data.subarray(start, end)]).toString()
      this.unfinished = []
      start = end + 1
      this.hear(JSON.parse(text) as Incoming)
    }
    if (start < data.length) this.unfinished.push(data.subarray(start))
  }

  private hear(message: Incoming): void {
    if (message.id !== undefined) {
      this.waiting.get(message.id)?.(message)
      this.waiting.delete(message.id)
    } else if (message.method) {
      for (const listener of this.listeners.get(message.method) ?? []) {
        listener(message.params as never, message.sessionId)
      }
    }
  }

  private end(): void {
    // The callbacks just settle promises, whose followers run later, so no new command gets into
    // the map during this loop.
    for (const answer of this.waiting.values()) answer({ error: { message: 'The browser has ended' } })
    this.waiting.clear()
  }
}
