/**
 * Evidence that waits for the network: a few records, each belonging to the identity under which it was
 * made. Shared by the request diagnostics and the uplink's evidence.
 */
import { quietly } from '../quietly'

const MAX_WAITING_EVIDENCE = 12
const MAX_EVIDENCE_AGE_MS = 30 * 60_000

export interface EvidenceQueueOptions<T> {
  /** The monitoring identity of this moment; entries of another one are dropped. */
  identity: () => string | null
  isOnline: () => boolean
  /** Whether the monitoring service took the record; the queue stops at the first refusal. */
  send: (record: T) => boolean
  now?: () => number
}

export interface EvidenceQueue<T> {
  /**
   * Lets a record wait. When the queue is full an ordinary record is dropped, while an important one
   * takes the place of the second-oldest: the first record of a series of failures tells the most.
   */
  add(record: T, important: boolean): void
  flush(): void
  readonly size: number
}

interface Entry<T> {
  identity: string | null
  at: number
  record: T
}

export function createEvidenceQueue<T>(options: EvidenceQueueOptions<T>): EvidenceQueue<T> {
  const { identity, isOnline, send, now = Date.now } = options
  let waiting: Entry<T>[] = []

  function flush(): void {
    const current = identity()
    const oldest = now() - MAX_EVIDENCE_AGE_MS
    waiting = waiting.filter((entry) => entry.identity === current && entry.at >= oldest)
    while (waiting.length > 0 && isOnline() && send(waiting[0]!.record)) waiting.shift()
  }

  if (typeof window !== 'undefined') window.addEventListener('online', () => quietly(flush, undefined))

  return {
    add(record, important) {
      if (waiting.length >= MAX_WAITING_EVIDENCE) {
        if (!important) return
        waiting.splice(1, 1)
      }
      waiting.push({ identity: identity(), at: now(), record })
    },
    flush: () => quietly(flush, undefined),
    get size() {
      return waiting.length
    },
  }
}
