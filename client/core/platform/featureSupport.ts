/** Whether a native capability may be shown and used here. */
import { isDesktop } from './desktop'
import { NATIVE_FEATURE_RULES, type NativeFeature, type NativeFeatureRule } from './nativeFeatures'
import { isApp } from './plugins'
import { versionPort } from './ports'

export interface NativeFeatureContext {
  isNativeApp: boolean
  isDesktopShell: boolean
  platform?: string | null
  appVersionCode?: number | null
  nativeCapabilities: Record<string, boolean>
}

export const getNativeFeatureRule = (key: string): NativeFeatureRule | undefined =>
  Object.hasOwn(NATIVE_FEATURE_RULES, key) ? NATIVE_FEATURE_RULES[key as NativeFeature] : undefined

/**
 * The shell's own answer decides wherever the rule lets the capability exist at all. A shell that is
 * silent about a key does not have it, unless the rule names the build from which it always did.
 */
export function isNativeFeatureSupportedForContext(key: string, context: NativeFeatureContext): boolean {
  const rule = getNativeFeatureRule(key)
  if (!rule) return false
  if (!(rule.shell === 'mobile' ? context.isNativeApp : context.isDesktopShell)) return false
  if (![rule.platform].flat().some((platform) => platform === context.platform)) return false

  const reported = context.nativeCapabilities[key]
  if (typeof reported === 'boolean') return reported
  const { legacyMinVersionCode } = rule
  return legacyMinVersionCode !== undefined && (context.appVersionCode ?? 0) >= legacyMinVersionCode
}

export function isNativeFeatureSupported(key: NativeFeature): boolean {
  const { platform, appVersionCode, nativeCapabilities } = versionPort.running()
  return isNativeFeatureSupportedForContext(key, {
    isNativeApp: isApp(),
    isDesktopShell: isDesktop(),
    platform,
    appVersionCode,
    nativeCapabilities,
  })
}
