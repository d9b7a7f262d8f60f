export type Lane = 'background' | 'export'

/** Two lanes of one job at a time, so that somebody's export never waits behind the background's work. */
export class ArchiveQueue {
  private readonly running = new Set<Lane>()
  private readonly pending: Record<Lane, Map<string, () => Promise<void>>> = {
    background: new Map(),
    export: new Map(),
  }

  /** An abort takes a waiting job out; one that runs must watch the signal itself. */
  run<T>(key: string, lane: Lane, signal: AbortSignal, job: () => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      signal.throwIfAborted()
      const withdraw = (): void => {
        for (const waiting of Object.values(this.pending)) waiting.delete(key)
        reject(signal.reason)
      }
      signal.addEventListener('abort', withdraw)
      this.pending[lane].set(key, () => {
        signal.removeEventListener('abort', withdraw)
        return Promise.resolve().then(job).then(resolve, reject)
      })
      this.pump(lane)
    })
  }

  promote(key: string): void {
    const start = this.pending.background.get(key)
    if (!start) return
    this.pending.background.delete(key)
    this.pending.export.set(key, start)
    this.pump('export')
  }

  private pump(lane: Lane): void {
    const [oldest] = this.pending[lane]
    if (!oldest || this.running.has(lane)) return
    const [key, start] = oldest
    this.pending[lane].delete(key)
    this.running.add(lane)
    void start().then(() => {
      this.running.delete(lane)
      this.pump(lane)
    })
  }
}
