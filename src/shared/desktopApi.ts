/**
 * The object that the shell's bridge publishes on the page as `desktopAPI`; the records that cross it are
 * in `desktop/`. The shell builds a `DesktopBridge`; the page reads a `DesktopApi`, because the shell that
 * it runs in may be older than the page and lack any member.
 */
import type {
  AppleSignInResult,
  AppsFlyerEvent,
  AppsFlyerInitOptions,
  AppsFlyerResult,
} from './desktop/attribution'
import type { MacPipState, PipBounds, PipControlAction } from './desktop/floatingWindow'
import type {
  MacSystemAudioStartResult,
  MacVoiceMicStartResult,
  NativeCaptureStoppedEvent,
  NativePcmChunk,
  WindowsLoopbackStartResult,
} from './desktop/nativeSound'
import type { RecordingStorageBridge } from './desktop/recordings'
import type {
  HarnessAudioFile,
  HarnessConfig,
  RuntimeEnvStatus,
  RuntimeEnvSwitchResult,
  SwitchableStage,
} from './desktop/stage'
import type {
  AppearanceMode,
  DesktopDeviceIdentity,
  MasFileAccessCapabilities,
  ShellFeatureFlags,
  ShellSystemInfo,
  SystemAudioConstraints,
} from './desktop/system'
import type { Unsubscribe } from './desktop/unsubscribe'
import type {
  ShellInstallResult,
  ShellUpdateEvent,
  ShellUpdateResult,
  ShellUpdateStatus,
} from './desktop/updates'
import type {
  MacVirtualMicStatus,
  WindowsVirtualMicInstallResult,
  WindowsVirtualMicStatus,
} from './desktop/virtualMic'

export type { Unsubscribe }

export interface OnboardingDiagnosticsBridge {
  begin(): Promise<unknown>
  record(event: Record<string, unknown>): void
  finish(): Promise<void>
}

export interface AppsFlyerBridge {
  init(options: AppsFlyerInitOptions): Promise<AppsFlyerResult>
  setCustomerUserId(customerUserId: string): Promise<AppsFlyerResult>
  logEvent(event: AppsFlyerEvent): Promise<AppsFlyerResult>
}

export interface ShellUpdateBridge {
  getStatus(): Promise<ShellUpdateStatus>
  start(feedUrl: string): Promise<ShellUpdateResult>
  quitAndInstall(): Promise<ShellInstallResult>
  onEvent(callback: (event: ShellUpdateEvent) => void): Unsubscribe
}

export interface RuntimeEnvBridge {
  getStatus(): Promise<RuntimeEnvStatus>
  switchTo(stage: SwitchableStage): Promise<RuntimeEnvSwitchResult>
}

/** What the current shell publishes. Members with a question mark exist on some systems only. */
export interface DesktopBridge {
  onboardingDiagnostics: OnboardingDiagnosticsBridge
  /** macOS and Windows. */
  recordingStorage?: RecordingStorageBridge
  setAppearance(options: { mode: AppearanceMode }): Promise<void>
  appsFlyer: AppsFlyerBridge

  getMacVirtualMicStatus(): Promise<MacVirtualMicStatus>
  setMacVirtualMicEnabled(enabled: boolean, keepLocalPlayback?: boolean): Promise<MacVirtualMicStatus>
  requestMacMicrophoneAccess(): Promise<MacVirtualMicStatus>
  openMacAudioMidiSetup(): Promise<boolean>

  startMacSystemAudioCaptureExcludingSelf(): Promise<MacSystemAudioStartResult>
  stopMacSystemAudioCaptureExcludingSelf(): Promise<true>
  startMacVoiceMicCapture(): Promise<MacVoiceMicStartResult>
  stopMacVoiceMicCapture(): Promise<true>
  onMacVoiceMicPcm(callback: (chunk: NativePcmChunk) => void): Unsubscribe
  onMacVoiceMicStopped(callback: (event: NativeCaptureStoppedEvent) => void): Unsubscribe
  startWindowsSystemAudioCaptureExcludingSelf(): Promise<WindowsLoopbackStartResult>
  stopWindowsSystemAudioCaptureExcludingSelf(): Promise<true>
  onWindowsSystemAudioPcm(callback: (chunk: NativePcmChunk) => void): Unsubscribe
  onWindowsSystemAudioStopped(callback: (event: NativeCaptureStoppedEvent) => void): Unsubscribe

  getWindowsVirtualMicStatus(): Promise<WindowsVirtualMicStatus>
  installWindowsVirtualMicDriver(): Promise<WindowsVirtualMicInstallResult>
  setWindowsVirtualMicEnabled(enabled: boolean): Promise<WindowsVirtualMicStatus>

  openMacPipWindow(state: MacPipState): Promise<boolean>
  closeMacPipWindow(): Promise<boolean>
  getMacPipWindowOpen(): Promise<boolean>
  syncMacPipState(state: MacPipState): Promise<boolean>
  getMacPipState(): Promise<MacPipState>
  getMacPipBounds(): Promise<PipBounds | null>
  setMacPipBounds(bounds: PipBounds): Promise<PipBounds | null>
  focusMainWindowFromPip(): Promise<boolean>
  requestMacPipTogglePlayPause(): Promise<boolean>
  onMacPipStateChanged(callback: (state: MacPipState) => void): Unsubscribe
  onMacPipVisibilityChanged(callback: (event: { open: boolean }) => void): Unsubscribe
  onMacPipInteractionChanged(callback: (event: { active: boolean }) => void): Unsubscribe
  onMacPipControlAction(callback: (action: PipControlAction) => void): Unsubscribe

  getDesktopHarnessConfig(): Promise<HarnessConfig>
  getDesktopHarnessAudioFile(): Promise<HarnessAudioFile | null>
  getSystemAudio(): Promise<SystemAudioConstraints>
  getSystemInfo(): Promise<ShellSystemInfo>
  getAccessDeviceId(): Promise<string | null>
  hasMicrophonePermission(): Promise<boolean>
  getAccessDeviceIdentity(): Promise<DesktopDeviceIdentity | null>

  /** False when the shell has no main window to reload. */
  windowReload(): Promise<false | void>
  openExternalUrl(url: string): Promise<void>
  writeToClipboard(text: string): Promise<true>
  /** Windows. */
  shareText?(title: string, text: string): Promise<void>
  copyImageToClipboard(imageBase64: string): Promise<boolean>
  setAlwaysOnTop(onTop: boolean): Promise<boolean>
  getAlwaysOnTop(): Promise<boolean>

  readonly platform: string
  /** Builds of the Mac App Store. */
  readonly masFileAccessCapabilities?: MasFileAccessCapabilities

  /** Between the two calls a display capture of the page carries the system's sound, unasked. */
  enableLoopbackAudio(): Promise<void>
  disableLoopbackAudio(): Promise<void>

  getFeatureFlags(): Promise<ShellFeatureFlags>
  shellUpdate: ShellUpdateBridge
  runtimeEnv: RuntimeEnvBridge
  /** macOS. */
  signInWithDesktopMacApple?(): Promise<AppleSignInResult>
}

/** The same object as the page must take it: test for a member before using it. */
export type DesktopApi = Partial<DesktopBridge>
