/*
 * Stands in for a Worker in tests of the page: what the page posts piles up in asked without its
 * channel tag, while says and fails dispatch the events a real worker would cause. Each instance
 * joins the static list, which outlives a test unless it is reset.
 */
import { CHANNEL } from '../worker/workerMessages'
import type { PageMessage, WorkerEvent } from '../worker/workerMessages'

/** The page's end of a worker that does nothing by itself, for tests. */
export class FakeWorker extends EventTarget {
  static all: FakeWorker[] = []
  readonly asked: PageMessage[] = []
  isTerminated = false

  constructor(
    _url?: unknown,
    readonly options: WorkerOptions = {},
  ) {
    super()
    FakeWorker.all.push(this)
  }
  postMessage({ channel, ...message }: PageMessage & { channel: string }): void {
    if (channel === CHANNEL) this.asked.push(message as PageMessage)
  }
  terminate(): void {
    this.isTerminated = true
  }
  says(event: WorkerEvent): void {
    this.dispatchEvent(new MessageEvent('message', { data: { ...event, channel: CHANNEL } }))
  }
  fails(): void {
    this.dispatchEvent(Object.assign(new Event('error'), { message: 'broken' }))
  }
  types(): string[] {
    return this.asked.map(({ type }) => type)
  }
}
