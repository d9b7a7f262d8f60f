/** Exports that first ask the service for a whole report. */
import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { describeFailure } from '@/core/http'
import { toast } from '@/kit/toast'
import { formatNumber, t } from '@/locales'
import { REPORT_TOO_LARGE_CODE } from '@shared/service/organisationCosts'
import { isRecord } from '@shared/util/record'
import { saveWorkspaceXlsx, type Workbook } from './download'

/** One row that is missing or doesn't belong fails the whole report. */
export function validateReportRows<Row>(
  report: { rows?: (Row | null)[] | null } | null | undefined,
  accepts: (row: Row) => boolean,
): Row[] {
  const rows = report?.rows
  if (!rows?.every((row): row is Row => row !== null && accepts(row))) throw new Error('Invalid report rows')
  return rows
}

/** A check that passes every id once. */
export function createUniqueIdCheck(): (id: number | string | null | undefined) => boolean {
  const seen = new Set<string>()
  return (id) => id != null && seen.size < seen.add(String(id)).size
}

/** The service writes ids as numbers or as text. */
export const isSameId = (one: unknown, other: unknown): boolean =>
  one != null && String(one) === String(other)

export function describeReportError(error: unknown): string {
  const { businessCode, responseData } = describeFailure(error)
  if (businessCode !== REPORT_TOO_LARGE_CODE) return t('utils.request.operationFailed')
  const limit = isRecord(responseData) ? responseData.limit : undefined
  return t('organization.reportTooLarge', { limit: typeof limit === 'number' ? formatNumber(limit) : '' })
}

/** One export at a time. It ends without a word when its `scope` changes or its screen goes. */
export function useReportExport(failureLine: string, scope: () => unknown) {
  const running = shallowRef<AbortController | null>(null)

  function cancel(): void {
    running.value?.abort()
    running.value = null
  }

  async function runReportExport(fetchWorkbook: (signal: AbortSignal) => Promise<Workbook>): Promise<void> {
    if (running.value) return
    const { signal } = (running.value = new AbortController())
    try {
      const workbook = await fetchWorkbook(signal)
      if (!signal.aborted) saveWorkspaceXlsx(workbook)
    } catch (error) {
      if (signal.aborted) return
      console.error(failureLine, error)
      toast.error(describeReportError(error))
    } finally {
      if (!signal.aborted) running.value = null
    }
  }

  watch(scope, cancel, { flush: 'sync' })
  onScopeDispose(cancel)

  return { isBusy: computed(() => running.value !== null), runReportExport }
}
