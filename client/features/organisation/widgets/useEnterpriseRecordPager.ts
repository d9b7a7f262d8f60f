/*
 * Loads records by page number and holds them as reactive state, either one page in place of
 * another or as a growing list. First and further pages take the same path through load, and
 * differ in how they store the rows and what a failure does. An answer counts only while its hold
 * on the shared `latest` is current, so one that was overtaken or cancelled changes nothing. In an
 * endless list `page` is the last page loaded; otherwise the caller sets it and then calls reload.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { EnterpriseRecordPage } from '@shared/service/organisation'
import { createLatest } from '@shared/util/latest'

export interface ListMoreState {
  /** The last page loaded. */
  page: number
  loading: boolean
  /**
   * The last try for a further page failed. The rows stay, and loadMore asks for the same page
   * again.
   */
  failed: boolean
  loadMore: () => unknown
}

/** Records that come in pages: one page at a time, or with `append` as an endless list. */
export function useEnterpriseRecordPager<Row>(
  append: boolean,
  pageSize: number,
  fetchPage: (page: number) => Promise<EnterpriseRecordPage<Row>>,
  keyOf: (row: Row) => unknown,
) {
  // Shallow, so a change shows when the whole array is replaced, not when a row is pushed or
  // edited.
  const records = shallowRef<Row[]>([])
  const total = ref(0)
  const page = ref(1)
  const loading = ref(false)
  const error = ref(false)
  const firstPageCount = ref(0)
  const hasMore = ref(false)
  const loadingMore = ref(false)
  const moreFailed = ref(false)
  const latest = createLatest()

  /** Drops the answers on their way, and leaves what is shown. */
  function invalidate(): void {
    latest.cancel()
    firstPageCount.value = 0
    hasMore.value = loadingMore.value = moreFailed.value = false
  }

  async function load(
    number: number,
    take: (rows: Row[]) => void,
    fail: () => void,
  ): Promise<true | undefined> {
    const isCurrent = latest.hold()
    try {
      const answer = await fetchPage(number)
      if (!isCurrent()) return undefined
      const rows = answer.records ?? []
      take(rows)
      // Moves on success alone, which is why a retry after a failure asks for the same number.
      page.value = number
      total.value = answer.total ?? 0
      // With 2 rows a page and a total of 5, page 2 leaves more (4 < 5) and page 3 does not (6). A
      // page size in the answer goes before the one asked for, and an empty page ends the list
      // whatever the total says.
      hasMore.value = append && rows.length > 0 && number * (answer.pageSize || pageSize) < total.value
      return true
    } catch (failure) {
      if (!isCurrent()) return undefined
      console.error('Failed to load enterprise records:', failure)
      fail()
      return undefined
    } finally {
      // After an overtaken load the flags belong to the newer one, and clearing them would hide
      // that it still runs.
      if (isCurrent()) loading.value = loadingMore.value = false
    }
  }

  function replace(rows: Row[]): void {
    records.value = rows
    firstPageCount.value = append ? rows.length : 0
  }

  /** New records push older ones into the next page, which then repeats them. */
  function merge(rows: Row[]): void {
    // A Map keeps a key where it first stood but takes its latest value: a, b followed by c, a2
    // gives a2, b, c.
    records.value = [...new Map([...records.value, ...rows].map((row) => [keyOf(row), row])).values()]
  }

  function reload(): Promise<true | undefined> {
    invalidate()
    // An endless list starts over, while a numbered one loads the page that the caller has set.
    if (append) page.value = 1
    loading.value = true
    error.value = false
    return load(page.value, replace, () => {
      records.value = []
      total.value = 0
      error.value = true
    })
  }

  async function loadMore(): Promise<true | undefined> {
    // A view that asks repeatedly while it scrolls must not fetch a page twice, nor add to rows
    // that a reload is about to replace.
    if (!hasMore.value || loadingMore.value || loading.value) return undefined
    loadingMore.value = true
    moreFailed.value = false
    return load(page.value + 1, merge, () => (moreFailed.value = true))
  }

  onScopeDispose(invalidate)

  return {
    records,
    total,
    page,
    loading,
    error,
    more: computed<ListMoreState | undefined>(() =>
      hasMore.value
        ? { page: page.value, loading: loadingMore.value, failed: moreFailed.value, loadMore }
        : undefined,
    ),
    /** Index of the second page's first row, once it is shown. */
    secondPageStart: computed(() => (records.value.length > firstPageCount.value ? firstPageCount.value : 0)),
    reload,
    invalidate,
  }
}
