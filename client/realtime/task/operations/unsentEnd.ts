/**
 * The person has ended a task, and the service can't be reached to hear of it. Until it does, a presentation
 * stays open and its audience waits. So the end is sent once the line is back, also after this window was closed:
 * then by any other of the same person, unless the task was resumed.
 */
import { computed, onScopeDispose, shallowRef, type ShallowRef } from 'vue'
import * as v from 'valibot'
import { stopOptions } from '@shared/service/task'
import type { Timers } from '@shared/util/timers'
import { BusinessError, describeFailure } from '@/core/http'
import { watchLineReturn } from '@/core/socket'
import { isSameId } from '@/core/account'
import { createUnsentEnds, unsentEnd } from '@/core/unsentEnds'
import type { TaskId } from '../types'

const RETRY_MS = 10_000

const unsentTaskEnd = v.object({
  ...unsentEnd.entries,
  stop: v.optional(stopOptions),
  /** What went in the middle of the task. Absent where the person has ended it. */
  cutOffBy: v.optional(v.picklist(['page', 'sign-in'])),
})
export type UnsentTaskEnd = v.InferOutput<typeof unsentTaskEnd>

export interface UnsentEndOptions {
  timers: Timers
  /** The one that this window sends. */
  end: ShallowRef<UnsentTaskEnd | null>
  identity(): string | null
  /** Without a word to the user when it fails. */
  stopOnService(end: UnsentTaskEnd): Promise<unknown>
  onSent(end: UnsentTaskEnd): void
  /** The service has heard of it, and won't end the task. */
  onRefused(end: UnsentTaskEnd, error: unknown): void
}

/** Answers that only ask for patience: too slow, and too many at once. */
const ASK_LATER = [408, 429]

/** The service has answered, so asking again would change nothing. */
export function isFinalAnswer(error: unknown): boolean {
  const { status } = describeFailure(error)
  if (error instanceof BusinessError) return true
  return status !== undefined && status < 500 && !ASK_LATER.includes(status)
}

export interface UnsentEndKeeper {
  /** A stop is under way. Should the window be closed before its answer, the next one sees to it. */
  prepare(end: UnsentTaskEnd): void
  /** The service can't be reached. */
  keep(end: UnsentTaskEnd): void
  /** The task goes on, or is over in another way. Says nothing about other tasks. */
  withdraw(taskId: TaskId | null): void
  /** Whichever window sends it. */
  isOf(taskId: TaskId): boolean
}

export function createUnsentEnd({ timers, end, ...options }: UnsentEndOptions): UnsentEndKeeper {
  const prepared = shallowRef<UnsentTaskEnd | null>(null)
  let isShared = true
  let stop = (): void => {}
  const kept = createUnsentEnds({
    storageKey: 'rovuze_unsent_task_ends',
    schema: unsentTaskEnd,
    timers,
    identity: options.identity,
    sent: computed(() => end.value ?? prepared.value),
    takeOver: (left) => begin(left, 0),
  })

  /** Sends it until it has arrived, and answers how to give that up. */
  function pursue(wanted: UnsentTaskEnd, firstDelayMs: number): () => void {
    let isSending = false
    let callOff = timers.after(firstDelayMs, send)
    const stopWatching = watchLineReturn(send)

    async function send(): Promise<void> {
      if (isSending) return
      // Somebody else is signed in, or the task goes on in another window.
      if (wanted.identity !== options.identity() || (isShared && !kept.has(wanted.id))) return leave()
      callOff()
      isSending = true
      try {
        await options.stopOnService(wanted)
        if (end.value !== wanted) return
        forget(wanted)
        options.onSent(wanted)
      } catch (error) {
        if (end.value !== wanted) return
        // The sign-in was refused, not the end. It is sent when the person is back.
        if (wanted.identity !== options.identity()) return leave()
        if (!isFinalAnswer(error)) callOff = timers.after(RETRY_MS, send)
        else {
          forget(wanted)
          options.onRefused(wanted, error)
        }
      } finally {
        isSending = false
      }
    }

    return () => {
      callOff()
      stopWatching()
    }
  }

  function begin(wanted: UnsentTaskEnd, firstDelayMs: number): void {
    stop()
    end.value = wanted
    stop = pursue(wanted, firstDelayMs)
  }

  function leave(): void {
    stop()
    end.value = null
  }

  function forget({ id }: UnsentTaskEnd): void {
    kept.remove(id)
    leave()
    void kept.look()
  }

  onScopeDispose(() => stop())

  return {
    prepare(wanted) {
      prepared.value = wanted
      kept.add(wanted)
    },
    keep(wanted) {
      prepared.value = null
      isShared = kept.add(wanted)
      begin(wanted, RETRY_MS)
    },
    withdraw(taskId) {
      if (taskId === null) return
      // A sign-out takes the task off the screen, but the person still wants it to end.
      const own = end.value ?? prepared.value
      const isSignedOut = own !== null && own.identity !== options.identity()
      prepared.value = null
      if (!isSignedOut) kept.remove(taskId)
      if (end.value && isSameId(end.value.id, taskId)) leave()
    },
    isOf: (taskId) => kept.has(taskId) || (end.value !== null && isSameId(end.value.id, taskId)),
  }
}
