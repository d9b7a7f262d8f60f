/** The service titles a task some time after its end; this asks until the title is there. */
import { onScopeDispose } from 'vue'
import type { TaskTitleStatus, TransTask } from '@shared/service/records'
import { transTaskApi } from '../api/transTaskApi'

export const AUTO_TITLE_POLL_FAST_INTERVAL_MS = 3000
export const AUTO_TITLE_POLL_SLOW_INTERVAL_MS = 10_000
export const AUTO_TITLE_POLL_FAST_ATTEMPTS = 8
export const AUTO_TITLE_POLL_MAX_ATTEMPTS = 14

/**
 * The object itself marks one run of polling: after a stop and a new start the map holds another
 * object, by which `ask` knows that its answer is out of date.
 */
interface Poll {
  attempts: number
  timer?: ReturnType<typeof setTimeout>
}

interface HeldTasks {
  get(id: number): TransTask | undefined
  patch(id: number, fields: Partial<TransTask>): void
}

/**
 * Takes the number of questions already asked: after 0 to 7 the next one waits 3 seconds, from 8
 * on 10 seconds. Quick answers given, they fall at 3, 6 and so on to 24, then at 34 to 84 seconds.
 */
const delayAfter = (attempts: number): number =>
  attempts < AUTO_TITLE_POLL_FAST_ATTEMPTS
    ? AUTO_TITLE_POLL_FAST_INTERVAL_MS
    : AUTO_TITLE_POLL_SLOW_INTERVAL_MS

const hasTitle = (status: TaskTitleStatus): boolean => Boolean(status.useCustomName && status.name)

export function createTitlePolling(tasks: HeldTasks) {
  const polls = new Map<number, Poll>()
  const isTitled = (id: number): boolean => tasks.get(id)?.useCustomName === true

  // Does not abort a question that is on its way; taking the entry out of the map is what makes
  // `ask` drop the answer. An id without a poll does no harm.
  function stop(id: number): void {
    clearTimeout(polls.get(id)?.timer)
    polls.delete(id)
  }

  // Fields that the answer lacks keep their held values, and a name that comes without
  // `useCustomName` does not replace the held one.
  function applyTitleStatus(id: number, status: TaskTitleStatus): void {
    const held = tasks.get(id)
    tasks.patch(id, {
      name: hasTitle(status) ? status.name : held?.name,
      useCustomName: status.useCustomName,
      endTime: status.endTime ?? held?.endTime,
      updateTime: status.updateTime ?? held?.updateTime,
      status: status.status ?? held?.status,
    })
  }

  async function ask(id: number, poll: Poll): Promise<void> {
    if (isTitled(id)) return stop(id)
    poll.attempts += 1
    // A failed question yields undefined and still counts as an attempt, so the polling goes on up
    // to the same limit.
    const status = await transTaskApi.getTaskTitleStatus(id).catch((error: unknown) => {
      console.warn('[TransTask] auto title polling failed', { taskId: id, attempt: poll.attempts, error })
    })
    // Every rename stops the polling, and an answer from before it would undo it.
    if (polls.get(id) !== poll) return
    if (status) applyTitleStatus(id, status)
    // Just an explicit false ends the polling; an answer without `autoTitleEnabled` lets it
    // continue.
    const isSettled = status && (status.autoTitleEnabled === false || hasTitle(status))
    if (isSettled || isTitled(id) || poll.attempts >= AUTO_TITLE_POLL_MAX_ATTEMPTS) stop(id)
    else schedule(id, poll)
  }

  function schedule(id: number, poll: Poll): void {
    polls.set(id, poll)
    poll.timer = setTimeout(() => void ask(id, poll), delayAfter(poll.attempts))
  }

  function start(id: number): void {
    if (Number.isFinite(id) && !polls.has(id) && !isTitled(id)) schedule(id, { attempts: 0 })
  }

  const stopAll = (): void => [...polls.keys()].forEach(stop)
  onScopeDispose(stopAll)
  return { start, stop, stopAll }
}
