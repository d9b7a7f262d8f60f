/** App links other than the widgets': the end of Apple's sign-in on Android, and those of older messages. */
import type { RouteLocationRaw, Router } from 'vue-router'
import { handleAppleLoginCallback } from '@/core/signin'
import type { LegacyLink } from './deeplinkService'

/** Without a region: the router's guard adds it, or leads home where there is no such page. */
function legacyRouteFor(action: string | undefined, fields: LegacyLink): RouteLocationRaw | null {
  const { taskId, userId } = fields
  if (action === 'home') return '/'
  if (action === 'order') return '/order-history'
  if (action === 'task') return taskId ? { path: '/trans-task/detail', query: { id: taskId } } : null
  if (userId) return { path: '/user', query: { id: userId } }
  return Object.keys(fields).length === 0 ? '/' : null
}

export async function handleLegacyDeepLink({ action, ...fields }: LegacyLink, router: Router): Promise<void> {
  try {
    if (action === 'auth') {
      if (!handleAppleLoginCallback(fields)) console.warn('[DeeplinkHandler] No sign-in waits for this link')
      return
    }
    const route = legacyRouteFor(action, fields)
    if (route) await router.push(route)
  } catch (error) {
    console.error('[DeeplinkHandler] The link was not followed:', error)
  }
}
