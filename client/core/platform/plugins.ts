/** The phone shell: whether the page runs inside it, and the plugins that it offers. */
import type { CapacitorGlobal } from '@capacitor/core'

/**
 * The runtime object that a phone shell puts on the page before any script of ours runs. The library's own
 * script isn't loaded: it answers for every operation, and we must know which ones a shell has.
 */
export type PhoneRuntime = Partial<
  Pick<CapacitorGlobal, 'isNativePlatform' | 'getPlatform' | 'isPluginAvailable'>
> & { Plugins?: Record<string, unknown> }

declare global {
  interface Window {
    Capacitor?: PhoneRuntime
  }
}

const runtime = (): PhoneRuntime | undefined => (typeof window === 'undefined' ? undefined : window.Capacitor)

export const isApp = (): boolean => runtime()?.isNativePlatform?.() === true

/** `ios` or `android` inside the phone shell, `web` elsewhere. */
export const phoneRuntimePlatform = (): string => runtime()?.getPlatform?.() ?? 'web'

export const isIosApp = (): boolean => isApp() && phoneRuntimePlatform() === 'ios'
export const isAndroidApp = (): boolean => isApp() && phoneRuntimePlatform() === 'android'

/**
 * A plugin of the phone shell, or null outside the shell and in shells that lack it. Older shells may
 * also lack single operations: declare those as optional in `T` and test them.
 */
export function phonePlugin<T extends object>(name: string): T | null {
  const phone = runtime()
  if (!isApp() || phone?.isPluginAvailable?.(name) === false) return null
  const plugin = phone?.Plugins?.[name]
  return typeof plugin === 'object' && plugin !== null ? (plugin as T) : null
}

export interface PhoneListenerHandle {
  remove(): void | Promise<void>
}

/** Names of the plugins that this folder calls; the application's own one serves many modules. */
export const PHONE_PLUGIN = {
  rovaraDir: 'RovaraDir',
  app: 'App',
  device: 'Device',
  haptics: 'Haptics',
  liveUpdate: 'CapacitorUpdater',
  statusBar: 'StatusBar',
} as const

/** The operations of the application's own plugin that this folder calls. */
export interface RovaraDirPlatform {
  getPlatform?(): Promise<{ platform?: string }>
  getNativeCapabilities?(): Promise<Record<string, unknown>>
  restoreHostWindow?(): Promise<unknown>
  shareFile(file: NativeFile): Promise<{ shared?: boolean }>
  copyImage(file: NativeFile): Promise<{ copied?: boolean }>
}

export interface NativeFile {
  base64Data: string
  filename: string
  mimeType: string
}

export interface PhoneAppPlugin {
  getInfo(): Promise<NativeAppInfo>
  getState(): Promise<{ isActive: boolean }>
  addListener(
    event: 'appStateChange',
    listener: (state: { isActive: boolean }) => void,
  ): Promise<PhoneListenerHandle>
}

export interface NativeAppInfo {
  version?: string
  build?: string
}
