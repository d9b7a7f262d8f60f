/**
 * Lets one microphone request run at a time. A request can't be called back, so after a timeout or a
 * cancellation it still counts as running until the platform answers, and its stream is then stopped.
 */
import { stopStream } from '../streams'

const LIMIT_MS = 5000
/**
 * Upper bound for the age given in a busy report, half an hour; it doesn't end anything.
 */
const MAX_AGE_MS = 1_800_000

export const CANCEL_REASONS = ['superseded', 'pause', 'stop', 'cleanup'] as const
export type CancelReason = (typeof CANCEL_REASONS)[number]

export type AcquisitionOutcome = 'acquired' | 'rejected' | 'timeout' | 'canceled' | 'busy' | 'unknown'

export interface PendingAcquisition {
  operation: number
  age: number
  outcome: AcquisitionOutcome
}

/**
 * Error comes only with 'rejected', reason only with 'canceled', and pending only with 'busy'.
 */
export type AcquisitionReport = (
  outcome: AcquisitionOutcome,
  error?: unknown,
  reason?: CancelReason,
  pending?: PendingAcquisition,
) => void

export interface MicrophoneAcquisitionCoordinator {
  /** Grows with every cancellation; whoever waited compares it. */
  readonly generation: number
  /**
   * Raises the generation even when nothing is pending, so work that follows an acquisition can
   * also notice that it is out of date.
   */
  cancel(reason?: CancelReason): void
  prepare(
    acquire: () => Promise<MediaStream>,
    onResult?: AcquisitionReport,
    operation?: number,
  ): Promise<MediaStream | null>
}

export function createMicrophoneAcquisitionCoordinator(): MicrophoneAcquisitionCoordinator {
  let generation = 0
  // Says whether the platform still owes an answer, not whether the caller is waiting. After a
  // timeout the caller is done while this stays true.
  let inFlight = false
  // Kept after the decision, so that a busy report can say how the blocking request ended for its
  // caller, for example 'timeout'.
  let last = { operation: 0, at: 0, outcome: 'unknown' as AcquisitionOutcome }
  let cancelPending: ((reason: CancelReason) => void) | null = null

  function prepare(
    acquire: () => Promise<MediaStream>,
    onResult?: AcquisitionReport,
    operation = 0,
  ): Promise<MediaStream | null> {
    // A reporter that throws must not get in the way: decide calls it before resolving, so an
    // escaping error would leave the caller waiting forever.
    const report: AcquisitionReport = (...result) => {
      try {
        onResult?.(...result)
      } catch (error) {
        console.debug('[AudioStream] acquisition report failed:', error)
      }
    }
    if (inFlight) {
      // Date.now can jump when the clock is set. A clock put back would give a negative age, which
      // becomes 0.
      const age = Math.min(MAX_AGE_MS, Math.max(0, Date.now() - last.at))
      report('busy', undefined, undefined, { operation: last.operation, age, outcome: last.outcome })
      return Promise.resolve(null)
    }

    inFlight = true
    const record = { operation, at: Date.now(), outcome: 'unknown' as AcquisitionOutcome }
    // The same object, not a copy, so the outcome that decide writes later shows up here too.
    last = record
    return new Promise((resolve) => {
      let decided = false
      const decide = (
        outcome: AcquisitionOutcome,
        stream: MediaStream | null,
        error?: unknown,
        reason?: CancelReason,
      ): void => {
        // The first outcome wins. A stream that arrives after a timeout or a cancellation has no
        // owner any more and is stopped here, or the microphone would stay open.
        if (decided) {
          stopStream(stream)
          return
        }
        decided = true
        record.outcome = outcome
        clearTimeout(timer)
        cancelPending = null
        report(outcome, error, reason)
        resolve(stream)
      }
      const timer = setTimeout(() => decide('timeout', null), LIMIT_MS)
      cancelPending = (reason) => decide('canceled', null, undefined, reason)

      // Waiting for a microtask gives the caller the rest of its turn to cancel before the
      // microphone is asked for.
      queueMicrotask(() => {
        if (decided) {
          // Nothing was requested, so no answer will come to free the coordinator; it has to be
          // done here.
          inFlight = false
          return
        }
        acquire().then(
          (stream) => {
            // Freed before the decision, so that a reporter may already begin the next request. It
            // happens for late answers as well, which is what ends the busy state after a timeout.
            inFlight = false
            decide('acquired', stream)
          },
          (error: unknown) => {
            inFlight = false
            decide('rejected', null, error)
          },
        )
      })
    })
  }

  return {
    // A getter, because a plain property would keep the value from the time of creation.
    get generation() {
      return generation
    },
    cancel(reason = 'superseded') {
      // Raised before the pending request is decided, so whoever wakes up with null already sees
      // the new generation.
      generation += 1
      cancelPending?.(reason)
    },
    prepare,
  }
}
