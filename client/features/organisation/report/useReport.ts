/** Loading what a card or table shows. Only the answer to the latest question is ever kept. */
import { computed, onScopeDispose, type Ref, ref, shallowRef, watch, type WatchSource } from 'vue'
import { outcomeOf } from '@/core/http'
import type { EnterpriseRecordPage } from '@shared/service/organisation'
import { type LoadState, SEARCH_DELAY_MS } from '../widgets/loadState'
import { isTouchClient } from '../widgets/touchClient'
import { useEnterpriseRecordPager } from '../widgets/useEnterpriseRecordPager'

interface Reloadable {
  /** Forgets what is shown and what is on its way, and waits. */
  reset(): void
  load(): unknown
}

export function useReport<Data>(failureLine: string, fetchData: (signal: AbortSignal) => Promise<Data>) {
  const data = shallowRef<Data | null>(null)
  const state = ref<LoadState>('loading')
  /** It failed without the service's refusal, which would only come again, with another notice. */
  const mayComeLater = ref(false)
  let running: AbortController | undefined

  /** Drops what is on its way, and leaves what is shown. */
  const cancel = (): void => running?.abort()

  function reset(): void {
    cancel()
    data.value = null
    state.value = 'loading'
    mayComeLater.value = false
  }

  async function load(): Promise<void> {
    reset()
    const { signal } = (running = new AbortController())
    try {
      const answer = await fetchData(signal)
      if (signal.aborted) return
      data.value = answer
      state.value = 'ready'
    } catch (error) {
      if (signal.aborted) return
      console.error(failureLine, error)
      state.value = 'error'
      mayComeLater.value = outcomeOf(error) !== 'refused'
    }
  }

  onScopeDispose(cancel)
  return { data, state, mayComeLater, cancel, reset, load }
}

/** The same for records in pages: numbered ones, or on a touch client an endless list. */
export function usePagedReport<Row>(
  pageSize: number,
  fetchPage: (paging: { pageNum: number; pageSize: number }) => Promise<EnterpriseRecordPage<Row>>,
  keyOf: (row: Row) => unknown,
  isEndless = isTouchClient(),
) {
  const pager = useEnterpriseRecordPager(
    isEndless,
    pageSize,
    (pageNum) => fetchPage({ pageNum, pageSize }),
    keyOf,
  )
  return {
    ...pager,
    isEndless,
    pageSize,
    state: computed<LoadState>(() => {
      if (pager.loading.value) return 'loading'
      return pager.error.value ? 'error' : 'ready'
    }),
    load: pager.reload,
    reset(): void {
      pager.invalidate()
      pager.page.value = 1
      pager.total.value = 0
      pager.loading.value = true
    },
    goTo(page: number): void {
      pager.page.value = page
      void pager.reload()
    },
  }
}
export type PagedReport<Row> = ReturnType<typeof usePagedReport<Row>>

/** Loads now and whenever the question changes; after typing in `search`, only once the typing rests. */
export function loadWhenChanged(
  report: Reloadable,
  question: WatchSource[],
  search: Ref<string> = ref(''),
): void {
  watch(
    [search, ...question],
    ([, ...asked], former, onCleanup) => {
      report.reset()
      const isTyping = asked.every((part, at) => part === former[at + 1]) && former[0] !== undefined
      if (!isTyping) return void report.load()
      const timer = setTimeout(report.load, SEARCH_DELAY_MS)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true },
  )
}

/** True until a report loads for the second time: only what is shown first comes in with a motion. */
export function useEntrance(state: () => LoadState): Ref<boolean> {
  const isFirst = ref(true)
  watch(state, (now) => now === 'loading' && (isFirst.value = false))
  return isFirst
}

/** Binds an element to its step of the page's entrance. */
export const enterAt = (step: number, isAnimated = true): object =>
  isAnimated ? { 'data-org-enter': '', style: { '--org-enter-i': step } } : {}
