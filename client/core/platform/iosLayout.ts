/** The iOS web view and the status bar above it. New shells keep them apart, old ones need repairs. */
import { NATIVE_FEATURE } from './nativeFeatures'
import { getNativeCapabilities } from './native'
import {
  isIosApp,
  PHONE_PLUGIN,
  type PhoneAppPlugin,
  type PhoneListenerHandle,
  phonePlugin,
  type RovaraDirPlatform,
} from './plugins'

interface StatusBarPlugin {
  setOverlaysWebView(options: { overlay: boolean }): Promise<void>
}

const CONTAINER_CLASS = 'native-ios-safe-area-container'

let capabilities: Promise<Record<string, boolean>> | null = null
let repair: Promise<void> | null = null

async function shellOffers(key: string): Promise<boolean> {
  if (!isIosApp()) return false
  capabilities ??= getNativeCapabilities()
  return (await capabilities)[key] === true
}

const hasContainer = (): Promise<boolean> => shellOffers(NATIVE_FEATURE.IOS_WEBVIEW_SAFE_AREA_CONTAINER)

const nextFrame = (): Promise<unknown> => new Promise((resolve) => requestAnimationFrame(resolve))

/** Marks the page when the shell itself keeps it clear of the status bar, and says whether it does. */
export async function applyIosSafeAreaContainerMode(): Promise<boolean> {
  if (!isIosApp()) return false
  const on = await hasContainer()
  document.documentElement.classList.toggle(CONTAINER_CLASS, on)
  return on
}

async function pullBelowStatusBar(): Promise<void> {
  if (!isIosApp() || (await hasContainer())) return
  await nextFrame()
  await nextFrame()
  await phonePlugin<StatusBarPlugin>(PHONE_PLUGIN.statusBar)?.setOverlaysWebView({ overlay: false })
  await nextFrame()
}

export function repairIosStatusBarLayout(): Promise<void> {
  repair ??= pullBelowStatusBar()
    .catch((error: unknown) => console.warn('[platform] The status bar was not repaired:', error))
    .finally(() => (repair = null))
  return repair
}

/** Repairs the layout whenever the app comes back; null where nothing needs repair. */
export async function watchIosStatusBarLayout(): Promise<PhoneListenerHandle | null> {
  if (!isIosApp() || (await hasContainer())) return null
  const app = phonePlugin<PhoneAppPlugin>(PHONE_PLUGIN.app)
  if (!app) return null
  return app.addListener('appStateChange', ({ isActive }) => {
    if (isActive) void repairIosStatusBarLayout()
  })
}

/** After a native screen the shell may have lost its own window. */
export async function restoreIosHostWindow(): Promise<void> {
  if (!(await shellOffers(NATIVE_FEATURE.IOS_HOST_WINDOW_RECOVERY))) return
  try {
    await phonePlugin<RovaraDirPlatform>(PHONE_PLUGIN.rovaraDir)?.restoreHostWindow?.()
  } catch (error) {
    console.warn('[platform] The host window was not restored:', error)
  }
}
