/** What the running shell says about its platform, its version and its capabilities. */
import { getDesktopSystemInfo, isDesktop } from './desktop'
import {
  isAndroidApp,
  isApp,
  isIosApp,
  type NativeAppInfo,
  PHONE_PLUGIN,
  type PhoneAppPlugin,
  phonePlugin,
  phoneRuntimePlatform,
  type RovaraDirPlatform,
} from './plugins'
import { versionPort } from './ports'

const SHELL_PLATFORMS: Record<string, string> = { win32: 'windows', darwin: 'mac' }

/** `windows` or `mac` in the desktop shell, `ios` or `android` in the phone shell, `web` elsewhere. */
export async function getPlatform(): Promise<string> {
  if (!isDesktop()) return phoneRuntimePlatform()
  const system = (await getDesktopSystemInfo())?.platform ?? ''
  return SHELL_PLATFORMS[system] ?? system
}

/** The install channel of the phone app, for example `google`; null where there is none. */
export async function getNativePlatform(): Promise<string | null> {
  if (isIosApp()) return 'ios'
  if (!isAndroidApp()) return null
  try {
    const answer = await phonePlugin<RovaraDirPlatform>(PHONE_PLUGIN.rovaraDir)?.getPlatform?.()
    return answer?.platform ?? null
  } catch (error) {
    console.warn('[platform] The app did not name its install channel:', error)
    return null
  }
}

export const getAppPlatform = (): string | null => versionPort.running().appPlatform

export async function getNativeAppInfo(): Promise<NativeAppInfo | null> {
  if (!isApp()) return null
  try {
    return (await phonePlugin<PhoneAppPlugin>(PHONE_PLUGIN.app)?.getInfo()) ?? null
  } catch (error) {
    console.warn('[platform] The app did not name its version:', error)
    return null
  }
}

export const getNativeAppVersion = async (): Promise<string | null> =>
  (await getNativeAppInfo())?.version ?? null

/** The native build number, -1 when there is none. */
export async function getNativeBuildNumber(): Promise<number> {
  const build = Number.parseInt((await getNativeAppInfo())?.build ?? '', 10)
  return build || -1
}

/** The phone shell's answers per capability key; an older shell that can't tell gives an empty map. */
export async function getNativeCapabilities(): Promise<Record<string, boolean>> {
  if (!isApp()) return {}
  try {
    const answer = await phonePlugin<RovaraDirPlatform>(PHONE_PLUGIN.rovaraDir)?.getNativeCapabilities?.()
    return Object.fromEntries(
      Object.entries(answer ?? {}).filter(
        (entry): entry is [string, boolean] => typeof entry[1] === 'boolean',
      ),
    )
  } catch (error) {
    console.warn('[platform] The app did not name its capabilities:', error)
    return {}
  }
}

interface LiveUpdatePlugin {
  current(): Promise<{ bundle?: { version?: string } }>
}

/** The version of the downloaded web bundle that the phone shell runs, or null. */
export async function getCurrentLiveBundleVersion(): Promise<string | null> {
  if (!isApp()) return null
  try {
    const current = await phonePlugin<LiveUpdatePlugin>(PHONE_PLUGIN.liveUpdate)?.current()
    return current?.bundle?.version ?? null
  } catch (error) {
    console.warn('[platform] The app did not name its web bundle:', error)
    return null
  }
}
