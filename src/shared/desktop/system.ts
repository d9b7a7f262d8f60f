/** The machine, its identity and its appearance: what crosses the desktop bridge. */

export interface ShellSystemInfo {
  /** The system's own name: "darwin", "win32", ... */
  platform: string
  arch: string
  /** Version of the shell's script runtime. */
  version: string
  appVersion: string
  appVersionCode: number
  nativeCapabilities: Record<string, boolean>
}

export type AccessDeviceType = 'windows_smbios' | 'mac_platform' | 'desktop_installation'

export interface DesktopDeviceIdentity {
  type: AccessDeviceType
  id: string
  /** The installation id of a machine that is known by its hardware id. */
  legacyId?: string
}

export type AppearanceMode = 'light' | 'dark' | 'system'

export interface ShellFeatureFlags {
  supportsTitleBarOverlay: boolean
}

/** Constraints for a desktop capture, in the form that Chromium's media capture takes. */
export interface SystemAudioConstraints {
  audio: { mandatory: { chromeMediaSource: 'desktop'; chromeMediaSourceId: string } }
  video: {
    mandatory: {
      chromeMediaSource: 'desktop'
      chromeMediaSourceId: string
      minWidth: number
      maxWidth: number
      minHeight: number
      maxHeight: number
    }
  }
}

export interface MasFileAccessCapabilities {
  downloadsReadWrite: boolean
  userSelectedReadWrite: boolean
}
