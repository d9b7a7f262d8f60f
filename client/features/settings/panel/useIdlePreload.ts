/*
 * Waits for an idle moment after the settings panel opens and then fetches the code of the task
 * page, and of the organisation page for those who manage one.
 */
import { type Ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { preloadSettingsRoute } from '@/kit/settingsRoute'
import { whenIdle } from '@/kit/whenIdle'
import { useAccountContextStore } from '@/core/account'
import { RouteName } from '@/core/routes'
import { managesOrganisation } from '../workspace/roles'

const AFTER_OPENING = { atLatestMs: 2000, withoutIdleMs: 300 }

/** While the panel is open, fetches the code of the pages that it leads to. */
export function useIdlePreload(isOpen: Readonly<Ref<boolean>>): void {
  const router = useRouter()
  const account = useAccountContextStore()

  function preload(): void {
    void preloadSettingsRoute(router, RouteName.TRANS_TASK)
    // Looked up when the preload runs, not at opening, so organisations that arrive in between
    // still count.
    if (account.enterpriseContexts.some(managesOrganisation)) {
      void preloadSettingsRoute(router, RouteName.ORGANIZATION)
    }
  }

  // The cleanup runs when the panel closes or the watcher stops, which ties the idle wait to the
  // time the panel is open.
  watch(isOpen, (open, _wasOpen, onCleanup) => open && onCleanup(whenIdle(preload, AFTER_OPENING)))
}
