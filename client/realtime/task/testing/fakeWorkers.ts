/** Runs the worker that owns the task's socket on this thread, with messages that take their time. */
import { WorkerSocket } from '@/realtime/line/worker/workerSocket'
import { CHANNEL, untag, type PageMessage } from '@/realtime/line/worker/workerMessages'

/** Delivers on a later turn, in the order in which things were posted. */
function createMailbox<T>(receive: (message: T) => void): (message: T) => void {
  const waiting: T[] = []
  return (message) => {
    waiting.push(message)
    setTimeout(() => receive(waiting.shift()!), 0)
  }
}

export function createWorkerClass(openSocket: (url: string) => WebSocket) {
  return class InlineWorker extends EventTarget {
    private readonly deliver: ((message: PageMessage) => void) | null

    constructor(_script: URL, options: WorkerOptions) {
      super()
      const post = createMailbox<object>((posted) =>
        this.dispatchEvent(new MessageEvent('message', { data: { ...posted, channel: CHANNEL } })),
      )
      // Other workers never start; whoever asked for them does without.
      const isOurs = options.name === 'rovuze-core-trans-websocket'
      const core = isOurs ? new WorkerSocket({ openSocket, post }) : null
      this.deliver = core && createMailbox((message) => core.handle(message))
    }

    postMessage(data: unknown): void {
      const message = untag<PageMessage>(data)
      if (message) this.deliver?.(message)
    }

    terminate(): void {}
  }
}
