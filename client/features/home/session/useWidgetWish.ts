import { watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { logFailure } from './logFailure'

/** A phone's widget opens the home screen with its wish as `widgetPanel` in the address. */
export function useWidgetWish(wish: 'assistants' | 'usage', grant: () => void): void {
  const auth = useAuthStore()
  const route = useRoute()
  const router = useRouter()

  async function take(): Promise<void> {
    // Taken out first, or a reload would grant it again.
    const { widgetPanel: _taken, ...query } = route.query
    await router.replace({ query })
    grant()
  }

  watch(
    () => auth.isAuthenticated && route.query.widgetPanel === wish,
    (isWished) => isWished && take().catch(logFailure('the wish of a widget')),
    { immediate: true },
  )
}

export function useUsageWidget(): void {
  const ui = useUiStore()
  useWidgetWish('usage', () => ui.$patch({ shouldOpenUsagePanel: true, showUserProfileModal: true }))
}
