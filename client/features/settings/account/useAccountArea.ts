import { ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { openSettingsRoute, settingsRouteLocation } from '@/kit/settingsRoute'
import {
  type AccountContext,
  useAccountContextStore,
  useAuthStore,
  useEnterpriseInvitationStore,
} from '@/core/account'
import { meetingPort } from '@/core/meeting'
import { RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { isOrganizationCreationAvailable, refuseWhileBusy } from '@/features/organisation'
import { useTransTaskStore } from '@/features/records'
import { useUserTimeCreditStore } from '@/realtime/usage'

/** The panel has come in by then. */
const SELECTOR_DELAY_MS = 300

/** What the account pages load at each opening, and the ways from them into an organisation. */
export function useAccountArea(openWorkspaceList: () => void) {
  const router = useRouter()
  const auth = useAuthStore()
  const account = useAccountContextStore()
  const records = useTransTaskStore()
  const ui = useUiStore()
  const isGuideOpen = ref(false)

  void useUserTimeCreditStore().getUserCreditStatistics()
  void useEnterpriseInvitationStore().fetchPendingInvitations()
  // A role may have changed since. A meeting stays in the workspace that it began in.
  if (auth.isAuthenticated && !meetingPort.isInMeeting()) {
    account.fetchAccountContexts({ showError: false }).catch(() => {})
  }
  // The library empties itself for another user or workspace, and the header asks for that one's time.
  watch(
    [() => auth.user?.id, () => account.isEnterpriseContext && account.currentEnterpriseAccountId],
    () => auth.isAuthenticated && void records.loadRecentTasks(),
    { immediate: true },
  )

  watch(
    () => ui.shouldExpandAccountSelector,
    (isAsked, _former, onCleanup) => {
      if (!isAsked) return
      const timer = setTimeout(() => {
        openWorkspaceList()
        ui.shouldExpandAccountSelector = false
      }, SELECTOR_DELAY_MS)
      onCleanup(() => {
        clearTimeout(timer)
        ui.shouldExpandAccountSelector = false
      })
    },
    { immediate: true },
  )

  function openGuide(): void {
    if (!refuseWhileBusy()) isGuideOpen.value = true
  }

  function createOrganisation(): void {
    if (!refuseWhileBusy() && isOrganizationCreationAvailable()) ui.showCreateOrganizationModal = true
  }

  function manageOrganisation({ enterpriseName }: AccountContext): void {
    if (refuseWhileBusy()) return
    console.info('Open settings for:', enterpriseName)
    void openSettingsRoute(router, settingsRouteLocation(RouteName.ORGANIZATION))
  }

  return { isGuideOpen, openGuide, createOrganisation, manageOrganisation }
}
