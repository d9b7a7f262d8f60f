/** The caches that outlive the usage page, filled while the settings panel is open. */
import { type InjectionKey, onScopeDispose, provide, type Ref, ref, watch } from 'vue'
import { transTaskApi, useTransTaskStore } from '@/features/records'
import { getMonthSoFar } from '../dates'
import { creditUsageApi, quietUsageOptions, USAGE_PAGE_SIZE } from './creditUsageApi'
import { createUsageDataCache, type UsageDataCache } from './dataCache'
import { createUsageTitleCache, type GetTitle } from './titleCache'
import { useUsageAccount } from './useUsageAccount'

export const PREFETCH_DELAY_MS = 400

export interface SettingsUsageData {
  data: UsageDataCache
  /** Grows whenever what was cached no longer holds. */
  revision: Readonly<Ref<number>>
  /** The settings panel is open. */
  active: Readonly<Ref<boolean>>
}

export const USAGE_DATA_KEY: InjectionKey<SettingsUsageData> = Symbol('settingsUsageData')
export const USAGE_TITLES_KEY: InjectionKey<GetTitle> = Symbol('settingsUsageTitles')

/** The screen that needs the data asks again, and shows its own failure. */
export const ignorePrefetchFailure = (error: unknown): void =>
  console.debug('Usage was not prefetched:', error)

export function useUsageTitleCache() {
  const { key, canLoad, isPersonal } = useUsageAccount()
  const cache = createUsageTitleCache(
    (taskId) => transTaskApi.getTaskTitleStatus(taskId, quietUsageOptions(null)),
    () => key.value,
  )
  // The sync flush drops the titles within the very assignment that changes the key, so no code
  // after it meets those of the account that was left.
  watch(key, cache.clear, { flush: 'sync' })
  onScopeDispose(cache.clear)
  // Each lookup checks the account anew. In an organisation, or without a user, it resolves to
  // undefined and sends nothing.
  provide(USAGE_TITLES_KEY, async (taskId) =>
    canLoad.value && isPersonal.value ? cache.get(taskId) : undefined,
  )
  return cache
}

export function useUsageDataPrefetch(active: Readonly<Ref<boolean>>): void {
  const { key, canLoad, isPersonal } = useUsageAccount()
  const records = useTransTaskStore()
  const data = createUsageDataCache(creditUsageApi, () => key.value)
  const titles = useUsageTitleCache()
  const revision = ref(0)

  // The order matters: watchers of the revision with a sync flush run inside the increment, so
  // both caches must be empty by then.
  function reset(): void {
    data.clear()
    titles.clear()
    revision.value += 1
  }

  async function prefetch(): Promise<void> {
    const range = getMonthSoFar()
    const { summary } = await data.page(1, USAGE_PAGE_SIZE, ...range)
    // The page may bring its summary along. Only when it has none, and the panel is still open, is
    // the summary asked for by itself.
    if (!summary && active.value) await data.summary(...range)
  }

  watch([key, () => records.refreshTrigger], reset, { flush: 'sync' })
  // A new run cancels the timer of the run before, so three quick changes within 400 ms end in one
  // prefetch. canLoad needs no place among the sources: another user or workspace changes the key,
  // and so the revision.
  watch(
    [active, revision],
    (_now, _before, onCleanup) => {
      if (!active.value || !canLoad.value || !isPersonal.value) return
      const timer = setTimeout(() => prefetch().catch(ignorePrefetchFailure), PREFETCH_DELAY_MS)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(data.clear)
  provide(USAGE_DATA_KEY, { data, revision, active })
}
