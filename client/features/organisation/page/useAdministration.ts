import { computed, onMounted, onScopeDispose, ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import { isAdministrator } from '../membership/membership'

/** Lets in whoever administers the current organisation, for as long as they do. */
export function useAdministration() {
  const account = useAccountContextStore()
  const auth = useAuthStore()
  const task = useTransRecordStore()
  const router = useRouter()
  const pageReady = ref(false)
  let isGone = false

  const mayAdminister = computed(
    () => account.isEnterpriseContext && isAdministrator(account.currentContext?.role),
  )

  const goHome = (): void =>
    void router.replace({ name: RouteName.HOME, params: { region: getCurrentRegion() } })

  function turnAway(reason: MessageKey): void {
    toast.warning(t(reason))
    goHome()
  }

  async function enterFirstOrganisation(): Promise<void> {
    try {
      const { hasEnterpriseAccount, contexts } = await account.fetchAccountContexts()
      // It was chosen before, and only its details were missing, as after a sign-in that leads back here.
      if (account.isEnterpriseContext) return
      const first = contexts.find(
        (one) => one.contextType === 'enterprise' && one.enterpriseAccountId != null,
      )
      if (!isGone && hasEnterpriseAccount && first) account.switchToEnterprise(first.enterpriseAccountId!)
    } catch (error) {
      console.error('Failed to fetch account contexts:', error)
    }
  }

  onMounted(async () => {
    if (task.taskStatus !== 'idle') return turnAway('profile.switchWhileTranslatingMessage')
    // Asking the service would tell a guest that their login has expired.
    if (!auth.isAuthenticated) return turnAway('auth.pleaseLoginFirst')
    if (!account.isEnterpriseContext || !account.currentContext) await enterFirstOrganisation()
    // A colleague may have renamed it since. Until that can be read, the former name stays.
    else account.fetchAccountContexts({ showError: false }).catch(() => {})
    if (isGone) return
    if (mayAdminister.value) pageReady.value = true
    else turnAway('organization.noAdminPermission')
  })
  watch(mayAdminister, (may) => {
    if (may || !pageReady.value) return
    pageReady.value = false
    // Says nothing where a refusal of the service has just told the user why. Who has signed out knows.
    if (auth.isAuthenticated) void account.handleAccountError(t('organization.noAdminPermission'))
    goHome()
  })
  onScopeDispose(() => (isGone = true))

  return {
    pageReady,
    enterpriseId: computed(() => account.currentContext?.enterpriseId ?? null),
    enterpriseName: computed(() => account.currentContext?.enterpriseName ?? ''),
    setupAccountId: computed(() =>
      pageReady.value && mayAdminister.value ? (account.currentContext?.enterpriseAccountId ?? null) : null,
    ),
  }
}
