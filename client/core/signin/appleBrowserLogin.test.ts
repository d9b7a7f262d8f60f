/*
 * Drives the Apple sign-in of Android with replaced region, link and plugin modules and a clock
 * that the tests move. A sign-in is started, its state is read from the address given to the fake
 * browser, and links are then handed to the callback to see which of them settle the promise. The
 * waiting sign-in is kept in the module under test, so it has to be ended between tests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  cancelPendingAppleBrowserLogin,
  handleAppleLoginCallback,
  startAndroidAppleBrowserLogin,
} from './appleBrowserLogin'
import { SocialLoginService } from './socialLogin'

/**
 * Mock factories run before ordinary constants of this module exist, so what they read is hoisted
 * along with them.
 */
const client = vi.hoisted(() => ({
  region: 'global',
  android: true,
  redirect: 'https://api.example/cb' as string | undefined,
}))
const opened = vi.hoisted(() => ({ urls: [] as string[], fails: false }))

vi.mock('../region/region', async (original) => ({
  ...(await original<object>()),
  getCurrentRegion: () => client.region,
}))
vi.mock('../region/links', async (original) => ({
  ...(await original<object>()),
  getAppleRedirectUrl: () => client.redirect,
}))
vi.mock('../platform/plugins', async (original) => ({
  ...(await original<object>()),
  isAndroidApp: () => client.android,
  phonePlugin: () => ({
    open: async ({ url }: { url: string }) => {
      // Recorded before the failure, so a test can still read the state when no browser opens.
      opened.urls.push(url)
      if (opened.fails) throw new Error('no browser')
    },
  }),
}))

beforeEach(async () => {
  vi.useFakeTimers()
  Object.assign(client, { region: 'global', android: true, redirect: 'https://api.example/cb' })
  Object.assign(opened, { urls: [], fails: false })
  await SocialLoginService.initialize({
    google: { webClientId: '' },
    apple: { clientId: 'com.rovuze.web' },
  }).catch(() => undefined)
})

afterEach(() => {
  // Comes before the real timers return: the time limit was set on the fake clock and must be
  // cleared there.
  cancelPendingAppleBrowserLogin()
  vi.useRealTimers()
})

/** Starts a sign-in and answers its state and its outcome. */
function start() {
  // The catch is attached at once, so an early failure is not left as an unhandled rejection.
  // Nothing is awaited before the plugin's `open`, so the address is there on the next line.
  const outcome = startAndroidAppleBrowserLogin().catch((error: Error) => error.message)
  const query = new URL(opened.urls.at(-1)!).searchParams
  return { outcome, state: query.get('state')!, query }
}

test('the page in the browser is told who asks, and its link brings the ticket', async () => {
  const { outcome, state, query } = start()
  expect(Object.fromEntries(query)).toEqual({
    client_id: 'com.rovuze.web',
    redirect_uri: 'https://api.example/cb',
    response_type: 'code',
    response_mode: 'form_post',
    scope: 'name email',
    state: expect.stringMatching(/^v1\.[\w-]{43}$/),
  })
  expect(handleAppleLoginCallback({ state, success: 'true', ticket: 'T', token: null })).toBe(true)
  expect(await outcome).toEqual({ ticket: 'T', state })
  expect(handleAppleLoginCallback({ state, success: 'true', ticket: 'T' })).toBe(false)
})

test('a link that does not fit the waiting sign-in changes nothing', async () => {
  const { outcome, state } = start()
  const link = { state, success: 'true', ticket: 'T' }
  expect(handleAppleLoginCallback({ ...link, state: 'v1.other' })).toBe(false)
  expect(handleAppleLoginCallback({ ...link, token: 'somebody' })).toBe(false)
  // Even an empty token counts as one, since only null or a left-out token passes.
  expect(handleAppleLoginCallback({ ...link, token: '' })).toBe(false)
  expect(handleAppleLoginCallback({ ...link, ticket: '' })).toBe(false)
  client.region = 'cn'
  expect(handleAppleLoginCallback(link)).toBe(false)
  client.region = 'global'
  // The refused links left the sign-in waiting, so this one can still end it; a failure needs no
  // ticket.
  expect(handleAppleLoginCallback({ state, success: 'false' })).toBe(true)
  expect(await outcome).toBe('apple_login_failed')
})

test('a sign-in ends after five minutes, when a newer one starts or no browser opens', async () => {
  const first = start()
  const second = start()
  expect(await first.outcome).toBe('apple_login_cancelled')
  vi.advanceTimersByTime(300_000)
  expect(await second.outcome).toBe('apple_login_cancelled')
  expect(handleAppleLoginCallback({ state: second.state, success: 'true', ticket: 'T' })).toBe(false)
  opened.fails = true
  expect(await start().outcome).toBe('apple_login_cancelled')
})

test('names what is missing', async () => {
  client.redirect = undefined
  await expect(startAndroidAppleBrowserLogin()).rejects.toThrow('apple_login_configuration_missing')
  client.android = false
  // The platform is checked before the configuration, so the redirect that is still missing
  // doesn't show.
  await expect(startAndroidAppleBrowserLogin()).rejects.toThrow('apple_android_only')
})
