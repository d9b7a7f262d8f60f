import { onScopeDispose, type Ref, ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { EnterpriseMember } from '@shared/service/organisation'
import type { EnterpriseId } from '../enterpriseApi'
import { DEFAULT_TAB, type OrganizationTab, resolveTab, type UsageMemberSelection } from './tabs'

const INVITE_PULSE_MS = 100

/** The tab that is shown, which the address mirrors, and what one tab hands on to another. */
export function useCurrentTab(enterpriseId: Readonly<Ref<EnterpriseId | null>>, onSwitch: () => void) {
  const route = useRoute()
  const router = useRouter()
  const currentTab = ref(resolveTab(route.query.tab))
  const usageMember = shallowRef<UsageMemberSelection | null>(null)
  const autoOpenInvite = ref(false)
  let pulse: ReturnType<typeof setTimeout> | undefined

  /** Only the way to a member's usage makes an entry in the history, so that Back returns to the members. */
  function switchOrganizationTab(tab: OrganizationTab, member: UsageMemberSelection | null = null) {
    usageMember.value = member
    currentTab.value = tab
    const { tab: _former, ...others } = route.query
    const address = {
      path: route.path,
      query: tab === DEFAULT_TAB ? others : { ...others, tab },
      hash: route.hash,
    }
    const navigation = member ? router.push(address) : router.replace(address)
    onSwitch()
    return navigation
  }

  function openMemberUsage({
    enterpriseAccountId: accountId,
    email,
    displayName,
    userName,
  }: EnterpriseMember) {
    if (accountId == null) return
    const account = email || displayName || userName || String(accountId)
    void switchOrganizationTab('costTable', { accountId, account })
  }

  function inviteMember(): void {
    void switchOrganizationTab('members')
    autoOpenInvite.value = true
  }

  /** Called once the members are shown: their code may take far longer to arrive than the pulse lasts. */
  function endInvitePulse(): void {
    clearTimeout(pulse)
    pulse = setTimeout(() => (autoOpenInvite.value = false), INVITE_PULSE_MS)
  }

  watch(
    () => route.query.tab,
    (value) => {
      currentTab.value = resolveTab(value)
      if (currentTab.value !== 'costTable') usageMember.value = null
    },
  )
  watch(currentTab, (tab) => {
    if (tab !== 'members') autoOpenInvite.value = false
  })
  watch(enterpriseId, () => (usageMember.value = null), { flush: 'sync' })
  onScopeDispose(() => clearTimeout(pulse))

  return {
    currentTab,
    usageMember,
    autoOpenInvite,
    switchOrganizationTab,
    openMemberUsage,
    inviteMember,
    endInvitePulse,
  }
}
