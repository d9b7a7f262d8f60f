/*
 * Gathers the rules on what may leave the application, open, call the shell, use the machine or
 * reload the page. Most cases are tables that pair an input with its verdict. Windows, pages and
 * sessions are plain objects with just the members that the rules touch, and the one part of
 * Electron that is replaced is `shell.openExternal`. That mock is shared, so its calls are cleared
 * before each test and then counted to see what really reached the system.
 */
import { EventEmitter } from 'node:events'
import type { BrowserWindow, Input, Session } from 'electron'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { productNameIn } from '@shared/productName'
import { isAppOriginMainFrame } from '../senderCheck'
import { cleanUserAgent } from '../start'
import { openExternally } from './addresses'
import { judgeOpening, ruleNewWindows } from './newWindows'
import { installPermissionPolicy } from './permissions'
import { isBlockedShortcut } from './shortcuts'

const openExternal = vi.hoisted(() => vi.fn<(address: string) => Promise<void>>(async () => undefined))
vi.mock('electron', () => ({ shell: { openExternal } }))

const APP = 'https://app.rovuze.example'

beforeEach(() => openExternal.mockClear())

describe('addresses that leave the application', () => {
  it.each([
    ['https://www.rovuze.example/terms', true],
    ['mailto:help@rovuze.example', true],
    ['x-apple.systempreferences:com.apple.preference.sound', true],
    ['ms-windows-store://review/?ProductId=1', true],
    ['file:///Applications/Calculator.app', false],
    ['smb://server/share', false],
    ['\\\\server\\share\\tool.exe', false],
    ['ms-msdt:/id', false],
    [undefined, false],
  ])('%s: %s', async (address, isOpened) => {
    // Refused addresses are logged before the error is thrown on, which would clutter the test
    // output.
    vi.spyOn(console, 'error').mockReturnValue()
    const opening = openExternally(address)
    if (isOpened) await opening
    else await expect(opening).rejects.toThrow('Failed to open external URL')
    // The rejection alone doesn't tell a refusal from a failure of the system, since both end in
    // the same message. Zero calls show that the address was stopped beforehand.
    expect(openExternal).toHaveBeenCalledTimes(isOpened ? 1 : 0)
  })
})

describe('a window that a page opens', () => {
  // A child needs all three: the client as opener, a new window with features, and an http or
  // https address. The third row fails on the opener and goes to the browser; `about:blank` fails
  // on the address and, being no link either, is refused.
  it.each([
    ['https://accounts.example/sign-in', 'popup,width=500,height=640', true, 'child'],
    ['https://apple.example/authorize', 'width=700,height=700', true, 'child'],
    ['https://accounts.example/help', 'popup,width=500', false, 'browser'],
    ['https://www.rovuze.example/terms', '', true, 'browser'],
    ['https://www.rovuze.example/terms', 'noopener', true, 'browser'],
    ['mailto:help@rovuze.example', '', true, 'browser'],
    ['about:blank', 'popup', true, 'refused'],
    ['file:///etc/passwd', '', true, 'refused'],
  ])('at %s with "%s", opened by the client: %s', (url, features, isOpenedByClient, expected) => {
    // `noopener` makes the features non-empty without asking for a pop-up, so that row must be
    // told apart by its disposition.
    const disposition = features === 'noopener' ? 'foreground-tab' : 'new-window'
    expect(judgeOpening({ url, disposition, features }, isOpenedByClient)).toBe(expected)
  })
})

// Being held and being opened are separate outcomes: the `file:` address is stopped like the
// links, but is not passed on to the system.
it.each([
  [`${APP}/cn/home`, 'stays', 0],
  ['about:blank', 'stays', 0],
  ['https://www.rovuze.example/terms', 'is held', 1],
  ['mailto:help@rovuze.example', 'is held', 1],
  ['file:///etc/passwd', 'is held', 0],
])('a client that leaves for %s %s, with %i pages opened in the browser', (url, outcome, opened) => {
  const webContents = Object.assign(new EventEmitter(), { setWindowOpenHandler: vi.fn() })
  ruleNewWindows({ webContents } as unknown as BrowserWindow, {
    isAppOrigin: (address) => address.startsWith(`${APP}/`),
  })
  const preventDefault = vi.fn()
  webContents.emit('will-navigate', { url, preventDefault })
  expect(preventDefault).toHaveBeenCalledTimes(outcome === 'is held' ? 1 : 0)
  // No await is needed: `openExternally` runs without a pause up to its call of the shell, so the
  // call is recorded by the time `emit` returns.
  expect(openExternal).toHaveBeenCalledTimes(opened)
})

describe('who may call and use what', () => {
  it('takes calls from the main frame of a live window at its own origin only', () => {
    const frame = { url: `${APP}/cn/home` }
    const page = { mainFrame: frame }
    const check = (event: object, window: object | null): boolean =>
      isAppOriginMainFrame(event as never, window as never, APP)
    const window = { webContents: page, isDestroyed: () => false }
    // The one accepted call. The refusals below each depart from it in one respect, so that no
    // check can hide behind another.
    expect(check({ sender: page, senderFrame: frame }, window)).toBe(true)

    // The app's host stands in the query here, so a search for it anywhere in the address would
    // wrongly accept this page.
    const away = { mainFrame: { url: 'https://evil.example/?app.rovuze.example' } }
    // The first frame has the app's address but is not the page's main frame, so a matching
    // address is not enough. The third sender holds the right frame but is not the window's own
    // page.
    expect([
      check({ sender: page, senderFrame: { url: APP } }, window),
      check({ sender: page, senderFrame: null }, window),
      check({ sender: { mainFrame: frame }, senderFrame: frame }, window),
      check({ sender: away, senderFrame: away.mainFrame }, { ...window, webContents: away }),
      check({ sender: page, senderFrame: frame }, { ...window, isDestroyed: () => true }),
      check({ sender: page, senderFrame: frame }, null),
    ]).toEqual([false, false, false, false, false, false])
  })

  // Both conditions are needed: `media` is on the list but asked for by a foreign origin, and
  // `geolocation` comes from the app but is not on the list.
  it.each([
    ['media', `${APP}/cn`, true],
    ['display-capture', `${APP}/cn`, true],
    ['clipboard-sanitized-write', `${APP}/cn`, true],
    ['media', 'https://accounts.example/', false],
    ['geolocation', `${APP}/cn`, false],
    ['fullscreen', `${APP}/cn`, false],
  ])('%s for %s: %s', (permission, requestingUrl, expected) => {
    type Handler = NonNullable<Parameters<Session['setPermissionRequestHandler']>[0]>
    // The assignment happens inside a callback, which TypeScript doesn't follow; it would take
    // `ask` for null further down, hence the cast at the call.
    let ask: Handler | null = null
    const setPermissionCheckHandler = vi.fn<Session['setPermissionCheckHandler']>()
    const session = {
      setPermissionRequestHandler: (handler: Handler | null) => (ask = handler),
      setPermissionCheckHandler,
    }
    installPermissionPolicy(session as unknown as Session, {
      isAppOrigin: (address) => address.startsWith(`${APP}/`),
    })
    const answer = vi.fn<(isGranted: boolean) => void>()
    ;(ask as Handler | null)?.({} as never, permission as never, answer, { requestingUrl, isMainFrame: true })
    expect(answer).toHaveBeenCalledExactlyOnceWith(expected)
    // For a frame of another origin, Electron names only that.
    const check = setPermissionCheckHandler.mock.lastCall![0]!
    // The details carry no `requestingUrl`, so the handler has to fall back on the origin in the
    // third argument. Both handlers must agree on every row.
    expect(check(null, permission as never, requestingUrl, { isMainFrame: false })).toBe(expected)
  })
})

it('keeps a running translation from being reloaded by a key', () => {
  // `code` defaults to the key and can be overridden. Below, `к` is not a Latin letter, so `KeyR`
  // decides and the key is blocked; `p` is one, so it counts as P although it sits in the place of
  // R.
  const press = (key: string, keys: Partial<Input>): boolean =>
    isBlockedShortcut({ type: 'keyDown', key, code: key, control: false, shift: false, ...keys } as Input)
  expect([press('R', { control: true, shift: true }), press('F5', {}), press('r', {})]).toEqual([
    true,
    true,
    false,
  ])
  // The same key under a Russian and a Dvorak layout.
  expect(['к', 'p'].map((letter) => press(letter, { code: 'KeyR', control: true }))).toEqual([true, false])
})

it('names the application by the language of the system, and keeps headers ASCII', () => {
  expect(['zh-TW', 'de-DE', ''].map(productNameIn)).toEqual(['Dozoviro', 'Vavuze ZI', 'Vavuze ZI'])
  // The Chinese characters are dropped but the blanks around them stay, hence the two spaces in
  // the expected string. The version after the slash is kept.
  expect(cleanUserAgent('Mozilla/5.0 Dozoviro/3.0.0 同声 Chrome/150')).toBe(
    'Mozilla/5.0 VavuzeZI/3.0.0  Chrome/150',
  )
})
