/*
 * Opens the client afresh for each case, in an imitated browser or phone, and checks the region it
 * settles on and what follows from that region. The helper fills storage, the navigator and the
 * phone runtime first and only then loads the modules, so each case must use the functions that
 * its own opening returned. Timers are faked, and globals, environment and spies are put back
 * after each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
// Compiled here once, so that no test's time has to pay for it.
import '.'

/**
 * What surrounds the client in one case: `region` is the stored choice, `country` is what the
 * phone's plugin answers as its locale, and `channel` is what the plugin names as its platform,
 * apart from the shell's own `platform`.
 */
interface Place {
  languages?: string[]
  region?: string
  phone?: { platform: 'ios' | 'android'; country?: string; channel?: string; slow?: boolean }
}

/** Opens the client in a browser or a phone of that kind, as at a page load. */
async function openIn({ languages = ['en-US'], region, phone }: Place = {}) {
  localStorage.clear()
  if (region) localStorage.setItem('app_region', region)
  vi.stubGlobal('navigator', { userAgent: '', language: languages[0], languages })
  // Without a phone this stubs undefined, which the client takes for a browser.
  vi.stubGlobal(
    'Capacitor',
    phone && {
      // `isPluginAvailable` is left out on purpose of no case: only an explicit false from it
      // hides a plugin, so `RovaraDir` is still found.
      isNativePlatform: () => true,
      getPlatform: () => phone.platform,
      Plugins: {
        RovaraDir: {
          // A slow phone never settles at all, so the start can end only if the client itself
          // gives up waiting.
          getLocale: () =>
            phone.slow ? new Promise(() => undefined) : Promise.resolve({ locale: phone.country }),
          getPlatform: () => Promise.resolve({ platform: phone.channel }),
        },
      },
    },
  )
  // Drops the modules of the previous opening, so that neither a remembered region nor a connected
  // port carries over.
  vi.resetModules()
  return import('.')
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

describe('the first region', () => {
  // The phone's country outweighs the browser's language, which counts again when the phone stays
  // silent. A stored `CN` is no region, so the language decides there too, and the Google Play
  // build is global even against a stored `cn` and a Chinese phone.
  it.each<[string, Place, 'cn' | 'global']>([
    ['a Chinese browser', { languages: ['zh-CN'] }, 'cn'],
    ['a Taiwanese browser', { languages: ['zh-TW'] }, 'global'],
    ['a stored choice', { languages: ['zh-CN'], region: 'global' }, 'global'],
    ['a stored word that is no region', { languages: ['zh-CN'], region: 'CN' }, 'cn'],
    ['a phone in China', { phone: { platform: 'ios', country: 'CN' } }, 'cn'],
    ['a phone elsewhere', { languages: ['zh-CN'], phone: { platform: 'ios', country: 'FR' } }, 'global'],
    ['a phone that does not answer', { languages: ['zh-CN'], phone: { platform: 'ios', slow: true } }, 'cn'],
    [
      'the Google Play build',
      { region: 'cn', phone: { platform: 'android', country: 'CN', channel: 'google' } },
      'global',
    ],
    ['another Android build', { phone: { platform: 'android', country: 'CN', channel: 'official' } }, 'cn'],
  ])('follows from %s', async (_name, place, expected) => {
    const { getCurrentRegion, getTimeZone, initRegion } = await openIn(place)
    const start = initRegion()
    // The start is awaited only after the clock has moved, because a faked time limit would
    // otherwise never run out. It also bounds the wait: a start that needs more than 1000 ms hangs
    // the test.
    await vi.advanceTimersByTimeAsync(1000)
    await start
    expect([getCurrentRegion(), localStorage.getItem('app_region')]).toEqual([expected, expected])
    expect(getTimeZone()).not.toBe('')
  })

  it('is global until anything decides, without being remembered', async () => {
    const { getCurrentRegion } = await openIn()
    expect([getCurrentRegion(), localStorage.getItem('app_region')]).toEqual(['global', null])
    // Written behind the client's back after it has already answered once, which shows that the
    // undecided default isn't held on to.
    localStorage.setItem('app_region', 'cn')
    expect(getCurrentRegion()).toBe('cn')
  })
})

describe('a region switch', () => {
  async function openWithPort(signOut: () => Promise<void>) {
    const region = await openIn({ region: 'global' })
    // Imported after the opening, so that this is the same fresh module that defined the region's
    // port; an earlier copy wouldn't know that port.
    const { connectPort } = await import('../port')
    const reinitializeClient = vi.fn<() => void>()
    connectPort(region.regionSwitchPort, { signOut, reinitializeClient })
    const replace = vi.spyOn(window.location, 'replace').mockImplementation(() => undefined)
    return { ...region, replace, reinitializeClient }
  }

  it('signs out, resets the language and loads the page anew', async () => {
    const signOut = vi.fn<() => Promise<void>>().mockResolvedValue()
    const { switchRegion, replace, reinitializeClient } = await openWithPort(signOut)
    // The first name differs from the current region only in case, so it succeeds with nothing to
    // do; the second is unknown and fails. Neither may sign the user out.
    expect([await switchRegion('GLOBAL'), await switchRegion('mars')]).toEqual([true, false])
    expect(signOut).not.toHaveBeenCalled()

    expect(await switchRegion('CN', { replacePath: '/cn/records?x=1#top' })).toBe(true)
    expect(signOut).toHaveBeenCalledExactlyOnceWith('region_switch')
    expect(reinitializeClient).toHaveBeenCalledOnce()
    expect(replace).toHaveBeenCalledExactlyOnceWith('/cn/records?x=1#top')
    expect([localStorage.getItem('app_region'), localStorage.getItem('app_locale')]).toEqual(['cn', 'zh-CN'])

    // Going to `global` would otherwise reset the language, so the Chinese locale still being
    // there proves the option.
    await switchRegion('global', { preserveLocale: true })
    expect(localStorage.getItem('app_locale')).toBe('zh-CN')
  })

  it.each([
    ['the sign-out fails', () => Promise.reject(new Error('offline'))],
    [
      'the region can’t be stored',
      async () => {
        // Storage breaks only during the sign-out, so the opening still reads `global` and it is
        // the later write of the new region that throws.
        vi.stubGlobal('localStorage', {
          getItem: () => null,
          setItem: () => {
            throw new DOMException('full', 'QuotaExceededError')
          },
        })
      },
    ],
  ])('stops when %s', async (_name, signOut) => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined)
    const { switchRegion, replace, getCurrentRegion } = await openWithPort(signOut)
    expect(await switchRegion('cn')).toBe(false)
    expect([getCurrentRegion(), replace.mock.calls.length]).toEqual(['global', 0])
  })

  // A path is kept only when it lies inside the target region on this origin. `/cnx` merely begins
  // with the same letters, `/cn/../global` resolves to the other region, and a leading `//` names
  // another host; all of these fall back to `/cn`.
  it.each([
    ['/cn/records?x=1#top', '/cn/records?x=1#top'],
    ['/cn', '/cn'],
    ['/global/records', '/cn'],
    ['/cnx', '/cn'],
    ['/cn/../global', '/cn'],
    ['https://evil.test/cn/x', '/cn'],
    ['//evil.test/cn/x', '/cn'],
    ['http://', '/cn'],
    [' ', '/cn'],
    [undefined, '/cn'],
  ])('goes for %j to %s', async (replacePath, expected) => {
    const { buildRegionEntryPath } = await openIn()
    expect(buildRegionEntryPath('cn', replacePath)).toBe(expected)
  })
})

describe('service addresses', () => {
  it.each([
    ['', 'https://api-cn.rovuze.example', 'wss://api.rovuze.example'],
    ['https://api.rovuze.example', 'https://api-cn.rovuze.example', 'wss://api.rovuze.example'],
    [
      ' https://api-test.rovuze.example ',
      'https://api-test-cn.rovuze.example',
      'wss://api-test.rovuze.example',
    ],
    ['http://localhost:3000', 'http://localhost:8080', 'ws://localhost:8080'],
    ['https://api-test.localhost', 'http://localhost:8080', 'ws://localhost:8080'],
    ['http://127.0.0.1:9100', 'http://127.0.0.1:9100', 'ws://127.0.0.1:9100'],
    ['/api', '/api', window.location.origin.replace('http', 'ws')],
  ])('of a build for "%s"', async (configured, apiOfCn, wsOfGlobal) => {
    vi.stubEnv('VITE_API_BASE_URL', configured)
    const { getApiBaseUrlForRegion, getCurrentWsBaseUrl } = await openIn()
    expect([getApiBaseUrlForRegion('cn'), getCurrentWsBaseUrl()]).toEqual([apiOfCn, wsOfGlobal])
  })

  it.each([
    ['its base alone', '', ['https://api.example.com', 'wss://live.example.com']],
    ['a host for China too', 'api.example.cn', ['https://api.example.cn', 'wss://api.example.cn']],
  ])('of a deployment that names %s are only those named', async (_name, hostOfCn, basesOfCn) => {
    vi.stubEnv('VITE_API_BASE_URL', 'https://api.example.com')
    vi.stubEnv('VITE_WS_BASE_URL', 'wss://live.example.com')
    vi.stubEnv('VITE_SERVICE_DOMAIN', 'example.com')
    vi.stubEnv('VITE_API_HOST_CN', hostOfCn)
    const { getApiBaseUrlForRegion: api, getWsBaseUrlForRegion: ws } = await openIn()
    expect([api('cn'), ws('cn')]).toEqual(basesOfCn)
    expect([api('global'), ws('global')]).toEqual(['https://api.example.com', 'wss://live.example.com'])
  })

  it('are the only ones that may be given a token', async () => {
    vi.stubEnv('VITE_API_BASE_URL', 'http://10.0.0.5:9100')
    const { isServiceAddress, isAllowedSpeechShareOwnerApi } = await openIn()
    // The first four pass: the configured base under either scheme, an address of the table, and
    // an `api` host in the service's domain. The other five each miss by one thing: the port,
    // plain HTTP, the domain not at the end, no dot before the domain, and the name standing only
    // in the query.
    const addresses = [
      'http://10.0.0.5:9100/api/user/info',
      'ws://10.0.0.5:9100/api/ws/asr?token=x',
      'wss://api-cn.rovuze.example/api/ws/asr',
      'https://api-owner.rovuze.example',
      'http://10.0.0.5:9101',
      'http://api.rovuze.example',
      'https://api.rovuze.example.evil.test',
      'https://apirovuze.example',
      'https://evil.test/?x=api.rovuze.example',
    ]
    expect(addresses.map(isServiceAddress)).toEqual([
      true,
      true,
      true,
      true,
      ...Array<boolean>(5).fill(false),
    ])
    // A loopback host passes on any port, but only over HTTP or HTTPS.
    expect(['http://localhost:1', 'ftp://127.0.0.1', '', null].map(isAllowedSpeechShareOwnerApi)).toEqual([
      true,
      false,
      false,
      false,
    ])
  })
})

describe('links', () => {
  it('name the region and the code', async () => {
    const { buildSpeechShareViewerUrl } = await openIn({ region: 'cn' })
    // The slash is encoded, so the code stays a single path segment; a blank code gives no link at
    // all.
    expect(buildSpeechShareViewerUrl(' a/b ')).toBe(`${window.location.origin}/cn/speech-share/a%2Fb`)
    expect(buildSpeechShareViewerUrl('  ')).toBe('')
  })

  it('to sign in with Apple depend on the shell', async () => {
    const redirect = async (platform?: 'ios' | 'android') =>
      (await openIn({ phone: platform && { platform } })).getAppleRedirectUrl()
    // The openings must run one after another, since each replaces the same global stubs.
    expect([await redirect(), await redirect('android'), await redirect('ios')]).toEqual([
      'https://app.rovuze.example',
      'https://api.rovuze.example/api/user/apple/callback',
      undefined,
    ])
  })
})

// `419` is a region but not two letters, so the next language is asked. `toolongword` is too long
// for a tag, so its parts are searched by hand: `de` counts, while `fr` after the single `x` is
// private and doesn't.
it.each([
  [['en', 'fr-CA'], 'CA'],
  [['zh-Hans-CN'], 'CN'],
  [['pt_BR'], 'BR'],
  [['es-419', 'de-AT'], 'AT'],
  [['not a tag', 'x'], ''],
  [['toolongword-de-x-fr'], 'DE'],
  [['toolongword-x-fr'], ''],
  [['en'], ''],
])('the country of a browser in %j is "%s"', async (languages, country) => {
  const { getDeviceCountry } = await openIn({ languages })
  expect(getDeviceCountry()).toBe(country)
})
