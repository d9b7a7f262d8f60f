/** Opens a page from the settings panel, its code first, one at a time. */
import { readonly, ref } from 'vue'
import { createLatest } from '@shared/util/latest'
import {
  loadRouteLocation,
  type LocationQuery,
  type LocationQueryRaw,
  type RouteLocationRaw,
  type Router,
} from 'vue-router'
import { getCurrentRegion } from '@/core/region'
import type { RouteName } from '@/core/routes'
import { t } from '@/locales'
import { toast } from '../toast'
import { awaitedPage, awaitPage } from '../waiting/page'

const FROM_SETTINGS = 'settings'

const opening = ref(false)
const latest = createLatest()

export const settingsRouteOpening = readonly(opening)

/**
 * `from` comes after the caller's query, so a `from` in that can't replace it.
 */
export const settingsRouteLocation = (name: RouteName, query: LocationQueryRaw = {}) => ({
  name,
  params: { region: getCurrentRegion() },
  query: { ...query, from: FROM_SETTINGS },
})

/**
 * A repeated parameter arrives as an array, so `?from=settings&from=x` doesn't count.
 */
export const isFromSettings = (query: LocationQuery): boolean => query.from === FROM_SETTINGS

/** Answers whether the route was pushed. */
export async function openSettingsRoute(router: Router, location: RouteLocationRaw): Promise<boolean> {
  // A second request is refused, not queued. The flag is set before the first await, so two calls
  // in the same tick can't both pass.
  if (opening.value) return false
  opening.value = true
  const isCurrent = latest.begin()
  try {
    const outcome = await awaitPage(router.resolve(location))
    // The opening may have been cancelled during the wait, so that is checked before the push.
    // `push` resolves to nothing on success and to a failure otherwise, hence the negation.
    return outcome === 'there' && isCurrent() && !(await router.push(location))
  } catch (error) {
    console.error('Open settings route failed:', error)
    if (isCurrent()) toast.error(t('utils.request.networkError'))
    return false
  } finally {
    // After a cancel, a newer opening may already hold the flag, and the older one must not clear
    // it.
    if (isCurrent()) opening.value = false
  }
}

export async function preloadSettingsRoute(router: Router, name: RouteName): Promise<void> {
  try {
    await loadRouteLocation(router.resolve(settingsRouteLocation(name)))
  } catch (error) {
    // Opening the page asks again, and reports.
    console.debug('A settings route was not preloaded:', error)
  }
}

export function cancelSettingsRouteOpen(): void {
  latest.cancel()
  // Has to come before the flag is cleared: the wait is ended only if an opening is under way.
  if (opening.value) awaitedPage.value?.end('given up')
  opening.value = false
}
