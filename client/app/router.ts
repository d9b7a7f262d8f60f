import {
  createRouter,
  createWebHistory,
  type RouteLocationNormalized,
  type RouteLocationRaw,
} from 'vue-router'
import { accountPort } from '@/core/account'
import { connectPort } from '@/core/port'
import { getCurrentRegion, isSupportedRegion, switchRegion } from '@/core/region'
import { addedPages, RouteName } from '@/core/routes'

const regionRoot = (): string => `/${getCurrentRegion()}`

export const router = createRouter({
  history: createWebHistory(),
  routes: [
    { path: '/', redirect: regionRoot },
    { path: '/:rest(.*)*', component: { render: () => null } },
  ],
})

export function installRouter(): void {
  connectPort(accountPort, {
    currentRoute: () => ({
      name: router.currentRoute.value.name?.toString() ?? null,
      path: router.currentRoute.value.path,
    }),
    replaceWithHome: () => router.replace({ name: RouteName.HOME, params: { region: getCurrentRegion() } }),
  })
  for (const { name, path, load } of addedPages()) {
    router.addRoute({ name, path: path ? `/:region/${path}` : '/:region', component: load })
  }
}

const firstSegment = (path: string): string => path.split('/')[1] ?? ''
const matchesPage = (path: string): boolean => router.resolve(path).name !== undefined

/** No page, with or without a region in front; or a region that has no such page. */
function isInvalidPath(path: string): boolean {
  return !matchesPage(isSupportedRegion(firstSegment(path)) ? path : `/${getCurrentRegion()}${path}`)
}

const lacksRegion = (path: string): boolean => !isSupportedRegion(firstSegment(path))

router.beforeEach((to: RouteLocationNormalized, from: RouteLocationNormalized): RouteLocationRaw | true => {
  // Names of the query only: its values may be a sign-in's code and state.
  console.log('[Router] beforeEach - to:', to.path, to.params, Object.keys(to.query))
  if (to.name === RouteName.CALL_LINK_GUEST) {
    return isSupportedRegion(to.params.region) ? true : { path: regionRoot(), replace: true }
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
  if (isSupportedRegion(to.params.region)) void switchRegion(to.params.region, { replacePath: to.fullPath })
  return true
})
