/*
 * Plays a failed load during a navigation and expects the window to be loaded anew at the page
 * that was on its way, not at the one still shown. The fake server names an entry script that the
 * test's document lacks, which makes it look like a new release.
 */
import { expect, it, vi } from 'vitest'
import { addPage, RouteName } from '@/core/routes'
import { renewForMissingParts } from './missingParts'
import { addRoutes, router } from './router'

vi.mock('@/core/region', async (original) => ({
  ...(await original<object>()),
  getCurrentRegion: () => 'cn',
}))

it('leads to the page whose script a new release has taken away', async () => {
  addPage({ name: RouteName.HOME, path: '', load: async () => ({ render: () => null }) })
  // Never settles, so the navigation to the orders is still under way when the failure arrives.
  addPage({ name: RouteName.ORDER, path: 'order', load: () => new Promise(() => undefined) })
  addRoutes()
  await router.push('/cn')
  renewForMissingParts()
  vi.stubGlobal('fetch', async () => new Response('<script type="module" src="/new.js"></script>'))
  const location = { assign: vi.fn<(path: string) => void>(), reload: vi.fn<() => void>() }
  vi.stubGlobal('location', location)
  void router.push('/cn/order')
  await new Promise((resolve) => setTimeout(resolve))
  // Stands in for the event that Vite sends when a dynamic import cannot be loaded; `renew` reads
  // the message of its payload.
  const failure = Object.assign(new Event('vite:preloadError'), { payload: new Error('Failed to fetch') })
  window.dispatchEvent(failure)
  // Waits for either call, so that a wrong `reload` fails at the expectation below and not by
  // running out of time.
  await vi.waitUntil(() => location.assign.mock.calls.length + location.reload.mock.calls.length > 0)
  expect(location.assign).toHaveBeenCalledWith('/cn/order')
})
