import type { WebSocket } from 'ws'
import { languagesOf, Recogniser } from './recogniser'

export type TaskState = 'running' | 'paused' | 'ended'

export type Message = Record<string, unknown> & { action: string }

/** One interpretation task: what it heard, what it said, and the socket that it lives on now. */
export class LiveTask {
  state: TaskState = 'running'
  socket: WebSocket | null = null
  readonly startedAt = Date.now()
  start: Record<string, unknown>
  private readonly pieces: Buffer[] = []
  private readonly recogniser: Recogniser

  constructor(
    readonly id: number,
    readonly userId: string,
    start: Record<string, unknown>,
    private readonly remainingSeconds: () => number,
    private readonly post: (socket: WebSocket, message: Message) => void,
  ) {
    this.start = start
    this.recogniser = new Recogniser(languagesOf(start), ({ action, data }) => {
      if (!this.socket) return
      this.post(this.socket, { action, data: { ...data, remainingTime: this.remainingSeconds() } })
    })
  }

  get audioMs(): number {
    return this.recogniser.audioMs
  }

  get audio(): Buffer {
    return Buffer.concat(this.pieces)
  }

  hear(pcm: Buffer): void {
    if (this.state !== 'running') return
    this.pieces.push(pcm)
    this.recogniser.hear(pcm)
  }

  attach(socket: WebSocket, start: Record<string, unknown>): void {
    this.socket = socket
    this.start = start
    this.recogniser.setLanguages(languagesOf(start))
    this.state = 'running'
  }

  pause(): void {
    this.recogniser.flush()
    this.state = 'paused'
  }

  end(): void {
    if (this.state === 'running') this.recogniser.flush()
    this.state = 'ended'
  }

  /** Cuts the line as a broken network does: no close frame. */
  drop(): void {
    this.socket?.terminate()
  }
}
