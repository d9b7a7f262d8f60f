import { watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { logFailure } from './logFailure'

/** A phone's widget opens the home screen, with the panel that it asks for as `widgetPanel` in the address. */
export function useWidgetPanel(panel: 'assistants' | 'usage', open: () => void): void {
  const auth = useAuthStore()
  const route = useRoute()
  const router = useRouter()

  async function openOnce(): Promise<void> {
    // Taken out first, or a reload would open it again.
    const { widgetPanel: _opened, ...query } = route.query
    await router.replace({ query })
    open()
  }

  watch(
    () => auth.isAuthenticated && route.query.widgetPanel === panel,
    (isAsked) => isAsked && openOnce().catch(logFailure('opening the panel of a widget')),
    { immediate: true },
  )
}

export function useUsageWidget(): void {
  const ui = useUiStore()
  useWidgetPanel('usage', () => ui.$patch({ shouldOpenUsagePanel: true, showUserProfileModal: true }))
}
