/*
 * Pins down which devices get the mobile fade and how long the next dialog waits for the one
 * before. The device is faked through the user agent and the globals of the two shells, which are
 * removed after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { resolveMobileDialogTransition, waitDialogMotion } from './motion'

const IPHONE =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) Version/18.0 Mobile/15E148 Safari/604.1'
const TABLET = 'Mozilla/5.0 (Linux; Android 15; SM-X710) Chrome/140.0.0.0 Safari/537.36'
const COMPUTER = 'Mozilla/5.0 (X11; Linux x86_64) Chrome/140.0.0.0 Safari/537.36'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
  delete window.desktopAPI
  delete window.Capacitor
})

// The two shells carry a user agent that points the other way, so only their global can bring
// about the expected result.
it.each([
  ['an iPhone', IPHONE, {}, 'mobile-center-fade'],
  ['an Android tablet', TABLET, {}, 'mobile-center-fade'],
  ['a computer', COMPUTER, {}, undefined],
  ['the phone app', COMPUTER, { Capacitor: { isNativePlatform: () => true } }, 'mobile-center-fade'],
  ['the desktop shell', IPHONE, { desktopAPI: {} }, undefined],
])('dialogs on %s', (_where, userAgent, globals, expected) => {
  vi.stubGlobal('navigator', { userAgent, maxTouchPoints: 0 })
  Object.assign(window, globals)
  expect(resolveMobileDialogTransition()).toBe(expected)
})

it.each([
  [false, 320],
  [true, 0],
])('with reduced motion %s the next dialog waits %i ms', async (matches, expected) => {
  // The fake clock covers Date too, so the measured wait is exact and takes no real time.
  vi.useFakeTimers()
  vi.stubGlobal('matchMedia', () => ({ matches }))
  const start = Date.now()
  const wait = waitDialogMotion().then(() => Date.now() - start)
  await vi.runAllTimersAsync()
  expect(await wait).toBe(expected)
})
