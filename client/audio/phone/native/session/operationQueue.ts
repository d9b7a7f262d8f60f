/** Calls of the native plugin, one after the other, each followed by the operation that it belongs to. */
import type { AudioOperationRecord, AudioOperationRecorder } from '../../types'
import { createChain } from '../chain'

/**
 * Limits the reported number, not the queue, which takes any number of calls.
 */
const MAX_QUEUED = 99
const MAX_AGE_MS = 86_400_000

/**
 * A clock that was set back meanwhile gives 0 and not a negative age.
 */
const age = (ms: number): number => Math.min(MAX_AGE_MS, Math.max(0, Math.round(ms)))

export interface OperationQueue {
  run<T>(method: string, step: () => Promise<T>, record?: AudioOperationRecord): Promise<T>
  /** Resolves when everything that was queued so far is over. */
  whenDrained(): Promise<void>
  describe(): Record<string, unknown>
}

export interface OperationQueueOptions {
  isClosed(): boolean
  recorder: AudioOperationRecorder | null
}

export function createOperationQueue({ isClosed, recorder }: OperationQueueOptions): OperationQueue {
  const enqueue = createChain()
  // Counts the calls that still wait. The running one has left it and is described by active.
  let queued = 0
  let active: { method: string; queuedAt: number; startedAt: number } | null = null

  function run<T>(method: string, step: () => Promise<T>, record?: AudioOperationRecord): Promise<T> {
    const queuedAt = Date.now()
    queued += 1
    recorder?.phase(record, method, 'queued')

    return enqueue(async () => {
      queued -= 1
      // Checked at the turn and not when queued: what waited while the session closed fails
      // without reaching the phone.
      if (isClosed()) throw new Error('mobile_audio_session_closed')
      const startedAt = Date.now()
      active = { method, queuedAt, startedAt }
      recorder?.phase(record, method, 'invoked')
      // Waiting and running are timed apart. A call queued at 100, started at 400 and answered at
      // 450 reports 300 and 50.
      const report = (answer: unknown, failed: boolean): void =>
        recorder?.native(record, {
          method,
          queueMs: startedAt - queuedAt,
          runMs: Date.now() - startedAt,
          answer,
          failed,
        })
      try {
        const answer = await step()
        report(answer, false)
        return answer
      } catch (error) {
        report(error, true)
        throw error
      } finally {
        // Cleared on failure too, or the diagnostic would go on naming a call that is over.
        active = null
      }
    })
  }

  return {
    run,
    // An empty step at the end of the chain. It skips run and thus the check for a closed session,
    // so closing itself can wait for it.
    whenDrained: () => enqueue(() => undefined),
    describe() {
      const idlePhase = queued > 0 ? 'queued' : 'idle'
      return {
        phase: isClosed() ? 'closed' : active ? 'invoked' : idlePhase,
        method: active?.method ?? 'none',
        queued_count: Math.min(MAX_QUEUED, queued),
        queue_wait_ms: active ? age(active.startedAt - active.queuedAt) : 0,
        invoked_age_ms: active ? age(Date.now() - active.startedAt) : 0,
      }
    },
  }
}
