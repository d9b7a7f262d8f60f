/*
 * Holds the state of a paged invoice list: date range, page, rows and total. A change of
 * organisation or dates loads the first page again, and other pages come through loadInvoices.
 * Answers can overtake each other, so only the latest load may write its result.
 */
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { EnterpriseInvoice } from '@shared/service/organisationCosts'
import { createLatest } from '@shared/util/latest'
import type { EnterpriseId } from '../enterpriseApi'
import type { DateRange } from '../report/calendar'
import { costsApi } from '../report/costsApi'
import type { LoadState } from '../widgets/loadState'

export const INVOICES_PAGE_SIZE = 20

export function useInvoices(enterpriseId: () => EnterpriseId | null) {
  const dates = shallowRef<DateRange | null>(null)
  const page = ref(1)
  const invoices = shallowRef<EnterpriseInvoice[]>([])
  const total = ref(0)
  const state = ref<LoadState>('ready')
  const latest = createLatest()

  async function loadInvoices(pageNum = page.value): Promise<void> {
    // Comes before the check for null, so that leaving an organisation also outdates a load still
    // under way.
    const isCurrent = latest.begin()
    page.value = pageNum
    state.value = enterpriseId() === null ? 'ready' : 'loading'
    if (enterpriseId() === null) return
    try {
      const answer = await costsApi.getInvoicePage({ ...dates.value, pageNum, pageSize: INVOICES_PAGE_SIZE })
      if (!isCurrent()) return
      invoices.value = answer.records
      total.value = answer.total
      state.value = 'ready'
    } catch (error) {
      if (!isCurrent()) return
      console.error('Failed to load invoices:', error)
      // Rows that were shown stay, beside the toast. Without any, "No data" would not be true.
      state.value = invoices.value.length > 0 ? 'ready' : 'error'
    }
  }

  // Empties the rows first: those of the previous organisation must not stay in view, nor turn a
  // failed load into 'ready'.
  function begin(): void {
    invoices.value = []
    total.value = 0
    void loadInvoices(1)
  }

  watch(enterpriseId, begin, { immediate: true })
  watch(dates, () => loadInvoices(1))
  onScopeDispose(latest.cancel)

  return { dates, page, invoices, total, state, loadInvoices }
}
