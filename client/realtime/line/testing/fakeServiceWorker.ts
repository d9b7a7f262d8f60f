/**
 * The core transport worker with a service inside it, for tests in a real browser: the service runs
 * every task at once, notes when each frame of sound arrives, and tells its notes when asked.
 */
import { WorkerSocket } from '../worker/workerSocket'
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { CHANNEL, untag } from '../worker/workerMessages'
import type { PageMessage } from '../worker/workerMessages'

export interface HeardFrame {
  at: number
  firstSample: number
}

class ServiceSocket extends FakeSocket {
  private readonly heard: HeardFrame[] = []

  constructor(url: string) {
    super(url)
    setTimeout(() => this.opens(), 0)
  }

  override send(data: string | ArrayBuffer): void {
    if (typeof data !== 'string') {
      this.heard.push({ at: Date.now(), firstSample: new Int16Array(data)[0]! })
      return
    }
    const { action } = JSON.parse(data) as { action: string }
    if (action === 'ping') queueMicrotask(() => this.says({ action: 'pong' }))
    else if (action === 'start') this.says({ action: 'start_response', data: { status: 'running' } })
    else if (action === 'pause') this.says({ action: 'heard', data: this.heard })
  }
}

const worker = new WorkerSocket({
  post: (event) => self.postMessage({ ...event, channel: CHANNEL }),
  openSocket: (url) => new ServiceSocket(url) as unknown as WebSocket,
})

self.addEventListener('message', (event: MessageEvent<unknown>) => {
  const message = untag<PageMessage>(event.data)
  if (message) worker.handle(message)
})
