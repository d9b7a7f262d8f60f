/*
 * Checks how the platform modules recognise a browser or shell, which native features they allow,
 * what they report about the shell, and which marks they keep. Each test describes a place to
 * `openIn`, which sets the globals for it and loads the modules anew, and then questions the
 * module it gets back. Failing or absent plugins are part of the tables, since callers are to get
 * neutral answers and not exceptions. Globals, spies and both storages are reset after each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { DesktopApi } from '@shared/desktopApi'
import type { NativeFeatureContext } from './featureSupport'
// Compiled here once, so that no test's time has to pay for it.
import '.'

const AGENTS = {
  windowsEdge:
    'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 Chrome/126.0 Safari/537.36 Edg/126.0',
  macSafari:
    'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 Version/17.4 Safari/605.1.15',
  iphone:
    'Mozilla/5.0 (iPhone; CPU iPhone OS 17_4 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148 Safari/604.1',
  androidTablet: 'Mozilla/5.0 (Linux; Android 14; SM-X710) AppleWebKit/537.36 Chrome/126.0 Safari/537.36',
  linuxFirefox: 'Mozilla/5.0 (X11; Linux x86_64; rv:127.0) Gecko/20100101 Firefox/127.0',
}

/**
 * An empty place is a plain web page without touch or shell.
 */
interface Place {
  userAgent?: string
  touchPoints?: number
  desktop?: DesktopApi
  phone?: { platform: 'ios' | 'android'; plugins?: Record<string, object> }
}

async function openIn({ userAgent = AGENTS.linuxFirefox, touchPoints = 0, desktop, phone }: Place = {}) {
  vi.stubGlobal('navigator', { userAgent, maxTouchPoints: touchPoints })
  if (touchPoints > 0) vi.stubGlobal('ontouchstart', null)
  vi.stubGlobal('desktopAPI', desktop)
  // Without a phone the global is set to undefined, so no phone shell is found.
  vi.stubGlobal(
    'Capacitor',
    phone && {
      isNativePlatform: () => true,
      getPlatform: () => phone.platform,
      Plugins: phone.plugins ?? {},
    },
  )
  // The globals have to be in place first: modules loaded afterwards see this place even if they
  // look at it while loading.
  vi.resetModules()
  return import('.')
}

beforeEach(() => {
  vi.stubGlobal('onmousemove', null)
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  // Storage outlives a module reset, so a consent or harness mark would otherwise reach the next
  // test.
  localStorage.clear()
  sessionStorage.clear()
})

describe('browsers', () => {
  // The same Mac agent stands here twice. With 5 touch points it counts as a tablet running iOS,
  // because an iPad can present itself as a Mac. The iPhone also gets `mac` as its system, so that
  // answer alone doesn't prove a desktop.
  it.each([
    [
      'windowsEdge',
      0,
      { browser: 'edge', os: 'windows', desktop: true, phone: false, tablet: false, ios: false },
    ],
    [
      'macSafari',
      0,
      { browser: 'safari', os: 'mac', desktop: true, phone: false, tablet: false, ios: false },
    ],
    ['macSafari', 5, { browser: 'safari', os: 'mac', desktop: true, phone: false, tablet: true, ios: true }],
    ['iphone', 5, { browser: 'safari', os: 'mac', desktop: false, phone: true, tablet: false, ios: true }],
    [
      'androidTablet',
      5,
      { browser: 'chrome', os: 'linux', desktop: true, phone: false, tablet: false, ios: false },
    ],
    [
      'linuxFirefox',
      0,
      { browser: 'firefox', os: 'linux', desktop: true, phone: false, tablet: false, ios: false },
    ],
  ] as const)('%s with %i touch points', async (agent, touchPoints, expected) => {
    const platform = await openIn({ userAgent: AGENTS[agent], touchPoints })
    expect({
      browser: platform.getBrowser(),
      os: platform.getDesktopOS(),
      desktop: platform.isDesktopBrowser(),
      phone: platform.isPhoneBrowser(),
      tablet: platform.isTablet(),
      ios: platform.isIosBrowser(),
    }).toEqual(expected)
  })

  it('inside a shell are none', async () => {
    // An empty API object is enough to count as the desktop shell; its methods are optional.
    const { isBrowser, isDesktopBrowser, isDesktop } = await openIn({ desktop: {} })
    expect([isDesktop(), isBrowser(), isDesktopBrowser()]).toEqual([true, false, false])
  })
})

describe('native features', () => {
  // The base context refuses every feature, so each row shows just what it takes to allow one.
  const context = (changes: Partial<NativeFeatureContext>): NativeFeatureContext => ({
    isNativeApp: false,
    isDesktopShell: false,
    platform: null,
    appVersionCode: null,
    nativeCapabilities: {},
    ...changes,
  })
  const macShell = { isDesktopShell: true, platform: 'mac' }
  const iosApp = { isNativeApp: true, platform: 'ios' }

  // The shell's answer comes first: `ios_pip` reported as false stays off even at build 120000.
  // When the shell is silent, build 110000 is enough and 109999 is not, while `desktop_mac_pip`
  // has no such build and stays off. The right answer from the wrong shell or platform doesn't
  // help. `toString` exists on every plain object, so it checks that only the rule table's own
  // keys count.
  it.each<[string, Partial<NativeFeatureContext>, boolean]>([
    ['desktop_mac_pip', { ...macShell, nativeCapabilities: { desktop_mac_pip: true } }, true],
    ['desktop_mac_pip', macShell, false],
    [
      'desktop_mac_pip',
      { ...macShell, platform: 'windows', nativeCapabilities: { desktop_mac_pip: true } },
      false,
    ],
    ['desktop_mac_pip', { platform: 'mac', nativeCapabilities: { desktop_mac_pip: true } }, false],
    ['ios_pip', { ...iosApp, appVersionCode: 110000 }, true],
    ['ios_pip', { ...iosApp, appVersionCode: 109999 }, false],
    ['ios_pip', { ...iosApp, appVersionCode: 120000, nativeCapabilities: { ios_pip: false } }, false],
    [
      'mobile_appearance',
      { isNativeApp: true, platform: 'android', nativeCapabilities: { mobile_appearance: true } },
      true,
    ],
    ['mobile_appearance', { platform: 'web', nativeCapabilities: { mobile_appearance: true } }, false],
    ['toString', { ...macShell, nativeCapabilities: { toString: true } as never }, false],
  ])('%s in %j: %s', async (key, changes, expected) => {
    const { isNativeFeatureSupportedForContext } = await openIn()
    expect(isNativeFeatureSupportedForContext(key, context(changes))).toBe(expected)
  })

  it('wait for the version store', async () => {
    const { isNativeFeatureSupported, NATIVE_FEATURE, versionPort } = await openIn({ desktop: {} })
    // Until `versionPort.running` is replaced, the feature stays off even inside the desktop
    // shell.
    expect(isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_MAC_PIP)).toBe(false)
    const running = {
      ...versionPort.running(),
      platform: 'mac',
      nativeCapabilities: { desktop_mac_pip: true },
    }
    // The port is asked on each call, so replacing its function takes effect without loading the
    // modules again.
    versionPort.running = () => running
    expect(isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_MAC_PIP)).toBe(true)
  })
})

describe('what the shells say about themselves', () => {
  it('desktop', async () => {
    const info = { platform: 'win32', appVersionCode: 300000 } as never
    // `win32` is translated to `windows`, while `linux` below has no entry in the table and passes
    // through unchanged.
    const windows = await openIn({ desktop: { getSystemInfo: () => Promise.resolve(info) } })
    expect([await windows.getPlatform(), await windows.isDesktopMac()]).toEqual(['windows', false])
    const linux = await openIn({
      desktop: { getSystemInfo: () => Promise.resolve({ platform: 'linux' } as never) },
    })
    expect(await linux.getPlatform()).toBe('linux')
    // A rejected request ends as null, and the Mac check then answers false instead of failing.
    const failing = await openIn({ desktop: { getSystemInfo: () => Promise.reject(new Error('no')) } })
    expect([await failing.getDesktopSystemInfo(), await failing.isDesktopMac()]).toEqual([null, false])
  })

  it('phone, with neutral answers where it fails or has no plugin', async () => {
    const app = { getInfo: () => Promise.resolve({ version: '3.0.1', build: '120001' }) }
    const rovaraDir = {
      getPlatform: () => Promise.resolve({ platform: 'google' }),
      // `odd` is not a boolean and is filtered out, so only `ios_pip` appears in the expected map.
      getNativeCapabilities: () => Promise.resolve({ ios_pip: true, odd: 'yes' }),
    }
    const read = async (place: Place) => {
      const platform = await openIn(place)
      return [
        await platform.getPlatform(),
        await platform.getNativePlatform(),
        await platform.getNativeBuildNumber(),
        await platform.getNativeAppVersion(),
        await platform.getNativeCapabilities(),
        await platform.getCurrentLiveBundleVersion(),
      ]
    }
    // The build arrives as text and comes back as a number. The last answer is null because this
    // shell has no live update plugin.
    expect(
      await read({ phone: { platform: 'android', plugins: { App: app, RovaraDir: rovaraDir } } }),
    ).toEqual(['android', 'google', 120001, '3.0.1', { ios_pip: true }, null])
    const broken = { getInfo: () => Promise.reject(new Error('no')) }
    // The platform needs no plugin on iOS, so it is known even here. The failed `getInfo` costs
    // the build and the version, and the absent plugin leaves the capabilities empty.
    expect(await read({ phone: { platform: 'ios', plugins: { App: broken } } })).toEqual([
      'ios',
      'ios',
      -1,
      null,
      {},
      null,
    ])
    expect(await read({})).toEqual(['web', null, -1, null, {}, null])
  })
})

describe('marks', () => {
  it('remember consent, the last build and updates already offered', async () => {
    const marks = await openIn()
    const accepted = vi.fn<() => void>()
    window.addEventListener('rovuze:privacy-consent-accepted', accepted)
    expect(marks.hasPrivacyConsent()).toBe(false)
    marks.acceptPrivacyConsent()
    // One call both stores the consent and sends the event.
    expect([marks.hasPrivacyConsent(), accepted.mock.calls.length]).toEqual([true, 1])

    const seen = ['26121200', '', 'abc', '12.5'].map((version) => {
      // Written straight to the storage, because `setLastSeenWebVersion` would skip the empty
      // text.
      localStorage.setItem('rovuze_last_seen_version', version)
      return marks.getLastSeenWebVersion()
    })
    expect(seen).toEqual([26121200, null, null, null])

    const key = marks.buildUpdateDialogKey('mac', { versionCode: 300100, publishTime: 17 })
    expect(marks.wasUpdateDialogShown(key)).toBe(false)
    marks.markUpdateDialogShown(key)
    // Reads the raw entry, which pins down the prefix, the order of the key's parts and the use of
    // the tab's storage.
    expect(sessionStorage.getItem('rovuze_update_dialog_session:mac:300100:17')).toBe('1')
    expect(marks.wasUpdateDialogShown(key)).toBe(true)
  })

  // A clear word in the address wins over the tab's mark in either letter case. `maybe` is neither
  // yes nor no, so the kept `true` decides.
  it.each([
    ['?harness=OFF', 'true', false],
    ['?harness=Yes', null, true],
    ['?harness=maybe', 'true', true],
    ['', null, false],
  ])('harness mode at "%s" with %j kept for the tab: %s', async (search, kept, expected) => {
    const { isHarnessMode, initHarnessMode } = await openIn()
    if (kept) sessionStorage.setItem('__rovuze_harness_mode__', kept)
    window.history.replaceState(null, '', `/${search}`)
    expect(isHarnessMode()).toBe(expected)
    // Carries the address's answer into the tab. The bare address set next no longer has the flag,
    // and the mode must still be the same.
    initHarnessMode()
    window.history.replaceState(null, '', '/')
    expect(isHarnessMode()).toBe(expected)
  })
})
