import { SET_APPEARANCE } from '@shared/appearance'
import type { DesktopBridge } from '@shared/desktopApi'
import {
  DESKTOP_APPSFLYER_INIT,
  DESKTOP_APPSFLYER_LOG_EVENT,
  DESKTOP_APPSFLYER_SET_CUSTOMER_USER_ID,
} from '@shared/desktopAppsFlyer'
import { GET_DESKTOP_HARNESS_AUDIO_FILE, GET_DESKTOP_HARNESS_CONFIG } from '@shared/desktopHarnessShared'
import { DESKTOP_RUNTIME_ENV_GET_STATUS, DESKTOP_RUNTIME_ENV_SWITCH } from '@shared/desktopRuntimeEnv'
import {
  MAC_PIP_CONTROL_ACTION_CHANNEL,
  MAC_PIP_INTERACTION_CHANGED_CHANNEL,
  MAC_PIP_STATE_CHANGED_CHANNEL,
  MAC_PIP_VISIBILITY_CHANGED_CHANNEL,
} from '@shared/macPipShared'
import { MAC_VOICE_MIC_PCM_CHANNEL, MAC_VOICE_MIC_STOPPED_CHANNEL } from '@shared/macVoiceMicShared'
import {
  SHELL_UPDATE_EVENT_CHANNEL,
  SHELL_UPDATE_GET_STATUS,
  SHELL_UPDATE_QUIT_AND_INSTALL,
  SHELL_UPDATE_START,
} from '@shared/shellAutoUpdate'
import { SHELL_CALL } from '@shared/shellCalls'
import {
  WINDOWS_SYSTEM_AUDIO_PCM_CHANNEL,
  WINDOWS_SYSTEM_AUDIO_STOPPED_CHANNEL,
} from '@shared/windowsSystemAudioShared'
import { recordingStorage } from './recordingStorage'
import { ask, subscribe, tell } from './wires'

export interface BridgeHost {
  platform: NodeJS.Platform
  /** A sandboxed build of the Mac App Store. */
  isMacStoreBuild: boolean
}

/** Every member is a thin wrapper over one channel; what a system doesn't have is left out. */
export function createDesktopBridge({ platform, isMacStoreBuild }: BridgeHost): DesktopBridge {
  const isMac = platform === 'darwin'
  const isWindows = platform === 'win32'
  return {
    onboardingDiagnostics: {
      begin: ask(SHELL_CALL.ONBOARDING_TRACE_BEGIN),
      record: tell(SHELL_CALL.ONBOARDING_TRACE_EVENT),
      finish: ask(SHELL_CALL.ONBOARDING_TRACE_FINISH),
    },
    ...((isMac || isWindows) && { recordingStorage }),
    setAppearance: ask(SET_APPEARANCE),
    appsFlyer: {
      init: ask(DESKTOP_APPSFLYER_INIT),
      setCustomerUserId: ask(DESKTOP_APPSFLYER_SET_CUSTOMER_USER_ID),
      logEvent: ask(DESKTOP_APPSFLYER_LOG_EVENT),
    },

    getMacVirtualMicStatus: ask(SHELL_CALL.GET_MAC_VIRTUAL_MIC_STATUS),
    setMacVirtualMicEnabled: ask(SHELL_CALL.SET_MAC_VIRTUAL_MIC_ENABLED),
    requestMacMicrophoneAccess: ask(SHELL_CALL.REQUEST_MAC_MICROPHONE_ACCESS),
    openMacAudioMidiSetup: ask(SHELL_CALL.OPEN_MAC_AUDIO_MIDI_SETUP),

    startMacSystemAudioCaptureExcludingSelf: ask(SHELL_CALL.START_MAC_SYSTEM_AUDIO_EXCLUDING_SELF),
    stopMacSystemAudioCaptureExcludingSelf: ask(SHELL_CALL.STOP_MAC_SYSTEM_AUDIO_EXCLUDING_SELF),
    startMacVoiceMicCapture: ask(SHELL_CALL.START_MAC_VOICE_MIC_CAPTURE),
    stopMacVoiceMicCapture: ask(SHELL_CALL.STOP_MAC_VOICE_MIC_CAPTURE),
    onMacVoiceMicPcm: subscribe(MAC_VOICE_MIC_PCM_CHANNEL),
    onMacVoiceMicStopped: subscribe(MAC_VOICE_MIC_STOPPED_CHANNEL),
    startWindowsSystemAudioCaptureExcludingSelf: ask(SHELL_CALL.START_WINDOWS_SYSTEM_AUDIO_EXCLUDING_SELF),
    stopWindowsSystemAudioCaptureExcludingSelf: ask(SHELL_CALL.STOP_WINDOWS_SYSTEM_AUDIO_EXCLUDING_SELF),
    onWindowsSystemAudioPcm: subscribe(WINDOWS_SYSTEM_AUDIO_PCM_CHANNEL),
    onWindowsSystemAudioStopped: subscribe(WINDOWS_SYSTEM_AUDIO_STOPPED_CHANNEL),

    getWindowsVirtualMicStatus: ask(SHELL_CALL.GET_WINDOWS_VIRTUAL_MIC_STATUS),
    installWindowsVirtualMicDriver: ask(SHELL_CALL.INSTALL_WINDOWS_VIRTUAL_MIC_DRIVER),
    setWindowsVirtualMicEnabled: ask(SHELL_CALL.SET_WINDOWS_VIRTUAL_MIC_ENABLED),

    openMacPipWindow: ask(SHELL_CALL.OPEN_MAC_PIP_WINDOW),
    closeMacPipWindow: ask(SHELL_CALL.CLOSE_MAC_PIP_WINDOW),
    getMacPipWindowOpen: ask(SHELL_CALL.GET_MAC_PIP_WINDOW_OPEN),
    syncMacPipState: ask(SHELL_CALL.SYNC_MAC_PIP_STATE),
    getMacPipState: ask(SHELL_CALL.GET_MAC_PIP_STATE),
    getMacPipBounds: ask(SHELL_CALL.GET_MAC_PIP_BOUNDS),
    setMacPipBounds: ask(SHELL_CALL.SET_MAC_PIP_BOUNDS),
    focusMainWindowFromPip: ask(SHELL_CALL.FOCUS_MAIN_WINDOW_FROM_PIP),
    requestMacPipTogglePlayPause: ask(SHELL_CALL.MAC_PIP_TOGGLE_PLAY_PAUSE),
    onMacPipStateChanged: subscribe(MAC_PIP_STATE_CHANGED_CHANNEL),
    onMacPipVisibilityChanged: subscribe(MAC_PIP_VISIBILITY_CHANGED_CHANNEL),
    onMacPipInteractionChanged: subscribe(MAC_PIP_INTERACTION_CHANGED_CHANNEL),
    onMacPipControlAction: subscribe(MAC_PIP_CONTROL_ACTION_CHANNEL),

    getDesktopHarnessConfig: ask(GET_DESKTOP_HARNESS_CONFIG),
    getDesktopHarnessAudioFile: ask(GET_DESKTOP_HARNESS_AUDIO_FILE),
    getSystemAudio: ask(SHELL_CALL.GET_SYSTEM_AUDIO),
    getSystemInfo: ask(SHELL_CALL.GET_SYSTEM_INFO),
    getAccessDeviceId: ask(SHELL_CALL.GET_ACCESS_DEVICE_ID),
    hasMicrophonePermission: ask(SHELL_CALL.HAS_MICROPHONE_PERMISSION),
    getAccessDeviceIdentity: ask(SHELL_CALL.GET_ACCESS_DEVICE_IDENTITY),

    windowReload: ask(SHELL_CALL.WINDOW_RELOAD),
    openExternalUrl: ask(SHELL_CALL.OPEN_EXTERNAL_URL),
    writeToClipboard: ask(SHELL_CALL.WRITE_TO_CLIPBOARD),
    ...(isWindows && { shareText: ask(SHELL_CALL.SHARE_TEXT) }),
    copyImageToClipboard: ask(SHELL_CALL.COPY_IMAGE_TO_CLIPBOARD),
    setAlwaysOnTop: ask(SHELL_CALL.SET_ALWAYS_ON_TOP),
    getAlwaysOnTop: ask(SHELL_CALL.GET_ALWAYS_ON_TOP),

    platform,
    ...(isMacStoreBuild && {
      masFileAccessCapabilities: { downloadsReadWrite: true, userSelectedReadWrite: true },
    }),

    enableLoopbackAudio: ask(SHELL_CALL.ENABLE_LOOPBACK_AUDIO),
    disableLoopbackAudio: ask(SHELL_CALL.DISABLE_LOOPBACK_AUDIO),

    getFeatureFlags: ask(SHELL_CALL.GET_FEATURE_FLAGS),
    shellUpdate: {
      getStatus: ask(SHELL_UPDATE_GET_STATUS),
      start: ask(SHELL_UPDATE_START),
      quitAndInstall: ask(SHELL_UPDATE_QUIT_AND_INSTALL),
      onEvent: subscribe(SHELL_UPDATE_EVENT_CHANNEL),
    },
    runtimeEnv: {
      getStatus: ask(DESKTOP_RUNTIME_ENV_GET_STATUS),
      switchTo: ask(DESKTOP_RUNTIME_ENV_SWITCH),
    },
    ...(isMac && {
      signInWithDesktopMacApple: ask(SHELL_CALL.DESKTOP_MAC_APPLE_SIGN_IN),
    }),
  }
}
