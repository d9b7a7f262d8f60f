/** Whose usage is read: one user, in one workspace of one region. */
import { computed } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { getCurrentRegion } from '@/core/region'
import { quietUsageOptions } from './creditUsageApi'

export function useUsageAccount() {
  const auth = useAuthStore()
  const context = useAccountContextStore()
  const userId = computed(() => (auth.token && auth.user?.id) || null)
  const isPersonal = computed(() => !context.isEnterpriseContext)
  const workspace = computed(() => (isPersonal.value ? null : context.currentEnterpriseAccountId))

  return {
    isPersonal,
    key: computed(() => [getCurrentRegion(), userId.value, isPersonal.value, workspace.value].join(':')),
    /** Without the organisation's id a request would read the personal account instead. */
    canLoad: computed(() => userId.value !== null && (isPersonal.value || workspace.value !== null)),
    options: () => quietUsageOptions(workspace.value),
  }
}
