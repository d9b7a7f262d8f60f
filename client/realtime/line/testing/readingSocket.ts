import { FakeSocket } from '@/core/socket/testing/fakeSocket'

const BYTES_PER_MS = 32

/** Leads to a service that reads at its own pace what the buffers on the way took at once, pings included. */
export class ReadingSocket extends FakeSocket {
  /** Of sound, as a multiple of the speed at which it was said. */
  pace = Number.POSITIVE_INFINITY
  roundTripMs = 50
  pongsToSkip = 0
  onRead: (sound: ArrayBuffer) => void = () => undefined
  /** When it will have read everything that was sent so far. */
  private doneAt = 0

  override send(data: string | ArrayBuffer): void {
    super.send(data)
    const now = performance.now()
    const readingMs = typeof data === 'string' ? 0 : data.byteLength / BYTES_PER_MS / this.pace
    this.doneAt = Math.max(this.doneAt, now) + readingMs
    setTimeout(() => this.read(data), this.doneAt - now + this.roundTripMs / 2)
  }

  private read(data: string | ArrayBuffer): void {
    if (typeof data !== 'string') return this.onRead(data)
    if (JSON.parse(data).action !== 'ping') return
    if (this.pongsToSkip > 0) this.pongsToSkip -= 1
    else setTimeout(() => this.says({ action: 'pong' }), this.roundTripMs / 2)
  }
}
