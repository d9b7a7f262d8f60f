/*
 * Ties the name of each channel to the bridge member that uses it, while only plain strings exist
 * at run time. Channel attaches the member's type to a string, CallOf finds that type in
 * DesktopBridge by the member's name, and SHELL_CALL applies them to its entries: the tracing
 * calls take their types from OnboardingDiagnosticsBridge, the rest from DesktopBridge. The casts
 * check that the member exists, but not that the text beside it belongs to it, so that pairing has
 * to be kept right by hand.
 */
import type { DesktopBridge, OnboardingDiagnosticsBridge } from './desktopApi'

/**
 * Declared for the compiler alone: no such symbol exists at run time, so reading a channel's
 * MEMBER as a value would fail. As it isn't exported, other modules can't write the key themselves
 * and get it only through Channel. The property is optional because no string really carries it.
 */
declare const MEMBER: unique symbol

/** The name of a channel, typed by the bridge's member that uses it: what either end sends is checked by that. */
export type Channel<Member> = string & { readonly [MEMBER]?: Member }

/**
 * Required takes the optional mark off the bridge's members. For a member declared as `share?: ()
 * => void`, the channel then carries `() => void` instead of a union with undefined, which could
 * not be called or have its parameters read directly. The bound on Name makes a renamed or removed
 * member a compile error at its entry in SHELL_CALL.
 */
type CallOf<Name extends keyof DesktopBridge> = Channel<Required<DesktopBridge>[Name]>

/** Channels of single calls from the page to the shell. Families of channels have modules of their own. */
export const SHELL_CALL = {
  ONBOARDING_TRACE_BEGIN: 'onboarding-trace-begin' as Channel<OnboardingDiagnosticsBridge['begin']>,
  ONBOARDING_TRACE_EVENT: 'onboarding-trace-event' as Channel<OnboardingDiagnosticsBridge['record']>,
  ONBOARDING_TRACE_FINISH: 'onboarding-trace-finish' as Channel<OnboardingDiagnosticsBridge['finish']>,

  GET_MAC_VIRTUAL_MIC_STATUS: 'GET_MAC_VIRTUAL_MIC_STATUS' as CallOf<'getMacVirtualMicStatus'>,
  SET_MAC_VIRTUAL_MIC_ENABLED: 'SET_MAC_VIRTUAL_MIC_ENABLED' as CallOf<'setMacVirtualMicEnabled'>,
  REQUEST_MAC_MICROPHONE_ACCESS: 'REQUEST_MAC_MICROPHONE_ACCESS' as CallOf<'requestMacMicrophoneAccess'>,
  OPEN_MAC_AUDIO_MIDI_SETUP: 'OPEN_MAC_AUDIO_MIDI_SETUP' as CallOf<'openMacAudioMidiSetup'>,
  START_MAC_SYSTEM_AUDIO_EXCLUDING_SELF:
    'START_MAC_SYSTEM_AUDIO_EXCLUDING_SELF' as CallOf<'startMacSystemAudioCaptureExcludingSelf'>,
  STOP_MAC_SYSTEM_AUDIO_EXCLUDING_SELF:
    'STOP_MAC_SYSTEM_AUDIO_EXCLUDING_SELF' as CallOf<'stopMacSystemAudioCaptureExcludingSelf'>,
  START_MAC_VOICE_MIC_CAPTURE: 'START_MAC_VOICE_MIC_CAPTURE' as CallOf<'startMacVoiceMicCapture'>,
  STOP_MAC_VOICE_MIC_CAPTURE: 'STOP_MAC_VOICE_MIC_CAPTURE' as CallOf<'stopMacVoiceMicCapture'>,
  START_WINDOWS_SYSTEM_AUDIO_EXCLUDING_SELF:
    'START_WINDOWS_SYSTEM_AUDIO_EXCLUDING_SELF' as CallOf<'startWindowsSystemAudioCaptureExcludingSelf'>,
  STOP_WINDOWS_SYSTEM_AUDIO_EXCLUDING_SELF:
    'STOP_WINDOWS_SYSTEM_AUDIO_EXCLUDING_SELF' as CallOf<'stopWindowsSystemAudioCaptureExcludingSelf'>,
  GET_WINDOWS_VIRTUAL_MIC_STATUS: 'GET_WINDOWS_VIRTUAL_MIC_STATUS' as CallOf<'getWindowsVirtualMicStatus'>,
  INSTALL_WINDOWS_VIRTUAL_MIC_DRIVER:
    'INSTALL_WINDOWS_VIRTUAL_MIC_DRIVER' as CallOf<'installWindowsVirtualMicDriver'>,
  SET_WINDOWS_VIRTUAL_MIC_ENABLED: 'SET_WINDOWS_VIRTUAL_MIC_ENABLED' as CallOf<'setWindowsVirtualMicEnabled'>,

  OPEN_MAC_PIP_WINDOW: 'OPEN_MAC_PIP_WINDOW' as CallOf<'openMacPipWindow'>,
  CLOSE_MAC_PIP_WINDOW: 'CLOSE_MAC_PIP_WINDOW' as CallOf<'closeMacPipWindow'>,
  GET_MAC_PIP_WINDOW_OPEN: 'GET_MAC_PIP_WINDOW_OPEN' as CallOf<'getMacPipWindowOpen'>,
  SYNC_MAC_PIP_STATE: 'SYNC_MAC_PIP_STATE' as CallOf<'syncMacPipState'>,
  GET_MAC_PIP_STATE: 'GET_MAC_PIP_STATE' as CallOf<'getMacPipState'>,
  GET_MAC_PIP_BOUNDS: 'GET_MAC_PIP_BOUNDS' as CallOf<'getMacPipBounds'>,
  SET_MAC_PIP_BOUNDS: 'SET_MAC_PIP_BOUNDS' as CallOf<'setMacPipBounds'>,
  FOCUS_MAIN_WINDOW_FROM_PIP: 'FOCUS_MAIN_WINDOW_FROM_PIP' as CallOf<'focusMainWindowFromPip'>,
  MAC_PIP_TOGGLE_PLAY_PAUSE: 'MAC_PIP_TOGGLE_PLAY_PAUSE' as CallOf<'requestMacPipTogglePlayPause'>,

  GET_SYSTEM_AUDIO: 'GET_SYSTEM_AUDIO' as CallOf<'getSystemAudio'>,
  GET_SYSTEM_INFO: 'GET_SYSTEM_INFO' as CallOf<'getSystemInfo'>,
  GET_ACCESS_DEVICE_ID: 'GET_ACCESS_DEVICE_ID' as CallOf<'getAccessDeviceId'>,
  HAS_MICROPHONE_PERMISSION: 'HAS_MICROPHONE_PERMISSION' as CallOf<'hasMicrophonePermission'>,
  GET_ACCESS_DEVICE_IDENTITY: 'GET_ACCESS_DEVICE_IDENTITY' as CallOf<'getAccessDeviceIdentity'>,
  WINDOW_RELOAD: 'WINDOW_RELOAD' as CallOf<'windowReload'>,
  OPEN_EXTERNAL_URL: 'OPEN_EXTERNAL_URL' as CallOf<'openExternalUrl'>,
  WRITE_TO_CLIPBOARD: 'WRITE_TO_CLIPBOARD' as CallOf<'writeToClipboard'>,
  SHARE_TEXT: 'SHARE_TEXT' as CallOf<'shareText'>,
  COPY_IMAGE_TO_CLIPBOARD: 'COPY_IMAGE_TO_CLIPBOARD' as CallOf<'copyImageToClipboard'>,
  SET_ALWAYS_ON_TOP: 'SET_ALWAYS_ON_TOP' as CallOf<'setAlwaysOnTop'>,
  GET_ALWAYS_ON_TOP: 'GET_ALWAYS_ON_TOP' as CallOf<'getAlwaysOnTop'>,
  ENABLE_LOOPBACK_AUDIO: 'enable-loopback-audio' as CallOf<'enableLoopbackAudio'>,
  DISABLE_LOOPBACK_AUDIO: 'disable-loopback-audio' as CallOf<'disableLoopbackAudio'>,
  GET_FEATURE_FLAGS: 'GET_FEATURE_FLAGS' as CallOf<'getFeatureFlags'>,
  DESKTOP_MAC_APPLE_SIGN_IN: 'DESKTOP_MAC_APPLE_SIGN_IN' as CallOf<'signInWithDesktopMacApple'>,
}
