/** A socket without a network, for tests. */
export class FakeSocket extends EventTarget {
  static readonly OPEN = 1
  static readonly CLOSED = 3
  static all: FakeSocket[] = []
  static get last(): FakeSocket {
    return FakeSocket.all.at(-1)!
  }

  readyState = 0
  bufferedAmount = 0
  readonly sent: (string | ArrayBuffer)[] = []
  readonly closedWith: { code?: number; reason?: string }[] = []

  constructor(readonly url: string) {
    super()
    FakeSocket.all.push(this)
  }

  send(data: string | ArrayBuffer): void {
    this.sent.push(data)
  }

  /** Like a dead line, it never reports the close by itself. */
  close(code?: number, reason?: string): void {
    this.readyState = 2
    this.closedWith.push({ code, reason })
  }

  /** Actions of the messages sent so far. */
  get actions(): string[] {
    return this.texts.map(({ action }) => action)
  }

  get texts(): { action: string; data?: unknown }[] {
    return this.sent.filter((data) => typeof data === 'string').map((text) => JSON.parse(text))
  }

  /** First byte of each frame of sound. */
  get marks(): number[] {
    return this.sent.filter((data) => typeof data !== 'string').map((frame) => new Uint8Array(frame)[0]!)
  }

  opens(): void {
    this.readyState = FakeSocket.OPEN
    this.dispatchEvent(new Event('open'))
  }

  says(message: unknown): void {
    const data = typeof message === 'string' ? message : JSON.stringify(message)
    this.dispatchEvent(new MessageEvent('message', { data }))
  }

  fails(): void {
    this.dispatchEvent(new Event('error'))
  }

  closes(code: number, reason = '', wasClean = code === 1000): void {
    this.readyState = FakeSocket.CLOSED
    this.dispatchEvent(Object.assign(new Event('close'), { code, reason, wasClean }))
  }
}
