/*
 * Turns a click on a checklist step into navigation, a hint at the destination and, for some
 * steps, a report to the service. handleSetupAction picks the way: switchWorkspace is merely
 * confirmed, steps with a tab go through leadToTab, and the rest lead home. A watcher reports
 * visits to the usage tab, however the user got there. Work on a tab or a confirmation holds a
 * token from `latest` across its awaits and asks it before touching the screen, because a change
 * of account cancels what is under way.
 */
import { until } from '@vueuse/core'
import { computed, nextTick, onScopeDispose, type Ref, ref, shallowRef, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { EnterpriseAccountId } from '@/core/account'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { type EnterpriseSetupTask, showSetupDestinationHint } from '@/kit'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { createLatest } from '@shared/util/latest'
import { type OrganizationTab, resolveTab } from '../page/tabs'
import { SETUP_TASK_TABS, SETUP_TASKS } from './setupTasks'
import { useEnterpriseSetupProgress } from './useEnterpriseSetupProgress'

/** A tab's code is fetched when it is first shown. */
const TAB_ARRIVAL_MS = 10_000

interface Guide {
  close(byKeyboard: boolean): void
}

/** What the checklist's buttons do: lead to the place of a step, and report the steps that only a client sees. */
export function useEnterpriseGettingStarted(
  accountId: Readonly<Ref<EnterpriseAccountId | null>>,
  currentTab: Readonly<Ref<OrganizationTab>>,
  switchTab: (tab: OrganizationTab) => Promise<unknown>,
) {
  const router = useRouter()
  const ui = useUiStore()
  const { completed, status, refresh, acknowledge } = useEnterpriseSetupProgress(accountId)
  const savingSetup = ref(false)
  const sidebarGuide = shallowRef<Guide | null>(null)
  const helpGuide = shallowRef<Guide | null>(null)
  const membersPage = shallowRef<{ guideInvite(): void } | null>(null)
  const latest = createLatest()

  // The route, its query and the current tab must all agree, so a switch that is only half done
  // does not count as showing.
  function isShowing(tab: OrganizationTab): boolean {
    const { name, query } = router.currentRoute.value
    return name === RouteName.ORGANIZATION && currentTab.value === tab && resolveTab(query.tab) === tab
  }

  function closePanels(byKeyboard: boolean): void {
    for (const guide of [sidebarGuide.value, helpGuide.value]) guide?.close(byKeyboard)
  }

  async function acknowledgeVisit(task: EnterpriseSetupTask, tab: OrganizationTab): Promise<void> {
    const isCurrent = latest.hold()
    const isDone = await acknowledge(task)
    // The warning concerns the visited tab, so it is dropped if the user has moved on by the time
    // the report fails.
    if (!isDone && isCurrent() && isShowing(tab)) toast.warning(t('enterpriseSetup.syncUnavailable'))
  }

  async function confirmRead(task: EnterpriseSetupTask): Promise<void> {
    const isCurrent = latest.hold()
    savingSetup.value = true
    const isDone = await acknowledge(task)
    // Leaves savingSetup alone when outdated: the account watcher has already reset it, and by now
    // it may belong to a confirmation for the next account.
    if (!isCurrent()) return
    savingSetup.value = false
    if (isDone) closePanels(true)
    else toast.warning(t('enterpriseSetup.syncUnavailable'))
  }

  async function leadHome(task: EnterpriseSetupTask, id: EnterpriseAccountId): Promise<void> {
    const region = router.currentRoute.value.params.region ?? getCurrentRegion()
    ui.showUserProfileModal = false
    await router.push({ name: RouteName.HOME, params: { region } })
    // The route is read again because a push can also end elsewhere, by a redirect or a newer
    // navigation. The hint is shown only on the home page of the intended region.
    const { name, params, fullPath } = router.currentRoute.value
    if (name === RouteName.HOME && params.region === region) showSetupDestinationHint(task, id, fullPath)
  }

  async function leadToTab(
    task: EnterpriseSetupTask,
    tab: OrganizationTab,
    id: EnterpriseAccountId,
  ): Promise<void> {
    const isCurrent = latest.hold()
    // Must be read before switchTab. Afterwards an arrival would look like a tab that was open all
    // along, and the usage visit would be reported here as well as by the watcher.
    const wasShowing = isShowing(tab)
    await switchTab(tab)
    await nextTick()
    // The members page registers itself once it has loaded. On a timeout the wait ends without an
    // error: the invitation guide is skipped, but the hint still appears.
    if (tab === 'members') await until(membersPage).toBeTruthy({ timeout: TAB_ARRIVAL_MS })
    if (!isCurrent() || !isShowing(tab)) return
    if (tab === 'members') membersPage.value?.guideInvite()
    showSetupDestinationHint(task, id, router.currentRoute.value.fullPath)
    // An arrival on the usage tab is reported by itself.
    if (task === 'setupKnowledgeBase' || (task === 'viewUsage' && wasShowing))
      await acknowledgeVisit(task, tab)
  }

  async function handleSetupAction(task: EnterpriseSetupTask): Promise<void> {
    const id = accountId.value
    if (id === null || savingSetup.value) return
    if (task === 'switchWorkspace') return confirmRead(task)
    closePanels(false)
    const tab = SETUP_TASK_TABS[task]
    return tab ? leadToTab(task, tab, id) : leadHome(task, id)
  }

  // Runs synchronously, so old work is cancelled before the usage watcher below, which flushes
  // later, takes its token for the new account.
  watch(
    accountId,
    () => {
      latest.cancel()
      savingSetup.value = false
    },
    { flush: 'sync' },
  )
  // Yields the account only while the usage tab shows, so it fires on arrival and also when the
  // account changes on that tab. The immediate run covers a page opened there directly.
  watch(
    () => (isShowing('costTable') ? accountId.value : null),
    (id) => id !== null && acknowledgeVisit('viewUsage', 'costTable'),
    { immediate: true },
  )
  onScopeDispose(latest.cancel)

  return {
    setupTasks: SETUP_TASKS,
    completedSetup: completed,
    setupFinished: computed(() => completed.value.length === SETUP_TASKS.length),
    setupStatus: status,
    refreshSetup: refresh,
    savingSetup,
    sidebarGuide,
    helpGuide,
    membersPage,
    handleSetupAction,
  }
}
