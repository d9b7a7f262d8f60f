/** Every usage record of the current workspace, or those of some days, one page after another. */
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { UsageRecord } from '@shared/service/usage'
import { createLatest } from '@shared/util/latest'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { tokenIdentity } from '@/core/credentials'
import { creditUsageApi, USAGE_PAGE_SIZE } from '../data/creditUsageApi'

export function useUsageHistory() {
  const auth = useAuthStore()
  const context = useAccountContextStore()
  const rows = shallowRef<readonly UsageRecord[]>([])
  const loading = ref(false)
  const failed = ref(false)
  const hasMore = ref(true)
  const latest = createLatest()
  let nextPage = 1
  let filter: [start?: number, end?: number] = []

  async function load(): Promise<void> {
    if (loading.value || !hasMore.value || !auth.isAuthenticated) return
    const isCurrent = latest.hold()
    loading.value = true
    failed.value = false
    try {
      const answer = await creditUsageApi.getMyUsagePage(nextPage, USAGE_PAGE_SIZE, ...filter)
      // After a restart the answer belongs to another list. Leaving here also keeps `loading`
      // untouched, since the newer load has set it.
      if (!isCurrent()) return
      rows.value = [...rows.value, ...answer.records]
      hasMore.value = answer.current < answer.pages
      // Moves on only after a success, so the next load after a failure asks for the same page
      // again.
      nextPage += 1
    } catch (error) {
      console.error('Failed to fetch usage list:', error)
      if (!isCurrent()) return
      failed.value = true
    }
    loading.value = false
  }

  // The flags go back before load is called: with `loading` still true from the cancelled request,
  // or hasMore false, load would return at once and the list stay empty.
  function restart(): void {
    latest.cancel()
    nextPage = 1
    rows.value = []
    hasMore.value = true
    loading.value = failed.value = false
    void load()
  }

  function setFilter(start?: number, end?: number): void {
    filter = [start, end]
    restart()
  }

  // The token names the account before its profile has arrived.
  const owner = (): string =>
    `${tokenIdentity(auth.token ?? '').userId}:${context.currentEnterpriseAccountId}`
  // The watcher compares text, so a renewed token for the same user keeps the rows. Being
  // immediate, it also loads the first page.
  watch(owner, restart, { immediate: true })
  onScopeDispose(latest.cancel)

  return { rows, loading, failed, hasMore, load, setFilter }
}
