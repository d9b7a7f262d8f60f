import { installArrayFallbacks } from '@shared/util/arrayFallbacks'
import { WorkerSocket } from './workerSocket'
import { CHANNEL, untag } from './workerMessages'
import type { PageMessage } from './workerMessages'

installArrayFallbacks()

/** The worker's own script: connects the logic to the thread that it runs on. */
const worker = new WorkerSocket({
  post: (event) => self.postMessage({ ...event, channel: CHANNEL }),
  openSocket: (url) => new WebSocket(url),
})

self.addEventListener('message', (event: MessageEvent<unknown>) => {
  const message = untag<PageMessage>(event.data)
  if (message) worker.handle(message)
})
