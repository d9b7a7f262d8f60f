/** What the client reads to decide which desktop features to show. */
import type { ShellSystemInfo } from '@shared/desktop/system'
import { RECORDING_STORAGE_CHANNEL } from '@shared/recordingStorage'
import { SHELL_UPDATE_START } from '@shared/shellAutoUpdate'
import { DESKTOP_APPSFLYER_INIT } from '@shared/desktopAppsFlyer'
import { SHELL_CALL } from '@shared/shellCalls'
import { shellVersionCode, shellVersionName } from '@shared/desktop/shellVersion'

export interface CapabilityFacts {
  system: NodeJS.Platform
  arch: string
  isStageSwitchable: boolean
  /** A feature is offered only when this shell answers its channel. */
  isAnswered(channel: string): boolean
  /**
   * These are functions, not values, because the search behind them is needed only where the
   * system and channel checks before them have passed.
   */
  hasRecordingHelper(): boolean
  hasWindowsHelper(name: string): boolean
  hasMacModule(name: string): boolean
  canShareText(): boolean
}

/**
 * Works from the given facts alone and asks nothing of the process, so any system and processor
 * can be tried out by passing other facts.
 */
export function nativeCapabilities(facts: CapabilityFacts): Record<string, boolean> {
  const { arch, isAnswered } = facts
  const isMac = facts.system === 'darwin'
  const isWindows = facts.system === 'win32'
  // The system has to be checked beside the channel, since one channel can serve both systems:
  // OPEN_MAC_PIP_WINDOW also decides the desktop_windows_pip entries. Without that check, a Mac
  // would offer the Windows features too.
  const onMac = (channel: string): boolean => isMac && isAnswered(channel)
  const onWindows = (channel: string): boolean => isWindows && isAnswered(channel)
  // One answer for all the recording entries, so they are on or off together. A Mac qualifies with
  // any processor, Windows only with x64: on win32 with arm64 this is false before the channel or
  // the helper is asked about.
  const records =
    (isMac || (isWindows && arch === 'x64')) &&
    isAnswered(RECORDING_STORAGE_CHANNEL) &&
    facts.hasRecordingHelper()

  // Each key is present on every system, with false for what is not offered. On Linux only
  // appearance, access device and system device are true, while the environment switch follows
  // isStageSwitchable.
  return {
    desktop_recording_wav_m4a: records,
    desktop_recording_library: records,
    desktop_recording_reviewed_delete: records,
    desktop_recording_index_status: records,
    desktop_recording_storage: records,
    desktop_recording_auto_save: records,
    desktop_recording_clear: records,
    desktop_recording_folder: records,
    desktop_appearance: true,
    desktop_access_device: true,
    desktop_microphone_permission: isMac || isWindows,
    desktop_system_device: true,
    desktop_mac_pip: onMac(SHELL_CALL.OPEN_MAC_PIP_WINDOW),
    desktop_mac_pip_speaker_labels: onMac(SHELL_CALL.OPEN_MAC_PIP_WINDOW),
    desktop_windows_pip: onWindows(SHELL_CALL.OPEN_MAC_PIP_WINDOW),
    desktop_windows_pip_speaker_labels: onWindows(SHELL_CALL.OPEN_MAC_PIP_WINDOW),
    desktop_mac_pip_task_control: onMac(SHELL_CALL.OPEN_MAC_PIP_WINDOW),
    desktop_windows_pip_task_control: onWindows(SHELL_CALL.OPEN_MAC_PIP_WINDOW),
    desktop_mac_virtual_mic: onMac(SHELL_CALL.SET_MAC_VIRTUAL_MIC_ENABLED),
    desktop_onboarding_diagnostics: false,
    desktop_mac_voice_mic: onMac(SHELL_CALL.START_MAC_VOICE_MIC_CAPTURE),
    desktop_windows_system_audio_excluding_self:
      onWindows(SHELL_CALL.START_WINDOWS_SYSTEM_AUDIO_EXCLUDING_SELF) &&
      facts.hasWindowsHelper('rovuze-win-process-loopback-helper.exe'),
    desktop_windows_virtual_mic:
      onWindows(SHELL_CALL.SET_WINDOWS_VIRTUAL_MIC_ENABLED) &&
      arch === 'x64' &&
      facts.hasWindowsHelper('rovuze-win-virtual-mic-helper.exe'),
    desktop_windows_store_review: isWindows,
    desktop_windows_text_share: onWindows(SHELL_CALL.SHARE_TEXT) && facts.canShareText(),
    desktop_mac_app_review: isMac && facts.hasMacModule('rovuze_mac_app_review.node'),
    desktop_mac_apple_sign_in:
      onMac(SHELL_CALL.DESKTOP_MAC_APPLE_SIGN_IN) && facts.hasMacModule('rovuze_mac_apple_sign.node'),
    desktop_windows_appsflyer: onWindows(DESKTOP_APPSFLYER_INIT),
    desktop_mac_appsflyer: onMac(DESKTOP_APPSFLYER_INIT) && facts.hasMacModule('rovuze_mac_appsflyer.node'),
    desktop_shell_auto_update: (isMac || isWindows) && isAnswered(SHELL_UPDATE_START),
    desktop_runtime_env_switch: facts.isStageSwitchable,
  }
}

/**
 * The versions are looked up for facts.system, not for the running platform, so they agree with
 * the capabilities beside them. The plain version field is that of Node. Capabilities are worked
 * out anew at each call, so a helper that has appeared since is noticed.
 */
export const buildShellSystemInfo = (facts: CapabilityFacts): ShellSystemInfo => ({
  platform: facts.system,
  arch: facts.arch,
  version: process.version,
  appVersion: shellVersionName(facts.system),
  appVersionCode: shellVersionCode(facts.system),
  nativeCapabilities: nativeCapabilities(facts),
})
