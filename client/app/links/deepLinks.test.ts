/*
 * Sends addresses through a simulated phone and checks where the real link code leads the router.
 * `openApp` loads the modules anew, with mocks for the account, the dialogs and the change of
 * region, and returns what a test watches or changes. The phone and `sessionStorage` outlast a
 * second `openApp` in the same test, which is how a reload is played. The clock is faked, so tests
 * move it themselves to get past the time in which a repeated address is dropped.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { createPhone, type FakePhone } from '../../../local/phone'

const WIDGET = 'vavuzezi://widget?target='
const HANDOFF = 'https://open.test'

let phone: FakePhone
/**
 * Lets pending promises and due timers run without moving the clock, so the two seconds for
 * duplicates don't shrink.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

/** Loads the page anew in the same phone. */
async function openApp({ isSignedIn = true } = {}) {
  // Reactive, because the link code has to notice when a test signs in or closes the dialog.
  const auth = reactive({ isAuthenticated: isSignedIn })
  const ui = reactive({ showLoginModal: false })
  const isRegionQuestionDue = vi.fn(() => false)
  const switchRegion = vi.fn()
  // Gives a new `DeeplinkService` singleton. The mocks below apply to imports made after them,
  // hence the dynamic imports.
  vi.resetModules()
  vi.doMock('@/core/account', () => ({ useAuthStore: () => auth }))
  vi.doMock('@/core/ui', () => ({ useUiStore: () => ui }))
  vi.doMock('@/features/signin', () => ({ isRegionQuestionDue }))
  vi.doMock('@/core/region', async (original) => ({ ...(await original<object>()), switchRegion }))
  const { initDeepLinks } = await import('./deepLinks')
  const { createWidgetDeepLinkHandler } = await import('./widgetLinks')

  const routes = [{ path: '/:rest(.*)*', component: { render: () => null } }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  // Pushed before the recorder is attached, so `visited` starts empty.
  await router.push('/global/usage')
  const visited: string[] = []
  // A navigation to the page already open counts as a failure in the router and isn't recorded.
  router.afterEach((to, _from, failure) => void (failure || visited.push(to.fullPath)))
  await initDeepLinks(router, createWidgetDeepLinkHandler(router))
  async function open(address: string): Promise<void> {
    phone.app.openUrl(address)
    await settle()
  }
  return { auth, ui, isRegionQuestionDue, switchRegion, visited, open }
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  vi.stubEnv('VITE_APP_HANDOFF_ORIGIN', HANDOFF)
  // Forgets that the launch address was read; otherwise the next test's launch link would be
  // skipped.
  sessionStorage.clear()
  phone = createPhone('android')
  phone.install()
})
afterEach(() => {
  phone.remove()
  vi.useRealTimers()
})

it('leads each link to its page', async () => {
  const { open, visited, switchRegion } = await openApp()
  // Neighbours differ in address and in path: the clock stands still, so a repeated address would
  // be dropped, and a repeated path wouldn't be recorded.
  const pages = {
    [`${WIDGET}translate&id=x`]: '/global',
    [`${WIDGET}assistants`]: '/global?widgetPanel=assistants',
    [`${WIDGET}records`]: '/global/trans-task',
    [`${WIDGET}usage`]: '/global?widgetPanel=usage',
    [` ${WIDGET}record&id=42 `]: '/global/trans-task?id=42&tab=summary',
    'vavuzezi://home': '/',
    'vavuzezi://task?taskId=7': '/trans-task/detail?id=7',
    'vavuzezi:/order': '/order-history',
    'vavuzezi://invite?userId=9': '/user?id=9',
    'vavuzezi://': '/',
    [`${HANDOFF}/home?region=cn&callCode=abc`]: '/cn/call/abc',
    [`${HANDOFF}/speech-share/AbCdEf123456`]: '/global/speech-share/AbCdEf123456',
  }
  for (const address of Object.keys(pages)) await open(address)
  expect(visited).toEqual(Object.values(pages))
  // The call lies in `cn` and is still opened directly, since `openAppLinkTarget` switches for
  // other kinds of pages only.
  expect(switchRegion).not.toHaveBeenCalled()
})

it('does nothing for links that are foreign, broken or hostile', async () => {
  const { open, visited, switchRegion } = await openApp()
  // Among the ids are a zero, a leading zero and the first whole number above
  // `Number.MAX_SAFE_INTEGER`. `toString` would be found by a careless lookup in a plain object.
  for (const address of [
    ...['0', '01', '9007199254740992', '4/../x', ''].map((id) => `${WIDGET}record&id=${id}`),
    `${WIDGET}toString`,
    'vavuzezi://ada@widget?target=records',
    'other://widget?target=records',
    'javascript:alert(1)',
    'https://evil.test/home?region=cn',
    'http://open.test/home',
    'vavuzezi://task',
    'vavuzezi://other?a=1',
    'vavuzezi://auth?state=s&success=true&ticket=t',
    'vavuzezi://home?__proto__=x',
    `${WIDGET}records&constructor=x`,
    'no address',
    '',
  ]) {
    await open(address)
    expect(visited, address).toEqual([])
  }
  expect(switchRegion).not.toHaveBeenCalled()
})

it('follows a link once for as long as it keeps arriving within two seconds', async () => {
  phone.app.launchUrl = `${WIDGET}records`
  const { open, visited } = await openApp()
  // The launch link is followed at 0 ms. The repeats come at 0, 2000 and 4000 ms; the last is
  // still dropped because each arrival restarts the window.
  for (const waitMs of [0, 2000, 2000]) {
    vi.advanceTimersByTime(waitMs)
    await open(`${WIDGET}records`)
  }
  expect(visited).toEqual(['/global/trans-task'])
  vi.advanceTimersByTime(2500)
  await open(`${WIDGET}records`)
  // The records page is already open, so the second visit goes by way of `/global`.
  expect(visited.slice(1)).toEqual(['/global', '/global/trans-task'])
})

it('switches to the region of a share, and not again after the page has been reloaded', async () => {
  phone.app.launchUrl = `${HANDOFF}/speech-share/AbCdEf123456?region=cn`
  const first = await openApp()
  expect(first.switchRegion).toHaveBeenCalledWith('cn', { replacePath: '/cn/speech-share/AbCdEf123456' })
  expect(first.visited).toEqual([])
  // The phone still names the same launch address, but the mark left by the first load keeps it
  // from being read again.
  expect((await openApp()).switchRegion).not.toHaveBeenCalled()
})

it.each(['isInMeeting', 'hasOnlyCopy'] as const)('asks before a change of region while %s', async (loss) => {
  const { open, switchRegion, ui } = await openApp()
  const [{ meetingPort }, { connectPort }] = await Promise.all([
    import('@/core/meeting'),
    import('@/core/port'),
  ])
  // Has to follow `openApp`, which resets the modules: a port connected earlier would belong to
  // another instance than the one the link code asks.
  connectPort(meetingPort, { [loss]: () => true })
  await open(`${HANDOFF}/speech-share/AbCdEf123456?region=cn`)
  expect(switchRegion).not.toHaveBeenCalled()
  // The path waits in the store until the user has confirmed.
  expect(ui).toMatchObject({
    showSwitchRegionConfirm: true,
    switchRegionPath: '/cn/speech-share/AbCdEf123456',
  })
})

it('goes on listening when the shell can’t name its launch address', async () => {
  // Set before `openApp`, which reads the launch address. `listen` adds its listener first, so the
  // refusal costs only the launch link.
  phone.app.refuse('getLaunchUrl', new Error('unimplemented'))
  const { open, visited } = await openApp()
  await open('vavuzezi://home')
  expect(visited).toEqual(['/'])
})

// The second form parses to an empty host and the path `//auth`, from which `parseDeepLink` strips
// the slashes to get the same action.
it.each(['vavuzezi://auth', 'vavuzezi:////auth'])('ends Apple’s sign-in on Android with %s', async (base) => {
  const { open } = await openApp({ isSignedIn: false })
  const { SocialLoginService, startAndroidAppleBrowserLogin } = await import('@/core/signin')
  vi.spyOn(SocialLoginService, 'appleClientId').mockReturnValue('app.test')
  // Not awaited yet: it settles when the link with its `state` comes back.
  const signIn = startAndroidAppleBrowserLogin()
  const [{ url }] = phone.browser.callsOf('open') as [{ url: string }]
  const state = new URL(url).searchParams.get('state')
  // The right `state` isn't enough: with the extra `token` this link must not end the sign-in, or
  // the promise would resolve with its ticket.
  await open(`${base}?state=${state}&success=true&ticket=stolen&token=x`)
  await open(`${base}?state=${state}&success=true&ticket=T1`)
  await expect(signIn).resolves.toEqual({ ticket: 'T1', state })
})

describe('a widget’s link while signed out', () => {
  // `closes` shuts the dialog before the sign-in, and `asksRegion` says whether the region
  // question is due then. The last entry lists the pages visited after the sign-in.
  it.each([
    ['is followed after the sign-in', { closes: false, asksRegion: false }, ['/global/trans-task']],
    ['outlasts the question of the region', { closes: true, asksRegion: true }, ['/global/trans-task']],
    ['is forgotten when the dialog is closed', { closes: true, asksRegion: false }, []],
  ])('%s', async (_, { closes, asksRegion }, later) => {
    const { open, visited, auth, ui, isRegionQuestionDue } = await openApp({ isSignedIn: false })
    await open(`${WIDGET}usage`)
    // The later link replaces the earlier one: after the sign-in the records are opened, not the
    // usage.
    await open(`${WIDGET}records`)
    expect([visited.splice(0), ui.showLoginModal]).toEqual([['/global'], true])
    isRegionQuestionDue.mockReturnValue(asksRegion)
    ui.showLoginModal = !closes
    // Lets watchers see the closed dialog while still signed out. Without the pause, closing and
    // signing in would reach them as one change.
    await nextTick()

    auth.isAuthenticated = true
    ui.showLoginModal = false
    await settle()
    expect(visited).toEqual(later)

    // A link that has been followed doesn't come back with the next sign-in.
    auth.isAuthenticated = false
    // Without this pause the sign-out and the new sign-in would cancel out, and no watcher would
    // run.
    await nextTick()
    auth.isAuthenticated = true
    await settle()
    expect(visited).toEqual(later)
  })
})
