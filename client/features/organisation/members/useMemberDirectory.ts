/*
 * Keeps one page of members in step with the service. load() shows the loading state and replaces
 * the rows, while refresh() rereads them quietly and leaves them standing if that fails. Both,
 * like a saved name, go through `latest`, so an answer overtaken by a new page, search or
 * enterprise is dropped. goTo() and searchFor() first stop the pending timer and request.
 */
import { onScopeDispose, ref, watch } from 'vue'
import { loadOnReturn, type ServiceCallOptions } from '@/core/http'
import { watchLineReturn } from '@/core/socket'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import type { EnterpriseMember } from '@shared/service/organisation'
import { createLatest } from '@shared/util/latest'
import { enterpriseApi, type EnterpriseId } from '../enterpriseApi'
import { type LoadState, SEARCH_DELAY_MS } from '../widgets/loadState'

export const MEMBERS_PAGE_SIZE = 10

/** One page of an organisation's members and invitations, searched and paged by the service. */
export function useMemberDirectory(enterpriseId: () => EnterpriseId | null) {
  const search = ref('')
  const state = ref<LoadState>('loading')
  const members = ref<EnterpriseMember[]>([])
  const total = ref(0)
  const page = ref(1)
  /** The service couldn't be asked whether something has changed. */
  const mayBeOutdated = ref(false)
  const latest = createLatest()
  let searchTimer: ReturnType<typeof setTimeout> | undefined

  const fetchPage = (id: EnterpriseId, options?: ServiceCallOptions) =>
    enterpriseApi.getMemberPage(
      {
        enterpriseId: id,
        pageNum: page.value,
        pageSize: MEMBERS_PAGE_SIZE,
        name: search.value.trim() || undefined,
        includePendingInvitation: true,
      },
      options,
    )

  async function load(): Promise<void> {
    const isCurrent = latest.begin()
    const id = enterpriseId()
    if (id === null) return
    state.value = 'loading'
    try {
      const answer = await fetchPage(id)
      if (!isCurrent()) return
      // With ten to a page, 11 members give page 2 as the last and 10 give page 1; none at all
      // still leave page 1.
      const lastPage = Math.max(1, Math.ceil(answer.total / MEMBERS_PAGE_SIZE))
      if (page.value > lastPage) {
        page.value = lastPage
        // Rows of the last page have to be fetched. With a total of 0 there is nothing to fetch,
        // and the empty answer is used as it is.
        if (answer.total > 0) return await load()
      }
      members.value = answer.records
      total.value = answer.total
      state.value = 'ready'
    } catch (error) {
      if (!isCurrent()) return
      console.error('Failed to fetch members:', error)
      members.value = []
      state.value = 'error'
    }
  }

  /** Something may have changed unseen. What is shown stays until it is known. */
  async function refresh(): Promise<void> {
    const id = enterpriseId()
    // While loading, newer rows are on their way already; after an error there are none to keep.
    if (id === null || state.value !== 'ready') return
    const isCurrent = latest.hold()
    mayBeOutdated.value = false
    const answer = await fetchPage(id, { showError: false }).catch(() => null)
    // Set even if the answer is dropped below. A failed attempt leaves it true, and loadOnReturn()
    // then tries again.
    mayBeOutdated.value = !answer
    if (!answer || !isCurrent() || state.value !== 'ready') return
    // This page has gone since; load() works out which one is now the last.
    if (answer.records.length === 0 && page.value > 1) return load()
    members.value = answer.records
    total.value = answer.total
  }
  onScopeDispose(watchLineReturn(() => void refresh()))
  loadOnReturn(() => mayBeOutdated.value, refresh)

  function stop(): void {
    clearTimeout(searchTimer)
    latest.cancel()
  }

  function goTo(number: number): Promise<void> {
    stop()
    page.value = number
    return load()
  }

  function searchFor(text: string): void {
    stop()
    search.value = text
    // At once, not when the timer fires, so that rows of the old search aren't presented as
    // results of the new text.
    state.value = 'loading'
    searchTimer = setTimeout(() => void goTo(1), SEARCH_DELAY_MS)
  }

  function clearSearch(): void {
    search.value = ''
    void goTo(1)
  }

  async function saveMemberDisplayName(member: EnterpriseMember, name: string): Promise<void> {
    if (enterpriseId() === null || member.enterpriseAccountId == null) return
    const isCurrent = latest.hold()
    await enterpriseApi.setMemberDisplayName(member.enterpriseAccountId, name)
    // The name is stored by now, but another page or enterprise may be showing, so neither the
    // rows nor a message are touched.
    if (!isCurrent()) return
    // What is still being read may have the old name.
    latest.cancel()
    // Looked up by id, as a refresh during the save may have replaced the row that was passed in.
    const row = members.value.find(
      ({ enterpriseAccountId }) => enterpriseAccountId === member.enterpriseAccountId,
    )
    if (row) row.displayName = name || null
    toast.success(t('common.success'))
  }

  watch(
    enterpriseId,
    () => {
      members.value = []
      total.value = 0
      state.value = 'loading'
      void goTo(1)
    },
    { immediate: true },
  )
  onScopeDispose(stop)

  return {
    search,
    state,
    members,
    total,
    page,
    load,
    refresh,
    goTo,
    searchFor,
    clearSearch,
    saveMemberDisplayName,
  }
}
