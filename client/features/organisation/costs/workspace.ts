/**
 * What the user has chosen in the cost reports, and the ways from one view to another. Each view loads what
 * it shows from these choices; they outlast it, as does an export that it has started.
 */
import { computed, inject, type InjectionKey, ref, shallowRef, watch } from 'vue'
import type { EnterpriseCreditSource } from '@shared/service/organisation'
import type { TrendGranularity, UsageTrendPoint } from '@shared/service/organisationCosts'
import type { EnterpriseId } from '../enterpriseApi'
import type { UsageMemberSelection } from '../page/tabs'
import type { DateRange } from '../report/calendar'
import type { MemberSortKey } from '../report/format'
import { useWorkspaceAccount } from '../report/workspaceAccount'
import { isSameId, useReportExport } from '../workbook/reportExport'
import type { LowUsageRule } from './members/review'
import { clipTrendPeriodToRange, type OverviewMetric } from './overview/trend'
import { lastDays, MAX_PERIOD_RANGE_DAYS, MAX_USAGE_RANGE_DAYS, monthToDate, useLimitedRange } from './ranges'

export type CostWorkspaceView = 'overview' | 'members' | 'usage'
export type MemberReportView = 'summary' | 'currentPeriod' | 'periodRecords' | 'renewals' | 'lowUsage'

/**
 * A field left undefined sets no limit.
 */
export interface UsageReportFilters extends DateRange {
  filterAccountId?: UsageMemberSelection['accountId']
  keyword?: string
  creditSource?: EnterpriseCreditSource
}

/** The page keeps the member whose usage is shown, since other tabs choose one too. */
interface WorkspaceHost {
  enterpriseId(): EnterpriseId | null
  usageMember(): UsageMemberSelection | null
  selectUsageMember(member: UsageMemberSelection): void
  clearMember(): void
}

const DEFAULT_LOW_USAGE_HOURS = 10

/**
 * A search of only spaces gives undefined, not an empty keyword.
 */
export const keywordOf = (search: string): string | undefined => search.trim() || undefined

/**
 * These are all new refs, so two workspaces share no choices.
 */
function createChoices(firstView: CostWorkspaceView) {
  return {
    view: ref(firstView),
    memberView: ref<MemberReportView>('summary'),
    granularity: ref<TrendGranularity>('day'),
    metric: ref<OverviewMetric>('duration'),
    compare: ref(false),
    sortKey: ref<MemberSortKey>('usageTime'),
    creditSource: ref<EnterpriseCreditSource | null>(null),
    lowUsageRule: ref<LowUsageRule>('unused'),
    /** A number field gives the empty text while it holds no number. */
    lowUsageHours: ref<number | string>(DEFAULT_LOW_USAGE_HOURS),
    searches: { summary: ref(''), currentPeriod: ref(''), periodRecords: ref(''), usage: ref('') },
    usageDates: useLimitedRange(() => null, MAX_USAGE_RANGE_DAYS),
    periodRange: useLimitedRange(() => lastDays(MAX_USAGE_RANGE_DAYS), MAX_PERIOD_RANGE_DAYS),
  }
}

/** The main range. While a period of the trend is inspected, that stands in for the range that was chosen. */
function createMainRange() {
  // Keeps the user's own range untouched during an inspection, so there is nothing to restore
  // afterwards.
  const chosen = useLimitedRange(monthToDate, MAX_USAGE_RANGE_DAYS)
  // Kept apart from the name below, because the range ends with the usage view while the name
  // lasts until the main range or the account changes.
  const inspectedRange = shallowRef<DateRange | null>(null)
  const inspectedPeriod = ref<string | null>(null)
  function forgetInspection(): void {
    inspectedRange.value = inspectedPeriod.value = null
  }
  // It must be synchronous: otherwise a read of `range` right after setting it would still give
  // the inspected range. A refused range leaves `chosen` as it was, so the inspection stays too.
  watch(chosen, forgetInspection, { flush: 'sync' })
  // Reading prefers the inspected range, but writing goes to `chosen` and so through its length
  // limit.
  const range = computed<DateRange, DateRange | null>({
    get: () => inspectedRange.value ?? chosen.value,
    set: (picked) => (chosen.value = picked),
  })
  return { range, inspectedRange, inspectedPeriod, forgetInspection }
}

/**
 * Must be called where effects can be registered, such as a component's setup or an effect scope,
 * since it creates watchers. A member who is already selected makes it start in the usage view.
 */
export function createCostWorkspace(host: WorkspaceHost) {
  const { accountId } = useWorkspaceAccount(host.enterpriseId)
  const usageMember = computed(host.usageMember)
  // Watched instead of the whole member, so a new object with the same id does not count as a
  // change.
  const usageMemberId = computed(() => usageMember.value?.accountId)
  const choices = createChoices(usageMember.value ? 'usage' : 'overview')
  const { view, memberView, searches, creditSource } = choices
  const { range, inspectedRange, inspectedPeriod, forgetInspection } = createMainRange()

  // Choosing the view that is already open changes nothing, so an inspected range survives it. A
  // real switch ends that range but leaves `inspectedPeriod`.
  function switchView(next: CostWorkspaceView): void {
    if (next === view.value) return
    inspectedRange.value = null
    view.value = next
  }

  // Resets what could hide rows or reorder them in the report being opened, and leaves the
  // searches of the other reports alone.
  function openMembers(report: 'summary' | 'currentPeriod'): void {
    searches[report].value = ''
    if (report === 'summary') choices.sortKey.value = 'usageTime'
    else choices.usageDates.value = null
    memberView.value = report
    switchView('members')
  }

  function clearUsageFilters(): void {
    creditSource.value = null
    searches.usage.value = ''
  }

  // Clearing the member makes its id undefined; the watcher below then empties the search but
  // leaves the view as it is.
  function clearUsageQuery(): void {
    clearUsageFilters()
    if (usageMember.value) host.clearMember()
  }

  // Sets `view` directly, because `switchView` would drop the inspected range just stored.
  // Clipping uses the range in force: a month that began before it is cut to the part inside.
  function inspectPeriod(point: UsageTrendPoint): void {
    const clipped = clipTrendPeriodToRange(point, range.value)
    // With no overlap nothing is touched, not even the filters.
    if (!clipped) return
    inspectedRange.value = clipped
    inspectedPeriod.value = point.period ?? null
    view.value = 'usage'
    clearUsageQuery()
  }

  // Choosing the same member again would not change the id, so the watcher below would not run and
  // the view has to be switched here. For another member, the host's change sets off that watcher,
  // which opens the usage view.
  function selectMember(member: UsageMemberSelection): void {
    clearUsageFilters()
    if (isSameId(usageMemberId.value, member.accountId)) switchView('usage')
    else host.selectUsageMember(member)
  }

  // Also answers a member chosen from another tab. It does not run at creation; the first view is
  // settled by `createChoices`.
  watch(usageMemberId, (id) => {
    searches.usage.value = ''
    if (id !== undefined) view.value = 'usage'
  })
  // Searches, the credit source and the usage dates belong to the account they were entered for.
  // The view, the sorting and the chosen main range carry over to the next one.
  watch(accountId, () => {
    forgetInspection()
    for (const search of Object.values(searches)) search.value = ''
    creditSource.value = choices.usageDates.value = null
    choices.compare.value = false
  })

  // `usageFilters` is built on `range`, so it follows an inspected period without knowing of it. A
  // null credit source becomes undefined there, which means no filter.
  return {
    ...choices,
    accountId,
    usageMember,
    usageMemberId,
    range,
    inspectedPeriod,
    usageFilters: computed<UsageReportFilters>(() => ({
      ...range.value,
      filterAccountId: usageMemberId.value,
      keyword: keywordOf(searches.usage.value),
      creditSource: creditSource.value ?? undefined,
    })),
    exports: {
      periodRecords: useReportExport('Failed to export subscription periods:', () => accountId.value),
      periodDetail: useReportExport('Failed to export subscription periods:', () => accountId.value),
      usage: useReportExport(
        'Failed to export member usage:',
        () => `${accountId.value} ${usageMemberId.value}`,
      ),
    },
    switchView,
    openMembers,
    inspectPeriod,
    selectMember,
    clearUsageQuery,
    selectUsageMember: host.selectUsageMember,
    clearMember: host.clearMember,
  }
}

export type CostWorkspace = ReturnType<typeof createCostWorkspace>
export const COST_WORKSPACE_KEY: InjectionKey<CostWorkspace> = Symbol('cost workspace')
/**
 * The `!` only quiets the type: without a provider above the calling component, the result is
 * undefined.
 */
export const injectCostWorkspace = (): CostWorkspace => inject(COST_WORKSPACE_KEY)!
