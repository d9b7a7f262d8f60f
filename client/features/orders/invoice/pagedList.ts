/*
 * Keeps a list that is fetched page by page, together with the state a view needs to show it.
 * `reload` and `loadMore` both end in `load`, which asks the source for a page, turns its records
 * into rows and notes where to go on. An answer counts only while the session still holds and no
 * later load has begun; otherwise it is dropped without touching the state.
 */
import { ref, shallowRef } from 'vue'
import { createLatest } from '@shared/util/latest'
import { appendNew } from '../appendNew'
import type { InvoicePageQuery } from './invoiceApi'
import type { InvoiceSession } from './session'

const INVOICE_PAGE_SIZE = 50

interface InvoicePage<Given> {
  records: Given[]
  current?: number
  pages: number
}

interface Source<Given, Row> {
  fetch(query: InvoicePageQuery): Promise<InvoicePage<Given>>
  toRow(record: Given): Row
}

/** A failed load leaves the rows, and the place to go on from, as they were. */
export function createPagedList<Given, Row extends { id: string | number }>(
  session: InvoiceSession,
  source: Source<Given, Row>,
) {
  const rows = shallowRef<Row[]>([])
  const loading = ref(false)
  const failed = ref(false)
  const hasMore = ref(false)
  // A reload overtakes a page that is still on its way.
  const loads = createLatest()
  let nextPage = 1

  async function load(pageNum: number): Promise<boolean> {
    const guards = [session.hold(), loads.begin()]
    const isCurrent = (): boolean => guards.every((holds) => holds())
    failed.value = false
    loading.value = true
    try {
      const page = await source.fetch({
        accountType: session.accountType(),
        pageNum,
        pageSize: INVOICE_PAGE_SIZE,
      })
      if (!isCurrent()) return false
      // The page that the service names goes before the one asked for. With `current` 2 of 3
      // pages, `hasMore` is true and `nextPage` becomes 3.
      const current = page.current ?? pageNum
      rows.value = appendNew(pageNum === 1 ? [] : rows.value, page.records.map(source.toRow))
      hasMore.value = current < page.pages
      nextPage = current + 1
    } catch (error) {
      console.warn('[Invoice] a list was not loaded:', error)
      if (isCurrent()) failed.value = true
    }
    // An overtaken load must not lower `loading`, which now belongs to the later one.
    if (!isCurrent()) return false
    loading.value = false
    return !failed.value
  }

  return {
    rows,
    loading,
    failed,
    hasMore,
    /** Whether the rows were replaced. */
    reload: (): Promise<boolean> => load(1),
    loadMore(): void {
      // Ignored during a load, so repeated calls don't fetch the same page twice.
      if (!loading.value && hasMore.value) void load(nextPage)
    },
    /** Some of the rows are known to have changed. */
    update(changed: readonly Row[]): void {
      // The array has to be replaced, since a `shallowRef` doesn't notice a change inside it.
      // Changed rows that aren't in the list are ignored.
      rows.value = rows.value.map((row) => changed.find(({ id }) => id === row.id) ?? row)
    },
    clear(): void {
      rows.value = []
      hasMore.value = false
    },
  }
}
