import {
  createRouter,
  createWebHistory,
  loadRouteLocation,
  type RouteLocationNormalized,
  type RouteLocationRaw,
  START_LOCATION,
} from 'vue-router'
import { meetingPort } from '@/core/meeting'
import { getCurrentRegion, isRegionLeftBehind, isSupportedRegion } from '@/core/region'
import { ATTEMPTS_WHILE_WAITING, retryLoading } from '@/core/retryLoading'
import { addedPages, type Page, RouteName } from '@/core/routes'
import { toast } from '@/kit/toast'
import { awaitPage } from '@/kit/waiting/page'
import { t, withAllTexts, withGuestTexts } from '@/locales'
import { enterRegion } from './enterRegion'

const regionRoot = (): string => `/${getCurrentRegion()}`

export const router = createRouter({
  history: createWebHistory(),
  routes: [
    { path: '/', redirect: regionRoot },
    { path: '/:rest(.*)*', component: { render: () => null } },
  ],
})

/** Home alone gets by with the first texts, and a call's guest or a viewer with few more. */
function loadPage({ name, load }: Page): ReturnType<Page['load']> {
  if (name === RouteName.CALL_LINK_GUEST) return withGuestTexts('guest', load)
  if (name === RouteName.SPEECH_SHARE_VIEWER) return withGuestTexts('viewer', load)
  return name === RouteName.HOME ? load() : withAllTexts(load)
}

/** The page that is open stays meanwhile. Without a first page, the start-up shows its failure screen. */
async function beforeEnter(to: RouteLocationNormalized, from: RouteLocationNormalized): Promise<boolean> {
  // The router itself ends what a later navigation has overtaken. Refused here, a press of Back would be undone.
  if (from !== START_LOCATION) return (await awaitPage(to)) !== 'given up'
  await retryLoading('the first page', () => loadRouteLocation(to), ATTEMPTS_WHILE_WAITING)
  return true
}

/** For the pages that the areas have added. */
export function addRoutes(): void {
  for (const page of addedPages()) {
    const path = page.path ? `/:region/${page.path}` : '/:region'
    router.addRoute({ name: page.name, path, component: () => loadPage(page), beforeEnter })
  }
}

const firstSegment = (path: string): string => path.split('/')[1] ?? ''
const matchesPage = (path: string): boolean => router.resolve(path).name !== undefined

/** No page, with or without a region in front; or a region that has no such page. */
function isInvalidPath(path: string): boolean {
  return !matchesPage(isSupportedRegion(firstSegment(path)) ? path : `/${getCurrentRegion()}${path}`)
}

const lacksRegion = (path: string): boolean => !isSupportedRegion(firstSegment(path))

/** A frame, which nobody may see, never takes the client to another region. */
async function enterOtherRegion(
  to: RouteLocationNormalized,
  from: RouteLocationNormalized,
): Promise<RouteLocationRaw | boolean> {
  const { region } = to.params
  const isFirst = from === START_LOCATION
  const mayEnter =
    isSupportedRegion(region) && window.top === window && !(isFirst && isRegionLeftBehind(region))
  if (mayEnter && (await enterRegion(region, to.fullPath))) return true
  return isFirst ? { path: regionRoot(), replace: true } : false
}

router.beforeEach((to, from): RouteLocationRaw | boolean | Promise<RouteLocationRaw | boolean> => {
  // Names of the query only: its values may be a sign-in's code and state.
  console.log('[Router] beforeEach - to:', to.path, to.params, Object.keys(to.query))
  if (to.name === RouteName.CALL_LINK_GUEST) {
    // The meeting would go on unseen behind the guest's page, and hear all of the call.
    const isLocked = meetingPort.isInMeeting()
    if (isLocked) toast.warning(t('callLink.joinLockedTip'))
    return isSupportedRegion(to.params.region) && !isLocked ? true : { path: regionRoot(), replace: true }
  }
  if (to.path === '/') return true
  if (isInvalidPath(to.path)) {
    console.log('[Router] Invalid path detected:', to.path)
    return { path: regionRoot(), query: to.query, replace: true }
  }
  if (lacksRegion(to.path)) {
    const previous = isSupportedRegion(from.params.region) ? String(from.params.region) : null
    const region = from.name !== RouteName.CALL_LINK_GUEST && previous ? previous : getCurrentRegion()
    const replace = !from.name || from.path === '/' || !previous
    console.log('[Router] Adding region prefix:', region)
    console.log('[Router] shouldReplace:', replace)
    return { path: `/${region}${to.path}`, query: to.query, replace }
  }
  return to.params.region === getCurrentRegion() || enterOtherRegion(to, from)
})
