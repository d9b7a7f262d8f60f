/** What the page loads when it is entered, and again when the account or the workspace changes under it. */
import { onScopeDispose, ref } from 'vue'
import { type LocationQuery, useRoute, useRouter } from 'vue-router'
import { createLatest } from '@shared/util/latest'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { getCurrentRegion } from '@/core/region'
import { describeContent } from '@/core/wantedPage'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import type { TransTaskManager } from '../list/useTransTaskManager'
import { useRecordOwner } from '../stores/owner'
import { useSharedRecordStore } from '../stores/sharedRecordStore'
import { ownedLocator, sharedLocator } from '../stores/titles'
import { useTransTaskStore } from '../stores/transTaskStore'
import type { OpenRecord } from './useOpenRecord'

export type RecordTab = 'original' | 'summary'

export const firstValue = (value: LocationQuery[string] | undefined) => [value].flat()[0]

function idOf(value: LocationQuery[string] | undefined): number | null {
  const id = Number(firstValue(value))
  return Number.isFinite(id) && id > 0 ? id : null
}

export function useRecordsEntry(manager: TransTaskManager, record: OpenRecord) {
  const route = useRoute()
  const router = useRouter()
  const auth = useAuthStore()
  const account = useAccountContextStore()
  const shared = useSharedRecordStore()
  const { id, sharedGrantId, tab, ...lastingQuery } = route.query
  const taskId = idOf(id)
  const origin = firstValue(route.query.from) ?? ''

  const entryLoading = ref(true)
  const entries = createLatest()
  onScopeDispose(entries.cancel)
  let initialisation = Promise.resolve()
  /** Set while the workspace changes because this shared record is open. */
  let followedGrantId: number | null = null

  const goHome = (): void => void router.replace(`/${getCurrentRegion()}`)

  /** Only a record that there is leads out of an organisation's workspace: every window follows, and later meetings. */
  async function openShared(grantId: number, isCurrent: () => boolean): Promise<void> {
    const locator = sharedLocator(grantId)
    await record.open(locator)
    const isFound = record.isOpen(locator) && record.detail.value !== null
    if (!isCurrent() || !isFound || !account.isEnterpriseContext) return
    followedGrantId = grantId
    if (account.switchToPersonal()) toast.info(t('speechShare.sharedRecordPersonalContextTip'))
    followedGrantId = null
  }

  async function enter(taskId: number | null, grantId: number | null): Promise<void> {
    if (!auth.isAuthenticated) return goHome()
    const isCurrent = entries.begin()
    entryLoading.value = true
    initialisation = manager.initialize(taskId)
    shared.loadFirstPage().catch((error: unknown) => console.error('[SharedRecord] not loaded:', error))

    if (grantId) await openShared(grantId, isCurrent)
    else if (taskId) await record.open(ownedLocator(taskId))
    else await initialisation.then(() => (isCurrent() ? record.openSelected() : undefined))
    if (isCurrent()) entryLoading.value = false
  }

  if ([id, sharedGrantId, tab].some((value) => value !== undefined))
    void router.replace({ query: lastingQuery })
  void enter(taskId, idOf(sharedGrantId))
  // What has just ended gets its title in a moment, a call as well as a meeting.
  if (taskId && origin === 'translation-end') useTransTaskStore().startTaskAutoTitlePolling(taskId)

  useRecordOwner().onChange(() => {
    const grantId = followedGrantId
    if (!grantId) record.close()
    const isCurrent = entries.begin()
    // Once the change is whole: the user, the credential and the workspace change one after the other.
    initialisation = Promise.resolve().then(() => (isCurrent() ? enter(null, grantId) : undefined))
  })

  const currentTab = ref<RecordTab>(firstValue(tab) === 'summary' ? 'summary' : 'original')
  describeContent(() => {
    const { selectedTaskId, selectedSharedGrantId } = record.selection.value
    return {
      ...(selectedTaskId && { id: String(selectedTaskId) }),
      ...(selectedSharedGrantId && { sharedGrantId: String(selectedSharedGrantId) }),
      tab: currentTab.value,
    }
  })

  return {
    entryLoading,
    isFromEntry: ['settings', 'translation-end'].includes(origin),
    currentTab,
    /** Resolves when the list of the current owner has been asked for and has answered. */
    whenInitialised: (): Promise<void> => initialisation,
    goHome,
  }
}
