/*
 * Gives the dashboard the savings summary of the current organisation, loaded through useReport
 * and loaded again when the organisation changes. A finished summary is kept for a minute in a map
 * that outlives the component.
 */
import { getCurrentRegion } from '@/core/region'
import type { EnterpriseId } from '../../enterpriseApi'
import { loadWhenChanged, useReport } from '../../report/useReport'
import { getSavingsRates, type SavingsSummary } from './savings'
import { loadSavingsSummary, savingsRange } from './savingsHistory'

const CACHE_MS = 60_000

/** One for the whole client: coming back to the dashboard doesn't fetch half a year again. */
const savingsSummaryCache = new Map<string, { summary: SavingsSummary; expiresAt: number }>()

export function useSavings(enterpriseId: () => EnterpriseId | null) {
  const report = useReport('Failed to load enterprise savings:', async (signal) => {
    if (enterpriseId() === null) return null
    const range = savingsRange(Date.now())
    // The rates depend on the region, and the start date moves on with the day, so either change
    // misses the cache.
    const key = [enterpriseId(), getCurrentRegion(), range.startDate].join(':')
    // Expired entries go first, so whatever the lookup below finds may be used.
    for (const [one, { expiresAt }] of savingsSummaryCache)
      if (expiresAt < Date.now()) savingsSummaryCache.delete(one)
    const cached = savingsSummaryCache.get(key)
    if (cached) return cached.summary

    const summary = await loadSavingsSummary(range, getSavingsRates(getCurrentRegion()), signal)
    if (!signal.aborted) savingsSummaryCache.set(key, { summary, expiresAt: Date.now() + CACHE_MS })
    return summary
  })
  loadWhenChanged(report, [enterpriseId])
  return report
}
