/*
 * Tests the sharing and Apple sign-in channels with the native modules replaced by mocks. Each
 * test sets what the mocked loader returns, loads the service afresh through serve() and then
 * calls a channel as the page would. The platform flags sit in one shared object that a test can
 * change before loading.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { SHELL_CALL } from '@shared/shellCalls'
import { serveAlone } from '../nativeSound/testing/fakeShell'

/**
 * The vi.mock factories are moved above the imports, so whatever they refer to has to be created
 * in vi.hoisted, or it would not exist yet.
 */
const { system, loadNativeModule } = vi.hoisted(() => ({
  system: { isMac: false, isWindows: true },
  loadNativeModule: vi.fn<(path: string) => unknown>(),
}))
vi.mock('@shared/systemName', () => system)
vi.mock('../nativeModules/load', () => ({ loadNativeModule }))
// Paths resolve to the bare module name, so no helper has to be present on the disk.
vi.mock('../device/nativeParts', () => ({
  resolveWindowsHelper: (name: string) => name,
  findMacModule: (name: string) => name,
}))

const HANDLE = Buffer.from([1, 2])
/** Each time as in a new process: a module is loaded once. */
async function serve() {
  // Without the reset, the second test would meet the module that the first one had already
  // loaded, and its call counts would be wrong.
  vi.resetModules()
  const { serveNativeSheets } = await import('./nativeSheets')
  return serveAlone(serveNativeSheets, { getNativeWindowHandle: () => HANDLE }).call
}

beforeEach(() => {
  loadNativeModule.mockReset()
  // Spying again on a method that is already spied on gives back the same spy, so its earlier
  // calls have to be cleared before a test counts warnings.
  vi.spyOn(console, 'warn').mockClear().mockReturnValue()
})

it('shares a text that Windows can take', async () => {
  const show = vi.fn()
  loadNativeModule.mockReturnValue({ show })
  const call = await serve()
  // Both texts are exactly at their limits, 256 and 16,384 characters, so the call must pass. The
  // loop below then breaks one condition at a time: a blank title, 257 characters, 16,385
  // characters, and a text that is no string.
  const [title, text] = ['t'.repeat(256), 'x'.repeat(16_384)]
  await call(SHELL_CALL.SHARE_TEXT, title, text)
  expect(show.mock.calls).toEqual([[HANDLE, title, text]])
  for (const [badTitle, badText] of [
    ['   ', text],
    [`${title}t`, text],
    [title, `${text}x`],
    [title, null],
  ]) {
    await expect(call(SHELL_CALL.SHARE_TEXT, badTitle, badText)).rejects.toThrow('Invalid share content')
  }
})

it('tries a sharing module that does not work only once', async () => {
  // The module loads but has no show function, which must count as unavailable.
  loadNativeModule.mockReturnValue({ open: 1 })
  const call = await serve()
  for (const text of ['one', 'two']) {
    await expect(call(SHELL_CALL.SHARE_TEXT, 'title', text)).rejects.toThrow('Windows sharing unavailable')
  }
  // Two shares, yet one load and one warning: the failed attempt is remembered.
  expect([loadNativeModule, console.warn].map((one) => vi.mocked(one).mock.calls.length)).toEqual([1, 1])
})

// Covers a full result, a result without a token, a rejection with details and a rejection with an
// empty message, which must fall back to a general text.
it.each([
  [
    async () => ({ identityToken: 'token', user: 'u' }),
    { success: true, data: { identityToken: 'token', user: 'u' } },
  ],
  [
    async () => ({ user: 'u' }),
    { error: 'Apple sign in did not return an identity token', cancelled: false },
  ],
  [
    () =>
      Promise.reject({
        error: 'The user said no',
        cancelled: true,
        domain: 'AuthorizationError',
        code: 1001,
      }),
    { success: false, error: 'The user said no', cancelled: true, domain: 'AuthorizationError', code: 1001 },
  ],
  [() => Promise.reject(new Error('')), { error: 'Apple sign in failed', cancelled: false }],
])('answers a sign-in with Apple, however it went (%#)', async (signIn, result) => {
  // Set before serve() imports the service, so the new modules see macOS from the start. The
  // object is not set back, so a test added after this one would see macOS too.
  Object.assign(system, { isMac: true, isWindows: false })
  loadNativeModule.mockReturnValue({ signIn })
  expect(await (await serve())(SHELL_CALL.DESKTOP_MAC_APPLE_SIGN_IN)).toMatchObject(result)
})
