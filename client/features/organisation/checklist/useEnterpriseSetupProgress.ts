/*
 * Holds the finished steps of the current account and adds each answer to what is already known. A
 * synchronous watcher gives every account its own Tracker, which carries the abort signal, the
 * running read and the running reports. Reads start at once, then on focus, on a change of
 * visibility, on a timer and when the service returns after an error. An answer is merged only if
 * its tracker is still the current one, so a late one cannot reach the next account.
 */
import { type Ref, ref, shallowReadonly, shallowRef, watch } from 'vue'
import type { EnterpriseAccountId } from '@/core/account'
import { loadOnReturn } from '@/core/http'
import type { EnterpriseSetupTask } from '@/kit'
import type { LoadState } from '../widgets/loadState'
import { enterpriseSetupProgressApi, SETUP_TASKS } from './setupTasks'

export const SETUP_PROGRESS_REFRESH_MS = 60_000

/** What is under way for one organisation account. */
interface Tracker {
  accountId: EnterpriseAccountId
  signal: AbortSignal
  read?: Promise<void>
  acknowledgements: Map<EnterpriseSetupTask, Promise<boolean>>
}

/** Which steps are done. Others may do them elsewhere, so it looks again until all are; none is ever taken back. */
export function useEnterpriseSetupProgress(accountId: Readonly<Ref<EnterpriseAccountId | null>>) {
  const completed = shallowRef<readonly EnterpriseSetupTask[]>([])
  const status = ref<LoadState>('loading')
  let tracker: Tracker | undefined

  function merge(tasks: readonly EnterpriseSetupTask[]): void {
    // Joins old and new in the order of SETUP_TASKS: with viewUsage known, an answer of firstTask
    // alone gives firstTask, viewUsage.
    completed.value = SETUP_TASKS.filter((task) => tasks.includes(task) || completed.value.includes(task))
    status.value = 'ready'
  }

  async function read(own: Tracker): Promise<void> {
    try {
      const tasks = await enterpriseSetupProgressApi.get(own.accountId, own.signal)
      if (own === tracker) merge(tasks)
    } catch (error) {
      // An aborted read ends here without a warning, since the cleanup clears the tracker before
      // it aborts.
      if (own !== tracker) return
      console.warn('Failed to load setup progress:', error)
      // Once something has loaded, a failed refresh leaves it on show as ready.
      if (status.value !== 'ready') status.value = 'error'
    } finally {
      own.read = undefined
    }
  }

  async function report(own: Tracker, task: EnterpriseSetupTask): Promise<boolean> {
    try {
      const tasks = await enterpriseSetupProgressApi.acknowledge(own.accountId, task)
      // An answer that lacks the reported step counts as a failure, even though the call went
      // through.
      if (own !== tracker || !tasks.includes(task)) return false
      merge(tasks)
      return true
    } catch (error) {
      console.warn('Failed to save setup progress:', error)
      return false
    } finally {
      own.acknowledgements.delete(task)
    }
  }

  async function refresh(): Promise<void> {
    // Callers share a running read, so focus and visibilitychange firing together cause one
    // request.
    if (tracker) await (tracker.read ??= read(tracker))
  }

  /** Answers whether the step is done afterwards. */
  async function acknowledge(task: EnterpriseSetupTask): Promise<boolean> {
    if (!tracker) return false
    if (completed.value.includes(task)) return true
    // A second call for the same step joins the first one's promise instead of sending another
    // report.
    const running = tracker.acknowledgements.get(task) ?? report(tracker, task)
    tracker.acknowledgements.set(task, running)
    return running
  }

  function refreshIfWorthIt(): void {
    if (!document.hidden && completed.value.length < SETUP_TASKS.length) void refresh()
  }

  watch(
    accountId,
    (id, _former, onCleanup) => {
      // Cleared before the null check, so that without an account no former steps remain.
      completed.value = []
      status.value = 'loading'
      if (id === null) return
      const controller = new AbortController()
      const { signal } = controller
      tracker = { accountId: id, signal, acknowledgements: new Map() }
      window.addEventListener('focus', refreshIfWorthIt, { signal })
      document.addEventListener('visibilitychange', refreshIfWorthIt, { signal })
      const timer = setInterval(refreshIfWorthIt, SETUP_PROGRESS_REFRESH_MS)
      onCleanup(() => {
        tracker = undefined
        controller.abort()
        clearInterval(timer)
      })
      // On a hidden page this does nothing, and the status stays at loading until a later trigger.
      refreshIfWorthIt()
    },
    { immediate: true, flush: 'sync' },
  )
  // Here rather than beside the button for it, which a folded list hides.
  loadOnReturn(() => status.value === 'error', refresh)

  return { completed: shallowReadonly(completed), status: shallowReadonly(status), refresh, acknowledge }
}
