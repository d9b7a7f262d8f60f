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

const FROM_SETTINGS = 'settings'

const isOpening = ref(false)
const latest = createLatest()

export const settingsRouteOpening = readonly(isOpening)

export const settingsRouteLocation = (name: RouteName, query: LocationQueryRaw = {}) => ({
  name,
  params: { region: getCurrentRegion() },
  query: { ...query, from: FROM_SETTINGS },
})

export const isFromSettings = (query: LocationQuery): boolean => query.from === FROM_SETTINGS

/** Answers whether the route was pushed. */
export async function openSettingsRoute(router: Router, location: RouteLocationRaw): Promise<boolean> {
  if (isOpening.value) return false
  isOpening.value = true
  const isCurrent = latest.begin()
  try {
    await loadRouteLocation(router.resolve(location))
    return isCurrent() && !(await router.push(location))
  } catch (error) {
    console.error('Open settings route failed:', error)
    return false
  } finally {
    if (isCurrent()) isOpening.value = false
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
  isOpening.value = false
}
