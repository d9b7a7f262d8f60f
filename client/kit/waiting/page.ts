import { shallowRef } from 'vue'
import { loadRouteLocation, type RouteLocation, type RouteLocationNormalized } from 'vue-router'
import { useAuthStore } from '@/core/account'
import { RouteName } from '@/core/routes'
import { createLoading, type Loading } from './loading'

type Outcome = 'there' | 'overtaken' | 'given up'

/** The page that somebody waits for, while its script is on its way. */
export const awaitedPage = shallowRef<{ loading: Loading; end(outcome: Outcome): void } | null>(null)

export function awaitPage(to: RouteLocation | RouteLocationNormalized): Promise<Outcome> {
  awaitedPage.value?.end('overtaken')
  return new Promise((resolve) => {
    let isWanted = true
    const loading = createLoading(async () => isWanted && loadRouteLocation(to), to.fullPath)
    function end(outcome: Outcome): void {
      if (awaitedPage.value?.loading === loading) awaitedPage.value = null
      // Whoever isn't signed in any more is led home and can't stay where they were.
      if (outcome === 'given up' && to.name === RouteName.HOME && !useAuthStore().isAuthenticated) return
      isWanted = false
      resolve(outcome)
    }
    awaitedPage.value = { loading, end }
    void loading.fetch().then(() => end('there'))
  })
}
