import { type Ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { preloadSettingsRoute } from '@/kit/settingsRoute'
import { useAccountContextStore } from '@/core/account'
import { RouteName } from '@/core/routes'
import { managesOrganisation } from '../workspace/roles'

const IDLE_LIMIT_MS = 2000
const WITHOUT_IDLE_MS = 300

/** Returns the way to call it off. */
function whenIdle(run: () => void): () => void {
  if (typeof requestIdleCallback !== 'function') {
    const timer = setTimeout(run, WITHOUT_IDLE_MS)
    return () => clearTimeout(timer)
  }
  const handle = requestIdleCallback(run, { timeout: IDLE_LIMIT_MS })
  return () => cancelIdleCallback(handle)
}

/** While the panel is open, fetches the code of the pages that it leads to. */
export function useIdlePreload(isOpen: Readonly<Ref<boolean>>): void {
  const router = useRouter()
  const account = useAccountContextStore()

  function preload(): void {
    void preloadSettingsRoute(router, RouteName.TRANS_TASK)
    if (account.enterpriseContexts.some(managesOrganisation)) {
      void preloadSettingsRoute(router, RouteName.ORGANIZATION)
    }
  }

  watch(isOpen, (open, _wasOpen, onCleanup) => open && onCleanup(whenIdle(preload)))
}
