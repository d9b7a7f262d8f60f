/** Where a usage screen reads from: the panel's cache in the personal workspace, else the service itself. */
import { computed, inject } from 'vue'
import type { IsCurrent } from '@shared/util/latest'
import type { DayRange } from '../dates'
import { checkUsagePage, creditUsageApi, USAGE_PAGE_SIZE } from './creditUsageApi'
import { useUsageAccount } from './useUsageAccount'
import { ignorePrefetchFailure, USAGE_DATA_KEY } from './useUsageDataPrefetch'

export function useUsageSource() {
  const account = useUsageAccount()
  const shared = inject(USAGE_DATA_KEY, undefined)
  // A function, so that each call follows a change of workspace. It gives undefined in an
  // organisation or where no panel provides the data; reads then go to the service, and peeks
  // return undefined.
  const cache = () => (account.isPersonal.value ? shared?.data : undefined)

  async function askForPage(page: number, [from, to]: DayRange, withSummary: boolean) {
    const options = account.options()
    const answer = await creditUsageApi.getMyUsagePage(page, USAGE_PAGE_SIZE, from, to, options, withSummary)
    return checkUsagePage(answer, page)
  }

  return {
    account,
    revision: computed(() => shared?.revision.value ?? 0),

    /** Watchers hear of another account a moment later than an answer may arrive. */
    forThisAccount(isCurrent: IsCurrent): IsCurrent {
      // The key is fixed when this is called, so call it before the request goes out: called
      // later, it could take the new account for the one that asked.
      const key = account.key.value
      return () => isCurrent() && account.key.value === key
    },

    peekPage: (page: number, range: DayRange) => cache()?.peekPage(page, USAGE_PAGE_SIZE, ...range),
    // The cache answers with a promise, which is never nullish, so askForPage runs only where
    // there is no cache, not after a cached page was rejected.
    page: (page: number, range: DayRange, withSummary: boolean) =>
      cache()?.page(page, USAGE_PAGE_SIZE, ...range, withSummary) ?? askForPage(page, range, withSummary),
    // Does nothing once the panel is closed or outside the personal workspace, and the caller
    // never learns of a failure.
    prefetchPage(page: number, range: DayRange): void {
      if (shared?.active.value)
        cache()
          ?.page(page, USAGE_PAGE_SIZE, ...range)
          .catch(ignorePrefetchFailure)
    },

    peekSummary: (range: DayRange, lifetime = false) => cache()?.peekSummary(...range, lifetime),
    summary: (range: DayRange, lifetime = false) =>
      cache()?.summary(...range, lifetime) ??
      creditUsageApi.getMyUsageSummary(...range, account.options(), lifetime),
  }
}

export type UsageSource = ReturnType<typeof useUsageSource>
