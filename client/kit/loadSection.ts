import { type Component, defineAsyncComponent, h, ref } from 'vue'
import { ATTEMPTS_WHILE_WAITING, retryNow } from '@/core/retryLoading'
import { fetchComponent } from './loadLater'
import { whenIdle } from './whenIdle'
import WaitingPlace from './widgets/WaitingPlace.vue'

const SIGN_OF_WAITING_AFTER_MS = 300

/**
 * A section of a page, with a sign in its place while it is on its way. It is fetched in an idle moment, before
 * anybody opens it: by then the line may be gone.
 */
export function loadSection<T extends Component>(load: () => Promise<T | { default: T }>): T {
  const failures = ref(0)
  async function tryOnce(): Promise<T | { default: T }> {
    try {
      return await load()
    } catch (error) {
      failures.value += 1
      throw error
    }
  }
  let fetching: Promise<T | { default: T }> | undefined
  const fetchOnce = () => (fetching ??= fetchComponent(tryOnce))
  whenIdle(() => void fetchOnce(), { atLatestMs: 5000, withoutIdleMs: 1000 })

  function retry(): void {
    failures.value = 0
    retryNow()
  }
  return defineAsyncComponent<T>({
    loader: fetchOnce,
    delay: SIGN_OF_WAITING_AFTER_MS,
    loadingComponent: () =>
      h(WaitingPlace, { failed: failures.value >= ATTEMPTS_WHILE_WAITING, onRetry: retry }),
  })
}
