/**
 * The person has ended a task, and the service can't be reached to hear of it. Until it does, a presentation
 * stays open and its audience waits. So the end is sent once the line is back, also after this window was closed:
 * then by any other of the same person, unless the task was resumed.
 */
import { onScopeDispose, shallowRef, watch, type Ref } from 'vue'
import * as v from 'valibot'
import { stopOptions } from '@shared/service/task'
import type { Timers } from '@shared/util/timers'
import { BusinessError, describeFailure } from '@/core/http'
import { readLocalText, removeLocalText, writeLocalMark } from '@/core/platform'
import { watchLineReturn } from '@/core/socket'
import { holdMarkOf, isMarkHeld } from '@/core/windowMarks'
import type { TaskId } from '../types'

const STORAGE_KEY = 'rovuze_unsent_task_ends'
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
  onRefused(taskId: TaskId, error: unknown): void
}

/** Answers that only ask for patience: too slow, and too many at once. */
const ASK_LATER = [408, 429]

/** The service has answered, so asking again would change nothing. */
export function isRefusal(error: unknown): boolean {
  const { status } = describeFailure(error)
  if (error instanceof BusinessError) return true
  return status !== undefined && status < 500 && !ASK_LATER.includes(status)
}

/** Of every window, and of everybody who uses this browser. */
function readKept(): UnsentEnd[] {
  try {
    return v.parse(v.array(unsentEnd), JSON.parse(readLocalText(STORAGE_KEY) ?? '[]'))
  } catch {
    // By another version of the client.
    return []
  }
}

/** False where nothing can be kept. */
function write(ends: readonly UnsentEnd[]): boolean {
  if (ends.length > 0) return writeLocalMark(STORAGE_KEY, JSON.stringify(ends))
  removeLocalText(STORAGE_KEY)
  return true
}

const isSameTask = (one: TaskId, other: TaskId): boolean => String(one) === String(other)
const isKept = (taskId: TaskId): boolean => readKept().some((end) => isSameTask(end.taskId, taskId))
const keptWithout = (taskId: TaskId): UnsentEnd[] =>
  readKept().filter((end) => !isSameTask(end.taskId, taskId))

/** Held by the window that sends the end. */
const markOf = ({ taskId }: UnsentEnd): string => `rovuze-unsent-end-${taskId}`

export interface UnsentEndKeeper {
  /** The one that this window sends. */
  readonly end: Readonly<Ref<UnsentEnd | null>>
  keep(end: UnsentEnd): void
  /** The task goes on, or is over in another way. Says nothing about other tasks. */
  withdraw(taskId: TaskId | null): void
  /** Whichever window sends it. */
  isOf(taskId: TaskId): boolean
}

export function createUnsentEnd({ timers, ...options }: UnsentEndOptions): UnsentEndKeeper {
  const end = shallowRef<UnsentEnd | null>(null)
  let isShared = true
  let stop = (): void => {}
  let callOffLook = (): void => {}
  let isDisposed = false

  /** Sends it until it has arrived, and answers how to give that up. */
  function pursue(wanted: UnsentEnd, firstDelayMs: number): () => void {
    let isSending = false
    let callOff = timers.after(firstDelayMs, send)
    const stopWatching = watchLineReturn(send)

    async function send(): Promise<void> {
      if (isSending) return
      // Somebody else is signed in, or the task goes on in another window.
      if (wanted.identity !== options.identity() || (isShared && !isKept(wanted.taskId))) return leave()
      callOff()
      isSending = true
      try {
        await options.stopOnService(wanted)
        if (end.value !== wanted) return
        forget(wanted)
        options.onSent(wanted.taskId)
      } catch (error) {
        if (end.value !== wanted) return
        // The sign-in was refused, not the end. It is sent when the person is back.
        if (wanted.identity !== options.identity()) return leave()
        if (!isRefusal(error)) callOff = timers.after(RETRY_MS, send)
        else {
          forget(wanted)
          options.onRefused(wanted.taskId, error)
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

  function begin(wanted: UnsentEnd, firstDelayMs: number): void {
    stop()
    end.value = wanted
    stop = pursue(wanted, firstDelayMs)
  }

  function leave(): void {
    stop()
    end.value = null
  }

  function forget({ taskId }: UnsentEnd): void {
    write(keptWithout(taskId))
    leave()
    void adopt()
  }

  /** Takes over what a window has left that is closed, or will be while its end is still unsent. */
  async function adopt(): Promise<void> {
    for (const left of readKept()) {
      if (left.identity !== options.identity()) continue
      const isSentElsewhere = await isMarkHeld(markOf(left))
      if (isDisposed || end.value) return
      if (!isSentElsewhere && isKept(left.taskId)) return begin(left, 0)
      callOffLook()
      callOffLook = timers.after(RETRY_MS, adopt)
    }
  }

  holdMarkOf(() => end.value && markOf(end.value))
  watch(options.identity, adopt, { immediate: true })
  const stopWatching = watchLineReturn(adopt)
  onScopeDispose(() => {
    isDisposed = true
    callOffLook()
    stop()
    stopWatching()
  })

  return {
    end,
    keep(wanted) {
      isShared = write([...keptWithout(wanted.taskId), wanted])
      begin(wanted, RETRY_MS)
    },
    withdraw(taskId) {
      if (taskId === null) return
      // A sign-out takes the task off the screen, but the person still wants it to end.
      const isSignedOut = end.value !== null && end.value.identity !== options.identity()
      if (!isSignedOut && isKept(taskId)) write(keptWithout(taskId))
      if (end.value && isSameTask(end.value.taskId, taskId)) leave()
    },
    isOf: (taskId) => isKept(taskId) || (end.value !== null && isSameTask(end.value.taskId, taskId)),
  }
}
