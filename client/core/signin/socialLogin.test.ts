/*
 * Drives `createSocialLogin` with a fake plugin and mocked platform checks, so one test can act as
 * a browser, a phone and a macOS shell in turn. The mocks read the shared `client` object at each
 * call, so a change to it takes effect at once, even on a service that already exists. `result`
 * and `failure` steer the plugin, and `configs` records what it was initialised with. All of them
 * are reset before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createSocialLogin } from './socialLogin'
import type { PluginConfig, SocialLoginPlugin } from './types'

/**
 * Vitest moves `vi.mock` calls above the imports, so the object that their factories use has to be
 * hoisted too.
 */
const client = vi.hoisted(() => ({ phone: false, desktop: null as object | null, mac: false }))
vi.mock('../platform/plugins', async (original) => ({
  ...(await original<object>()),
  isApp: () => client.phone,
  isAndroidApp: () => client.phone,
}))
vi.mock('../platform/desktop', async (original) => ({
  ...(await original<object>()),
  isDesktop: () => client.desktop !== null,
  desktopApi: () => client.desktop,
}))
vi.mock('../platform/featureSupport', async (original) => ({
  ...(await original<object>()),
  isNativeFeatureSupported: () => client.mac,
}))

const config = {
  google: { webClientId: 'web-id', iOSClientId: '', redirectUrl: 'https://app.rovuze.example' },
  apple: { clientId: 'apple-id' },
}

let configs: PluginConfig[]
let result: Record<string, unknown> | null
let failure: Error | null

const plugin: SocialLoginPlugin = {
  async initialize(given) {
    configs.push(given)
    // Thrown only after the config was recorded, so `configs` counts failed attempts as well.
    if (failure) throw failure
  },
  login: async () => ({ result }),
  logout: async () => {
    if (failure) throw failure
  },
}

beforeEach(() => {
  Object.assign(client, { phone: false, desktop: null, mac: false })
  configs = []
  result = { idToken: 'proof', email: 'a@b.example' }
  failure = null
})

test('initialises once with what is set, and signs in with Google', async () => {
  const service = createSocialLogin(async () => plugin)
  await expect(service.googleLogin()).rejects.toThrow('Call initialize() first')
  // The second call joins the first one's running promise, and the call after them finds the work
  // done, so the plugin sees one config.
  await Promise.all([service.initialize(config), service.initialize(config)])
  await service.initialize(config)
  // The empty `iOSClientId` is gone, because only truthy fields reach the plugin.
  expect(configs).toEqual([
    { google: { webClientId: 'web-id', redirectUrl: 'https://app.rovuze.example' }, apple: config.apple },
  ])
  expect(await service.googleLogin()).toMatchObject({ idToken: 'proof', email: 'a@b.example' })
  result = { accessToken: 'only this' }
  await expect(service.googleLogin()).rejects.toThrow('Google login failed: No idToken received')
})

test('a browser tries a failed initialisation again, a phone goes on without it', async () => {
  failure = new Error('blocked')
  const inBrowser = createSocialLogin(async () => plugin)
  await expect(inBrowser.initialize(config)).rejects.toThrow('blocked')
  failure = null
  await inBrowser.ensureInitialized()
  // One entry is the failed attempt, the other the retry, which `ensureInitialized` made with the
  // config kept from the first call.
  expect(configs).toHaveLength(2)

  client.phone = true
  failure = new Error('blocked')
  const onPhone = createSocialLogin(async () => plugin)
  await onPhone.initialize(config)
  await onPhone.ensureInitialized()
  // The phone's failed attempt is the third entry. It counted as initialised all the same, so
  // `ensureInitialized` added no fourth.
  expect(configs).toHaveLength(3)
  // `failure` is still set, so both of the plugin's logouts reject, and neither rejection reaches
  // the caller.
  await expect(onPhone.logout()).resolves.toBeUndefined()
})

test('Apple’s proof comes from the macOS shell or the phone, never from a plain page', async () => {
  const service = createSocialLogin(async () => plugin)
  await expect(service.appleLogin()).rejects.toThrow('script')

  let answer: object = { success: true, data: { identityToken: 'mac-proof' } }
  client.desktop = { platform: 'darwin', signInWithDesktopMacApple: async () => answer }
  // The right platform and the method aren't enough: the feature must be reported as supported
  // too.
  await expect(service.appleLogin()).rejects.toThrow('script')
  client.mac = true
  expect(await service.appleLogin()).toEqual({ identityToken: 'mac-proof' })
  answer = { success: false, error: 'closed', cancelled: true, code: 1001 }
  await expect(service.appleLogin()).rejects.toMatchObject({ message: 'closed', cancelled: true, code: 1001 })

  Object.assign(client, { desktop: null, phone: true })
  result = { id_token: 'phone-proof', authorizationCode: 'c' }
  expect(await service.appleLogin()).toMatchObject({ identityToken: 'phone-proof', authorizationCode: 'c' })
  result = {}
  await expect(service.appleLogin()).rejects.toThrow('No identityToken received')
})
