/** The three ways to the attribution service: the phone's plugin, the desktop shell, the web SDK. */
import type { AppsFlyerResult } from '@shared/desktop/attribution'
import { desktopApi, getDesktopSystemInfo, isDesktop } from '../platform/desktop'
import { isNativeFeatureSupportedForContext } from '../platform/featureSupport'
import { getNativeCapabilities, getPlatform } from '../platform/native'
import { NATIVE_FEATURE } from '../platform/nativeFeatures'
import { isApp, isIosApp, phonePlugin } from '../platform/plugins'
import { getCurrentRegion } from '../region/region'
import type { AnalyticsProperties } from './events'
import { attributionAccount } from './settings'
import { commandWebSdk, loadWebSdk } from './attributionWeb'

/**
 * The common contract that lets callers ignore which platform they run on. A rejected call is
 * caught and logged by the caller in attribution, which then reports false.
 */
export interface AttributionBackend {
  /** False when attribution has no place here; rejects when it should have started and did not. */
  init(): Promise<boolean>
  setCustomerUserId(id: string): Promise<boolean>
  logEvent(name: string, values: AnalyticsProperties): Promise<boolean>
}

interface AppsFlyerPlugin {
  initSDK(options: {
    devKey: string
    appID: string
    isDebug: boolean
    waitForATTUserAuthorization?: number
    registerConversionListener: boolean
    registerOnAppOpenAttribution: boolean
    registerOnDeepLink: boolean
  }): Promise<unknown>
  setAdditionalData(options: { additionalData: AnalyticsProperties }): Promise<unknown>
  setCustomerUserId(options: { cuid: string }): Promise<unknown>
  logEvent(event: { eventName: string; eventValue: AnalyticsProperties }): Promise<unknown>
}

const TRACKING_CONSENT_WAIT_S = 60

/**
 * Looks the plugin up at each use and throws when it is missing, so a shell that claims the
 * capability without having the plugin counts as a failed start, not as a skipped one.
 */
const phoneSdk = (): AppsFlyerPlugin => {
  const plugin = phonePlugin<AppsFlyerPlugin>('AppsFlyerPlugin')
  if (!plugin) throw new Error('The phone shell has no attribution plugin')
  return plugin
}

/**
 * Returns the literal false, so a caller can log the reason and leave in one statement.
 */
function skip(reason: string): false {
  console.log(`[AppsFlyer] Skipped: ${reason}`)
  return false
}

const phoneBackend: AttributionBackend = {
  async init() {
    const isIos = isIosApp()
    const platform = await getPlatform()
    // The shell's capabilities are checked before the plugin is touched, so an older shell without
    // the feature is skipped quietly and no error is thrown.
    const supported = isNativeFeatureSupportedForContext(
      isIos ? NATIVE_FEATURE.IOS_APPSFLYER : NATIVE_FEATURE.ANDROID_APPSFLYER,
      {
        isNativeApp: true,
        isDesktopShell: false,
        platform,
        appVersionCode: null,
        nativeCapabilities: await getNativeCapabilities(),
      },
    )
    if (!supported) return skip('native shell does not expose AppsFlyer capability')
    const { devKey, appleAppId } = attributionAccount()
    if (!devKey) return skip('no account is configured')
    // Only an iPhone gets an app id and the wait for the tracking answer; Android gets an empty id
    // and no wait option at all.
    await phoneSdk().initSDK({
      devKey,
      appID: isIos ? appleAppId : '',
      isDebug: false,
      ...(isIos ? { waitForATTUserAuthorization: TRACKING_CONSENT_WAIT_S } : {}),
      registerConversionListener: false,
      registerOnAppOpenAttribution: false,
      registerOnDeepLink: false,
    })
    // Part of the start: if this rejects, init rejects as well, and the next attempt runs initSDK
    // again.
    await phoneSdk().setAdditionalData({ additionalData: { platform, region: getCurrentRegion() } })
    return true
  },
  async setCustomerUserId(id) {
    // The plugin's answer is not looked at; a call that resolves counts as success.
    await phoneSdk().setCustomerUserId({ cuid: id })
    return true
  },
  async logEvent(name, values) {
    await phoneSdk().logEvent({ eventName: name, eventValue: values })
    return true
  },
}

/**
 * Turns a result object into true or an exception. A missing result, as when the bridge is absent,
 * fails like an unsuccessful one; the bridge's own error text is preferred over the given one.
 */
function mustSucceed(result: AppsFlyerResult | undefined, otherwise: string): true {
  if (!result?.success) throw new Error(result?.error || otherwise)
  return true
}

async function initAppsFlyerDesktop(): Promise<boolean> {
  const bridge = desktopApi()?.appsFlyer
  // The system is asked only when the shell has the bridge. Otherwise system stays undefined and
  // the function ends with false below.
  const system = bridge && (await getDesktopSystemInfo())
  const { devKey, appleAppId, windowsAppId } = attributionAccount()
  // Keyed by the platform name the shell reports. For "darwin" this gives the name "mac", the
  // Apple app id and the Mac feature.
  const targets = {
    win32: { name: 'windows', appId: windowsAppId, feature: NATIVE_FEATURE.DESKTOP_WINDOWS_APPSFLYER },
    darwin: { name: 'mac', appId: appleAppId, feature: NATIVE_FEATURE.DESKTOP_MAC_APPSFLYER },
  }
  // Object.hasOwn accepts only the two keys above; a plain lookup would also find inherited names
  // such as "toString". "linux" gives false.
  const target =
    system && Object.hasOwn(targets, system.platform) && targets[system.platform as keyof typeof targets]
  if (!target) return false
  const supported = isNativeFeatureSupportedForContext(target.feature, {
    isNativeApp: false,
    isDesktopShell: true,
    platform: target.name,
    appVersionCode: system.appVersionCode,
    nativeCapabilities: system.nativeCapabilities ?? {},
  })
  // Everything up to here answers false, meaning that attribution has no place in this shell. From
  // the bridge call on, a failure throws.
  if (!supported || !devKey || !target.appId) return false
  const result = await bridge.init({ devKey, appId: target.appId, region: getCurrentRegion() })
  return mustSucceed(result, `AppsFlyer ${target.name} initialization failed`)
}

const desktopBackend: AttributionBackend = {
  init: initAppsFlyerDesktop,
  async setCustomerUserId(id) {
    return mustSucceed(await desktopApi()?.appsFlyer?.setCustomerUserId(id), 'AppsFlyer CUID update failed')
  },
  async logEvent(eventName, eventValues) {
    // Without the bridge the optional chain gives undefined, which mustSucceed turns into an
    // error.
    const result = await desktopApi()?.appsFlyer?.logEvent({ eventName, eventValues })
    return mustSucceed(result, 'AppsFlyer event failed')
  },
}

/**
 * The async arrows turn an exception thrown by the web functions into a rejected promise, as the
 * contract expects.
 */
const browserBackend: AttributionBackend = {
  init: async () => loadWebSdk(attributionAccount()),
  setCustomerUserId: async (id) => commandWebSdk('setCustomerUserId', id),
  logEvent: async (eventName, eventValue) =>
    commandWebSdk('event', { eventType: 'EVENT', eventName, eventValue }),
}

/**
 * Chosen anew at each call and not stored. The phone app is tested first, then the desktop shell,
 * and a browser is what remains.
 */
export function attributionBackend(): AttributionBackend {
  if (isApp()) return phoneBackend
  return isDesktop() ? desktopBackend : browserBackend
}
