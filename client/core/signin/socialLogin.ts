/** Obtains Google's or Apple's proof of who the user is; the service turns it into a sign-in. */
import { desktopApi, isDesktop } from '../platform/desktop'
import { isNativeFeatureSupported } from '../platform/featureSupport'
import { NATIVE_FEATURE } from '../platform/nativeFeatures'
import { isAndroidApp, isApp, phonePlugin } from '../platform/plugins'
import type {
  AppleLoginResult,
  GoogleLoginResult,
  PluginConfig,
  SocialLoginConfig,
  SocialLoginPlugin,
} from './types'

const TAG = '[SocialLoginService]'
const NOT_INITIALIZED = 'SocialLogin not initialized. Call initialize() first.'
const NO_WEB_APPLE = "Apple login on the web uses Apple's own sign-in script"
const NOT_LOGGED_IN = 'Not logged in; Cannot logout'

/**
 * Tests for the method as well as the platform and the feature, so that `signInWithMacShell` has
 * something to call.
 */
export function isDesktopMacAppleSignInAvailable(): boolean {
  const shell = desktopApi()
  return (
    isDesktop() &&
    shell?.platform === 'darwin' &&
    typeof shell.signInWithDesktopMacApple === 'function' &&
    isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_MAC_APPLE_SIGN_IN)
  )
}

/**
 * Drops falsy values: `{ webClientId: 'web-id', iOSClientId: '' }` becomes `{ webClientId:
 * 'web-id' }`. An empty array is truthy and stays.
 */
const onlySet = (fields: Record<string, unknown>): Record<string, unknown> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => Boolean(value)))

/**
 * A provider without its client id is left out whole, even if its other fields are set. With
 * neither id the result is `{}`, which `start` takes as nothing to initialise.
 */
function buildPluginConfig({ google, apple }: SocialLoginConfig): PluginConfig {
  if (!google.webClientId) console.warn(TAG, 'Google sign-in has no client id')
  return {
    ...(google.webClientId ? { google: onlySet({ ...google }) } : {}),
    ...(apple?.clientId ? { apple: onlySet({ ...apple }) } : {}),
  }
}

/**
 * A failure keeps the shell's `cancelled`, `domain` and `code` on the error, so a caller can tell
 * a closed dialog from a real fault. No answer, or a success without a token, gives the general
 * message and leaves those three undefined.
 */
async function signInWithMacShell(): Promise<AppleLoginResult> {
  const answer = await desktopApi()?.signInWithDesktopMacApple?.()
  if (answer?.success && answer.data?.identityToken) return answer.data
  const { error, cancelled, domain, code } = answer && !answer.success ? answer : {}
  throw Object.assign(new Error(error || 'Apple login failed'), { cancelled, domain, code })
}

/**
 * Names under which the token may arrive, in order of preference: the first one with a truthy
 * value decides.
 */
const APPLE_TOKEN_FIELDS = ['identityToken', 'idToken', 'id_token', 'token']

function readAppleResult(result: Record<string, unknown>): AppleLoginResult {
  const identityToken = APPLE_TOKEN_FIELDS.map((field) => result[field]).find(Boolean)
  if (typeof identityToken !== 'string') {
    // Logs the field names alone, since the values may be personal.
    console.error(TAG, 'Apple answered without a token, only with', Object.keys(result))
    throw new Error('Apple login failed: No identityToken received')
  }
  return {
    identityToken,
    authorizationCode: result.authorizationCode as string | undefined,
    user: result.user,
  }
}

/** The phone shell's plugin, or its stand-in for browsers, which few visits need. */
function createPluginLoader(): () => Promise<SocialLoginPlugin> {
  // Kept after its creation, so that a later login reaches the same object that `initialize` was
  // called on.
  let web: SocialLoginPlugin | null = null
  return async () => {
    if (!isApp()) return (web ??= (await import('./googleWeb')).createGoogleWebPlugin())
    const plugin = phonePlugin<SocialLoginPlugin>('SocialLogin')
    if (!plugin) throw new Error('The phone shell has no sign-in plugin')
    return plugin
  }
}

/**
 * The state lives in this closure, so each call makes an independent service. `loadPlugin` can be
 * replaced, which lets tests run without a shell.
 */
export function createSocialLogin(loadPlugin = createPluginLoader()) {
  let isInitialized = false
  // The attempt under way, shared by callers that arrive meanwhile. They wait for its config, not
  // for their own.
  let running: Promise<void> | null = null
  let lastConfig: SocialLoginConfig | null = null

  async function start(config: SocialLoginConfig): Promise<void> {
    const pluginConfig = buildPluginConfig(config)
    if (Object.keys(pluginConfig).length === 0) {
      console.warn(TAG, 'No provider is configured, nothing to initialize')
      // A browser stays uninitialised, so a later call with a real config still gets through. A
      // phone counts as done.
      isInitialized = isApp()
      return
    }
    try {
      await (await loadPlugin()).initialize(pluginConfig)
    } catch (error) {
      console.error(TAG, 'Initialization failed:', error)
      // Phones go on: their plugin can still sign in with what the app itself was built with.
      if (!isApp()) throw error
    }
    isInitialized = true
  }

  async function initialize(config: SocialLoginConfig): Promise<void> {
    // Stored before the check below, so `ensureInitialized` can retry after a failure and
    // `appleClientId` answers from the newest config, even one that the plugin never gets.
    lastConfig = config
    if (isInitialized) {
      console.log(TAG, 'Already initialized')
      return
    }
    // Cleared on failure too, or each later call would await the same rejected promise and no
    // retry could happen.
    running ??= start(config).finally(() => {
      running = null
    })
    await running
  }

  async function ensureInitialized(): Promise<void> {
    if (isInitialized) return
    if (running) await running
    else if (lastConfig) await initialize(lastConfig)
    else throw new Error(NOT_INITIALIZED)
  }

  async function googleLogin(): Promise<GoogleLoginResult> {
    try {
      await ensureInitialized()
      // `ensureInitialized` can resolve without this being set: in a browser when no provider is
      // configured.
      if (!isInitialized) throw new Error(NOT_INITIALIZED)
      const plugin = await loadPlugin()
      const { result } = await plugin.login({ provider: 'google', options: {} })
      if (!result?.idToken) throw new Error('Google login failed: No idToken received')
      const { idToken, accessToken, serverAuthCode, name, email, imageUrl } =
        result as unknown as GoogleLoginResult
      return { idToken, accessToken, serverAuthCode, name, email, imageUrl }
    } catch (error) {
      console.error(TAG, 'Google login failed:', error)
      throw error
    }
  }

  // Unlike `googleLogin`, this only warns when nothing is initialised. The macOS way comes first
  // because it needs no plugin, and a desktop that isn't an app would fail the next check.
  async function appleLogin(): Promise<AppleLoginResult> {
    if (!isInitialized) console.warn(TAG, 'Apple login before the initialization')
    if (isDesktopMacAppleSignInAvailable()) return signInWithMacShell()
    if (!isApp()) throw new Error(NO_WEB_APPLE)
    const plugin = await loadPlugin()
    const { result } = await plugin.login({ provider: 'apple', options: {} })
    return readAppleResult(result ?? {})
  }

  // Never rejects, so a failure with Google doesn't keep `logout` from going on to Apple.
  async function signOut(provider: 'google' | 'apple'): Promise<void> {
    try {
      await (await loadPlugin()).logout({ provider })
    } catch (error) {
      // `logout` asks both providers, whichever the user signed in with, so on Android this answer
      // from Apple is ordinary and not worth a warning.
      const isExpected =
        provider === 'apple' && isAndroidApp() && error instanceof Error && error.message === NOT_LOGGED_IN
      if (!isExpected) console.warn(TAG, `Sign-out of ${provider} failed:`, error)
    }
  }

  async function logout(): Promise<void> {
    if (!isApp() || !isInitialized) return
    await signOut('google')
    await signOut('apple')
  }

  return {
    initialize,
    ensureInitialized,
    googleLogin,
    appleLogin,
    logout,
    /** The product's Apple Services identifier, once configured. */
    appleClientId: (): string | undefined => lastConfig?.apple?.clientId,
  }
}

/**
 * The instance that the app shares, and with it one initialisation for all callers.
 */
export const SocialLoginService = createSocialLogin()
