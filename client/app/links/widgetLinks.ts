/** Links from the home-screen widgets. They lead into the user's account, so they wait for a sign-in. */
import { watch } from 'vue'
import type { Router } from 'vue-router'
import { useAuthStore } from '@/core/account'
import { getCurrentRegion, type Region } from '@/core/region'
import { useUiStore } from '@/core/ui'
import { isRegionQuestionDue } from '@/features/signin'
import { createLatest } from '@shared/util/latest'
import { parseUrl } from '@shared/util/url'
import { isWidgetLink } from './appLink'

const PLAIN_TARGETS = ['translate', 'assistants', 'records', 'usage'] as const

export type WidgetLinkTarget = { target: (typeof PLAIN_TARGETS)[number] } | { target: 'record'; id: string }

/** Resolves with whether the address was a widget's link. */
export type WidgetLinkHandler = (address: string) => Promise<boolean>

/**
 * Only the plain decimal form of a positive safe integer counts: `42` passes, while an empty id,
 * `0`, `007`, `+5` and `9007199254740993` do not. The last is above 2^53 - 1, where different ids
 * could round to the same number.
 */
const isRecordId = (id: string): boolean => /^[1-9]\d*$/.test(id) && Number.isSafeInteger(Number(id))

/**
 * Gives null for whatever is not exactly a known link, and the handler then reports the address as
 * not its own. A bad record id also gives null and does not fall back to the list of records.
 */
export function parseWidgetDeepLink(address: string): WidgetLinkTarget | null {
  const url = parseUrl(address)
  if (!url || !isWidgetLink(url) || url.username || url.password) return null
  const named = url.searchParams.get('target')
  const id = url.searchParams.get('id') ?? ''
  if (named === 'record') return isRecordId(id) ? { target: 'record', id } : null
  // Searching the list, instead of casting the parameter, gives the narrow type and turns a
  // missing or unknown target into undefined.
  const target = PLAIN_TARGETS.find((known) => known === named)
  return target ? { target } : null
}

/**
 * Record 42 in `global` becomes `/global/trans-task?id=42&tab=summary`. Panels have no path of
 * their own and are named in the query of the home page; `translate` falls to the default, which
 * is home itself.
 */
export function widgetRouteFor(
  link: WidgetLinkTarget,
  region: Region,
): { path: string; query?: Record<string, string> } {
  switch (link.target) {
    case 'assistants':
    case 'usage':
      return { path: `/${region}`, query: { widgetPanel: link.target } }
    case 'records':
      return { path: `/${region}/trans-task` }
    case 'record':
      return { path: `/${region}/trans-task`, query: { id: link.id, tab: 'summary' } }
    default:
      return { path: `/${region}` }
  }
}

/**
 * Keeps at most one link waiting. It stays in `pending` through a sign-in and is dropped once its
 * page has opened or the dialog is closed unanswered; a newer link replaces it.
 */
export function createWidgetDeepLinkHandler(router: Router): WidgetLinkHandler {
  const auth = useAuthStore()
  const ui = useUiStore()
  const attempts = createLatest()
  let pending: WidgetLinkTarget | null = null

  async function navigate(): Promise<void> {
    const link = pending
    // Every `await` below gives a newer link or a closed dialog time to step in, so `isCurrent` is
    // asked again before anything further is done.
    const isCurrent = attempts.begin()
    if (!link) return
    const region = getCurrentRegion()
    // The link stays in `pending` here. Signing in changes `isAuthenticated`, and the watcher
    // below calls `navigate` a second time for the same link.
    if (!auth.isAuthenticated) {
      await router.push(`/${region}`)
      if (isCurrent()) ui.showLoginModal = true
      return
    }
    const route = widgetRouteFor(link, region)
    const opensRecords = link.target === 'records' || link.target === 'record'
    // The records page reads its query when it opens, so it has to open anew.
    if (opensRecords && router.currentRoute.value.path === route.path) {
      await router.replace(`/${region}`)
      if (!isCurrent()) return
    }
    await router.push(route)
    // An overtaken attempt must not clear this, as `pending` may already hold the newer link.
    if (isCurrent()) pending = null
  }

  watch(
    () => auth.isAuthenticated,
    (isSignedIn) => {
      if (!isSignedIn || !pending) return
      navigate().catch((error: unknown) => console.warn('[Deeplink] The widget’s page did not open:', error))
    },
  )
  watch(
    () => ui.showLoginModal,
    (isOpen) => {
      // On a new device the dialog steps aside for the question of the region, and comes back after it.
      if (isOpen || auth.isAuthenticated || isRegionQuestionDue()) return
      // The dialog was closed without a sign-in, so the link is given up. Otherwise a sign-in much
      // later would suddenly lead to the widget's page.
      pending = null
      attempts.cancel()
    },
  )

  return async (address) => {
    const link = parseWidgetDeepLink(address)
    if (!link) return false
    // Set before `navigate`, which reads the link from here and not from an argument. True means
    // that the address was recognised, even if the person has yet to sign in.
    pending = link
    await navigate()
    return true
  }
}
