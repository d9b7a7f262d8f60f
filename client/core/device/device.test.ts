import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { DesktopApi } from '@shared/desktopApi'
// Compiled here once, so that no test's time has to pay for it.
import './identity'
import './infoHeaders'

const CAPABILITIES = { desktop_system_device: true, desktop_access_device: true, mobile_device_info: true }

async function openIn(place: { desktop?: DesktopApi; phone?: 'ios' | 'android'; device?: object }) {
  vi.stubGlobal('desktopAPI', place.desktop)
  vi.stubGlobal(
    'Capacitor',
    place.phone && {
      isNativePlatform: () => true,
      getPlatform: () => place.phone,
      Plugins: { Device: place.device },
    },
  )
  vi.resetModules()
  const { versionPort } = await import('../platform')
  const running = {
    ...versionPort.running(),
    platform: place.phone ?? 'mac',
    nativeCapabilities: CAPABILITIES,
  }
  versionPort.running = () => running
  return { ...(await import('./identity')), ...(await import('./infoHeaders')) }
}

const never = new Promise<never>(() => undefined)

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  vi.stubGlobal('navigator', {
    userAgent: '',
    locks: { request: (_n: string, _o: object, work: () => unknown) => work() },
  })
  vi.spyOn(console, 'debug').mockImplementation(() => undefined)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

describe('the identity', () => {
  it('of a desktop is asked for until the machine itself is known', async () => {
    const hardware = { type: 'mac_platform', id: 'uuid' } as const
    const getAccessDeviceIdentity = vi
      .fn<NonNullable<DesktopApi['getAccessDeviceIdentity']>>()
      .mockResolvedValueOnce({ type: 'desktop_installation', id: 'i1' })
      .mockRejectedValueOnce(new Error('no'))
      .mockResolvedValueOnce(null)
      .mockReturnValueOnce(never)
      .mockResolvedValue(hardware)
    const { cachedAccessDeviceIdentity } = await openIn({ desktop: { getAccessDeviceIdentity } })
    const next = async () => {
      const answers = Promise.all([cachedAccessDeviceIdentity(), cachedAccessDeviceIdentity()])
      await vi.advanceTimersByTimeAsync(1500)
      const [first, second] = await answers
      expect(second).toBe(first)
      return first?.type
    }
    const types = [await next(), await next(), await next(), await next(), await next(), await next()]
    expect(types).toEqual([
      'desktop_installation',
      undefined,
      undefined,
      undefined,
      'mac_platform',
      'mac_platform',
    ])
    expect(getAccessDeviceIdentity).toHaveBeenCalledTimes(5)
  })

  it('of an older desktop shell is its installation, or nothing', async () => {
    const older = await openIn({ desktop: { getAccessDeviceId: () => Promise.resolve('i1') } })
    expect(await older.cachedAccessDeviceIdentity()).toEqual({ type: 'desktop_installation', id: 'i1' })
    const oldest = await openIn({ desktop: {} })
    expect(await oldest.cachedAccessDeviceIdentity()).toBeNull()
  })

  it('of an Android app waits for the privacy consent', async () => {
    const device = { getInfo: () => Promise.resolve({ osVersion: '14', model: 'Pixel 8' }) }
    const { cachedAccessDeviceIdentity, getDeviceInfoHeaders } = await openIn({ phone: 'android', device })
    expect([await cachedAccessDeviceIdentity(), await getDeviceInfoHeaders()]).toEqual([null, {}])
    localStorage.setItem('privacy_agreed', 'true')
    expect(await cachedAccessDeviceIdentity()).toMatchObject({
      type: 'android_app_device',
      id: expect.stringMatching(/^ci_/),
    })
    expect(await getDeviceInfoHeaders()).toEqual({ 'X-OS-Version': '14', 'X-Device-Model': 'Pixel 8' })
  })

  it('of an iPhone is its vendor identifier, of a browser its own', async () => {
    const iphone = await openIn({
      phone: 'ios',
      device: { getId: () => Promise.resolve({ identifier: 'v1' }) },
    })
    expect(await iphone.cachedAccessDeviceIdentity()).toEqual({ type: 'ios_vendor', id: 'v1' })
    const browser = await openIn({})
    expect(await browser.cachedAccessDeviceIdentity()).toMatchObject({ type: 'web_instance' })
  })
})

describe('the phone’s headers', () => {
  it.each([
    [
      { osVersion: '17.4.1', model: 'iPhone15,2' },
      { 'X-OS-Version': '17.4.1', 'X-Device-Model': 'iPhone15,2' },
    ],
    [{ osVersion: '17.4 beta', model: 'a'.repeat(64) }, { 'X-Device-Model': 'a'.repeat(64) }],
    [{ osVersion: '17..4', model: 'a'.repeat(65) }, {}],
    [{ osVersion: `1${'.1'.repeat(32)}`, model: 'a/b' }, {}],
    [{ osVersion: 17, model: null }, {}],
    [{ osVersion: '17\n', model: 'a\r\nX-Evil: 1' }, {}],
  ])('for %j are %j', async (info, expected) => {
    const { getDeviceInfoHeaders } = await openIn({
      phone: 'ios',
      device: { getInfo: () => Promise.resolve(info) },
    })
    expect(await getDeviceInfoHeaders()).toEqual(expected)
  })

  it('rest for 30 s after a failure, and while the plugin still owes an answer', async () => {
    let answerLate = (_info: object): void => undefined
    const getInfo = vi
      .fn<() => Promise<object>>()
      .mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)))
      .mockResolvedValue({ model: 'iPhone15,2' })
    const { getDeviceInfoHeaders } = await openIn({ phone: 'ios', device: { getInfo } })
    const first = getDeviceInfoHeaders()
    await vi.advanceTimersByTimeAsync(1500)
    expect(await first).toEqual({})
    await vi.advanceTimersByTimeAsync(30_000)
    expect(await getDeviceInfoHeaders()).toEqual({})
    expect(getInfo).toHaveBeenCalledOnce()

    answerLate({ model: 'iPhone15,2' })
    await vi.advanceTimersByTimeAsync(0)
    const headers = { 'X-Device-Model': 'iPhone15,2' }
    expect([await getDeviceInfoHeaders(), await getDeviceInfoHeaders()]).toEqual([headers, headers])
    expect(getInfo).toHaveBeenCalledTimes(2)
  })
})
