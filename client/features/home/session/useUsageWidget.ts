import { watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { logFailure } from './logFailure'

/** The phone's usage widget opens the home screen with `widgetPanel=usage` in its address. */
export function useUsageWidget(): void {
  const auth = useAuthStore()
  const ui = useUiStore()
  const route = useRoute()
  const router = useRouter()

  async function openUsage(): Promise<void> {
    // Taken out first, or a reload would lead to the usage again.
    const { widgetPanel: _asked, ...query } = route.query
    await router.replace({ query })
    ui.shouldOpenUsagePanel = true
    ui.showUserProfileModal = true
  }

  watch(
    () => auth.isAuthenticated && route.query.widgetPanel === 'usage',
    (isAsked) => isAsked && openUsage().catch(logFailure('opening the usage')),
    { immediate: true },
  )
}
