import type { EnterpriseId } from '../enterpriseApi'
import { costsApi } from '../report/costsApi'
import { loadWhenChanged, useReport } from '../report/useReport'
import { isSameId } from '../workbook/reportExport'

/** The balance and the discount of the organisation that is shown, and never those of another. */
export function useStatistics(enterpriseId: () => EnterpriseId | null) {
  const report = useReport('Failed to load statistics:', async () => {
    const askedFor = enterpriseId()
    if (askedFor === null) return null
    const statistics = await costsApi.getStatistics()
    if (statistics && isSameId(statistics.enterpriseId ?? askedFor, askedFor)) return statistics
    throw new Error('Unexpected enterprise statistics')
  })
  loadWhenChanged(report, [enterpriseId])
  return report
}
