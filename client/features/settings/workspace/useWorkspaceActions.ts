/*
 * Turns each choice in the workspace list into calls on the account store, the invitation store or
 * the organisation service, and sets the list, dialogs and toasts to match. Switching, creating
 * and managing pass through closeAnd, which holds them back when refuseWhileBusy returns true.
 * Leaving takes two steps, askToLeave and leave, joined by leaveTarget. Accepting and declining
 * share answer, which lets one invitation through at a time.
 */
import { ref, shallowRef, watch } from 'vue'
import { toast } from '@/kit/toast'
import {
  type AccountContext,
  type EnterpriseInvitation,
  isSameId,
  useAccountContextStore,
  useEnterpriseInvitationStore,
} from '@/core/account'
import { useUiStore } from '@/core/ui'
import { enterpriseApi, refuseWhileBusy } from '@/features/organisation'
import { t } from '@/locales'

interface WorkspaceHost {
  create(): void
  manage(entry: AccountContext): void
}

/** Carries out what is chosen in the list of workspaces. The shared client tells the user of a failed call. */
export function useWorkspaceActions(host: WorkspaceHost) {
  const account = useAccountContextStore()
  const invitations = useEnterpriseInvitationStore()
  const ui = useUiStore()
  const isOpen = ref(false)
  const isConfirmingLeave = ref(false)
  const leaveTarget = shallowRef<AccountContext>()
  const processingInvitationId = ref<EnterpriseInvitation['id'] | null>(null)
  let isLeaving = false

  watch(isOpen, (open) => open && void invitations.fetchPendingInvitations())

  const isCurrent = ({ enterpriseAccountId }: AccountContext): boolean =>
    account.isEnterpriseContext && isSameId(account.currentEnterpriseAccountId, enterpriseAccountId)

  // The list closes even when the action is then refused.
  function closeAnd(act: () => void): void {
    isOpen.value = false
    if (!refuseWhileBusy()) act()
  }
  // Success is announced only if the switch reports true.
  const switchBy = (change: () => boolean): void =>
    closeAnd(() => change() && toast.success(t('profile.switchSuccess')))

  function selectPersonal(): void {
    if (account.isEnterpriseContext) switchBy(() => account.switchToPersonal())
  }

  function select(entry: AccountContext): void {
    const id = entry.enterpriseAccountId
    if (id != null && !isCurrent(entry)) switchBy(() => account.switchToEnterprise(id))
  }

  /** The organisation's pages show the current one, so it becomes that first. */
  function manage(entry: AccountContext): void {
    const id = entry.enterpriseAccountId
    // The host is called if no switch is needed or the switch returned true. An entry without an
    // id goes straight to the host. Unlike select, this gives no success message.
    closeAnd(() => (id == null || isCurrent(entry) || account.switchToEnterprise(id)) && host.manage(entry))
  }

  function askToLeave(entry: AccountContext): void {
    if (refuseWhileBusy()) return void (isOpen.value = false)
    leaveTarget.value = entry
    isConfirmingLeave.value = true
  }

  async function leave(): Promise<void> {
    const id = leaveTarget.value?.enterpriseAccountId
    if (id == null || isLeaving) return
    isLeaving = true
    try {
      await enterpriseApi.leaveEnterprise(id)
      toast.success(t('profile.exitSuccess'))
      // The organisation that was left stops being the current one before the list is fetched, not
      // after that wait.
      account.switchToPersonal()
      await account.fetchAccountContexts()
    } catch (error) {
      console.error('Exit organization failed:', error)
    } finally {
      // After a failure, too, the dialog and the list close, and another attempt is allowed.
      isLeaving = isConfirmingLeave.value = isOpen.value = false
    }
  }

  async function answer({ id }: EnterpriseInvitation, send: () => Promise<void>): Promise<void> {
    // Without this a double click, or a decline during an accept, would send a second answer.
    if (processingInvitationId.value !== null) return
    processingInvitationId.value = id
    try {
      await send()
    } catch (error) {
      console.error('[UserSettings] the invitation was not answered:', error)
    } finally {
      processingInvitationId.value = null
    }
  }

  const accept = (invitation: EnterpriseInvitation): Promise<void> =>
    answer(invitation, async () => {
      const { id, enterpriseName, enterpriseId } = invitation
      await invitations.acceptInvitation(id)
      toast.success(t('enterpriseInvitation.joinSuccess'))
      // Joining doesn't switch the workspace by itself. The dialog gets the name and id before it
      // is shown.
      isOpen.value = false
      ui.switchEnterpriseInfo = { enterpriseName, enterpriseId }
      ui.showSwitchEnterpriseDialog = true
    })

  const decline = (invitation: EnterpriseInvitation): Promise<void> =>
    answer(invitation, async () => {
      await invitations.declineInvitation(invitation.id)
      toast.success(t('enterpriseInvitation.declineSuccess'))
    })

  return {
    isOpen,
    isConfirmingLeave,
    leaveTarget,
    processingInvitationId,
    selectPersonal,
    select,
    create: (): void => closeAnd(host.create),
    manage,
    askToLeave,
    leave,
    accept,
    decline,
  }
}
