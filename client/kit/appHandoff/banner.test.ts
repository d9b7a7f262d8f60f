/*
 * Mounts the banner in an app with a small router and checks which link it offers, where it offers
 * none, and what dismissing and following do. Each test calls show, which goes to the path before
 * it mounts, so the banner meets the right route at its first render. The setup pretends to be an
 * iPhone with a handoff origin; a case that needs something else changes that before it calls
 * show.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type App, createApp, nextTick } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { RouteName } from '@/core/routes'
import BrowserOpenAppBanner from './BrowserOpenAppBanner.vue'
import { registerBrowserAppHandoffHandler } from './handlers'

let app: App
const host = document.createElement('div')
const link = () => host.querySelector('a')

async function show(path: string, props: Record<string, unknown> = {}) {
  const component = { render: () => null }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/:region', component },
      { path: '/:region/call/:callCode', name: RouteName.CALL_LINK_GUEST, component },
      { path: '/:region/speech-share/:shareCode', name: RouteName.SPEECH_SHARE_VIEWER, component },
    ],
  })
  await router.push(path)
  app = createApp(BrowserOpenAppBanner, props).use(router)
  app.mount(host)
  await nextTick()
  return router
}

const useBrowser = (agent: string) => vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(agent)

beforeEach(() => {
  // Set anew each time, so the empty origin of one case doesn't reach the next test.
  vi.stubEnv('VITE_APP_HANDOFF_ORIGIN', 'https://open.test')
  useBrowser('iPhone')
})
afterEach(() => {
  app.unmount()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

// A share code that isn't 12 letters or digits falls back to the home link, but a call code with a
// dot gives no link at all, so href is undefined.
it.each([
  ['/cn/call/abc', 'https://open.test/home?region=cn&source=web&callCode=abc'],
  ['/cn/speech-share/AbCdEf123456', 'https://open.test/speech-share/AbCdEf123456?region=cn&source=web'],
  ['/cn/speech-share/short', 'https://open.test/home?region=cn&source=web'],
  ['/cn/call/a.b', undefined],
])('on %s offers %s', async (path, address) => {
  await show(path)
  expect(link()?.href).toBe(address)
})

it.each<[string, () => unknown]>([
  ['on Android', () => useBrowser('Android Mobile')],
  ['in the app', () => vi.stubGlobal('Capacitor', { isNativePlatform: () => true })],
  ['on the handoff host', () => vi.stubGlobal('location', new URL('https://open.test/cn'))],
  ['without a handoff host', () => vi.stubEnv('VITE_APP_HANDOFF_ORIGIN', '')],
])('offers nothing %s', async (_, arrange) => {
  // Comes before the mount: useOpenAppOffer reads the browser and the location once, when it is
  // set up.
  arrange()
  await show('/cn')
  expect(link()).toBeNull()
})

it('is dismissed for one share only, also without storage, and reports the room that it takes', async () => {
  vi.stubGlobal('sessionStorage', undefined)
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 358, 76))
  const onHeightChange = vi.fn()
  const router = await show('/cn/speech-share/AAAAAAAAAAAA', { onHeightChange })
  host.querySelector('button')!.click()
  await nextTick()
  expect(link()).toBeNull()

  await router.push('/cn/speech-share/BBBBBBBBBBBB')
  await nextTick()
  expect(host.textContent).toContain('Join this presentation')
  await router.push('/cn/speech-share/AAAAAAAAAAAA')
  await nextTick()
  // 76 when first shown, 0 once dismissed, 76 for the other share, and 0 again back at the first,
  // whose dismissal still holds.
  expect(onHeightChange.mock.calls.flat()).toEqual([76, 0, 76, 0])
})

it('lets the page prepare before the link is followed', async () => {
  const prepare = vi.fn()
  registerBrowserAppHandoffHandler(prepare)
  await show('/cn')
  // Catches the click as it bubbles up, so the link isn't followed in the test.
  host.addEventListener('click', (event) => event.preventDefault(), { once: true })
  link()!.click()
  expect(prepare).toHaveBeenCalledOnce()
})
