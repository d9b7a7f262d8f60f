/**
 * The person has ended a task, and the service can't be reached to hear of it. Until it does, a presentation
 * stays open and its audience waits. So the end is sent once the line is back, also after the page was loaded
 * anew, unless the person resumes the task.
 */
import { shallowRef, watch, type Ref } from 'vue'
import * as v from 'valibot'
import { stopOptions } from '@shared/service/task'
import type { Timers } from '@shared/util/timers'
import { BusinessError, describeFailure } from '@/core/http'
import { readTabText, removeTabText, writeTabMark } from '@/core/platform'
import { watchLineReturn } from '@/core/socket'
import type { TaskId } from '../types'

const TAB_KEY = 'rovuze_unsent_task_end'
const RETRY_MS = 10_000

const id = v.union([v.string(), v.number()])
const unsentEnd = v.object({
  taskId: id,
  /** The workspace that the task ran in, and the person who ended it. */
  accountId: v.nullable(id),
  identity: v.nullable(v.string()),
  stop: v.optional(stopOptions),
})
export type UnsentEnd = v.InferOutput<typeof unsentEnd>

export interface UnsentEndOptions {
  timers: Timers
  identity(): string | null
  /** Without a word to the user when it fails. */
  stopOnService(end: UnsentEnd): Promise<unknown>
  onSent(taskId: TaskId): void
  /** The service has heard of it, and won't end the task. */
  onRefused(error: unknown): void
}

/** Answers that only ask for patience: too slow, and too many at once. */
const ASK_LATER = [408, 429]

/** The service has answered, so asking again would change nothing. */
export function isRefusal(error: unknown): boolean {
  const { status } = describeFailure(error)
  if (error instanceof BusinessError) return true
  return status !== undefined && status < 500 && !ASK_LATER.includes(status)
}

function recall(): UnsentEnd | null {
  try {
    return v.parse(unsentEnd, JSON.parse(readTabText(TAB_KEY) ?? 'null'))
  } catch {
    // Nothing is kept, or by another version of the client.
    return null
  }
}

export interface UnsentEndKeeper {
  readonly end: Readonly<Ref<UnsentEnd | null>>
  keep(end: UnsentEnd): void
  /** The task goes on, or is over in another way. Says nothing about other tasks. */
  withdraw(taskId: TaskId | null): void
}

export function createUnsentEnd({ timers, ...options }: UnsentEndOptions): UnsentEndKeeper {
  const end = shallowRef(recall())

  /** Sends it until it has arrived, and answers how to give that up. */
  function pursue(wanted: UnsentEnd, firstDelayMs: number): () => void {
    let isSending = false
    let callOff = timers.after(firstDelayMs, send)
    const stopWatching = watchLineReturn(send)

    async function send(): Promise<void> {
      if (isSending) return
      if (wanted.identity !== options.identity()) return forget()
      callOff()
      isSending = true
      try {
        await options.stopOnService(wanted)
        if (end.value !== wanted) return
        forget()
        options.onSent(wanted.taskId)
      } catch (error) {
        if (end.value !== wanted) return
        if (!isRefusal(error)) callOff = timers.after(RETRY_MS, send)
        else {
          forget()
          options.onRefused(error)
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

  function forget(): void {
    end.value = null
  }

  watch(
    end,
    (wanted, before, onCleanup) => {
      if (!wanted) return removeTabText(TAB_KEY)
      writeTabMark(TAB_KEY, JSON.stringify(wanted))
      // One that was kept across a reload has waited long enough.
      onCleanup(pursue(wanted, before === undefined ? 0 : RETRY_MS))
    },
    { flush: 'sync', immediate: true },
  )

  return {
    end,
    keep(wanted) {
      end.value = wanted
    },
    withdraw(taskId) {
      if (end.value?.taskId === taskId) forget()
    },
  }
}
