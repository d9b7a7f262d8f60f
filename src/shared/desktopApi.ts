/**
 * The object that the shell's bridge publishes on the page as `desktopAPI`, and the records that
 * cross it. The shell builds a `DesktopBridge`; the page reads a `DesktopApi`, because the shell that
 * it runs in may be older than the page and lack any member.
 */

export type Unsubscribe = () => void

// What the machine is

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

// Stage of the service and test harness

export type SwitchableStage = 'dev' | 'test'

export interface RuntimeEnvStatus {
  switchEnabled: boolean
  currentStage: string
  nextStage: string | null
  currentAppUrl: string
  nextAppUrl: string | null
}

export interface RuntimeEnvSwitchResult {
  ok: boolean
  status: RuntimeEnvStatus
}

export interface HarnessConfig {
  enabled: boolean
  audioFileConfigured: boolean
  audioFileName: string | null
}

export interface HarnessAudioFile {
  fileName: string
  mimeType: string
  data: Uint8Array<ArrayBuffer>
}

// Sound captured by the shell's helpers

export interface NativePcmChunk {
  sampleRate: number
  channels: number
  frames: number
  sequence: number
  /** Signed 16-bit little-endian samples. */
  pcmBase64: string
  /** Id of the capture, where the shell gives one. */
  capture?: string | number
}

export interface NativeCaptureStoppedEvent {
  reason: 'stopped' | 'exit' | 'error'
  message?: string
  code?: number | null
  signal?: string | null
}

export interface MacVoiceMicStartResult {
  started: true
  sampleRate: number
  channels: number
  voiceProcessingEnabled: boolean
}

export interface WindowsLoopbackStartResult {
  started: true
  sampleRate: number
  channels: number
  targetProcessId: number
  mode: string
}

export interface MacSystemAudioStartResult {
  /** Name of the input device that carries the system's sound. */
  deviceName: string
}

// Virtual microphones

export interface MacVirtualMicStatus {
  supported: boolean
  supportReason: 'ok' | 'system-too-old' | 'not-mac'
  platform: string
  darwinKernelVersion: string
  currentMacOsVersion: string | null
  minimumMacOsVersion: string
  microphoneAccess: string
  screenAccess: string
  nativeHelperReady: boolean
  relayDeviceName: string
}

export type WindowsVirtualMicSupportReason =
  | 'not-windows'
  | 'arch-unsupported'
  | 'helper-missing'
  | 'system-too-old'
  | 'loopback-unsupported'
  | 'ok'

export interface WindowsVirtualMicStatus {
  supported: boolean
  supportReason: WindowsVirtualMicSupportReason
  platform: string
  arch: string
  osBuild: number
  minimumOsBuild: number
  processLoopbackSupported: boolean
  processLoopbackError: string
  driverPackageAvailable: boolean
  driverPackageVersion: string
  driverInstalled: boolean
  driverVersion: string | null
  devicePresent: boolean
  deviceStarted: boolean
  deviceProblemCode: number
  interfacePresent: boolean
  relayReady: boolean
  relayProtocolVersion: number
  expectedProtocolVersion: number
  activeCaptureStreams: number
  writers: number
  relayRunning: boolean
  relayDeviceName: string
}

export interface WindowsVirtualMicInstallResult {
  outcome: 'installed' | 'reboot-required' | 'cancelled' | 'failed' | 'unsupported'
  status: WindowsVirtualMicStatus
  message?: string
  errorCode?: string
  failureStage?: 'elevation' | 'helper' | 'verify'
  exitCode?: number | null
  rebootRequired: boolean
}

// Floating subtitle window

export type PipTextDisplayMode = 'original-only' | 'translation-only' | 'mixed'

export type PipTaskStatus = 'idle' | 'starting' | 'running' | 'pausing' | 'paused' | 'resuming' | 'stopping'

export interface PipEntry {
  timestampText: string
  sourceText: string
  targetText: string
  speakerId: string
  speakerName: string
  speakerColor: string
}

export interface MacPipState {
  mode: 'host' | 'viewer'
  translationActive: boolean
  taskStatus: PipTaskStatus
  textDisplayMode: PipTextDisplayMode
  fontSize: number
  widgetOpacity: number
  entries: PipEntry[]
}

export interface PipBounds {
  x: number
  y: number
  width: number
  height: number
}

export type PipControlAction = 'toggle-play-pause'

// Updates of the shell itself

export type ShellUpdateChannel = 'mas' | 'direct' | 'msstore' | 'unsupported'

export type ShellUpdatePhase = 'idle' | 'checking' | 'available' | 'downloading' | 'downloaded' | 'error'

export interface ShellUpdateStatus {
  supported: boolean
  channel: ShellUpdateChannel
  phase: ShellUpdatePhase
  currentVersion: string
  developmentDisabled: boolean
  percent: number | null
  errorCode: string | null
  errorMessage: string | null
}

export interface ShellInstallResult {
  ok: boolean
  code?: string
  message?: string
}

export interface ShellUpdateResult extends ShellInstallResult {
  status: ShellUpdateStatus
}

export type ShellUpdateEvent =
  | { type: 'status'; status: ShellUpdateStatus }
  | { type: 'progress'; percent: number; transferred: number; total: number }

// Install attribution and sign-in with Apple

export interface AppsFlyerInitOptions {
  devKey: string
  appId: string
  region: string
}

export interface AppsFlyerEvent {
  eventName: string
  eventValues: Record<string, unknown>
}

export interface AppsFlyerResult {
  success: boolean
  error?: string
}

export interface AppleSignInRecord {
  identityToken: string
  [field: string]: unknown
}

export type AppleSignInResult =
  | { success: true; data: AppleSignInRecord }
  | { success: false; error: string; cancelled: boolean; domain?: unknown; code?: unknown }

// Local recordings

export interface RecordingScope {
  userId: number
  region: string
}

/** The index record that the shell keeps of one recording. */
export interface RecordingIndexEntry {
  schemaVersion: 1
  id: string
  taskId: number
  workspaceId: string | number | null
  title: string
  titleFinal: boolean
  titleCheckedAt: number
  startedAt: number
  durationMs: number
  audioFile: string
  mimeType: 'audio/wav' | 'audio/mp4'
  sampleRate: number
  channels: number
  /** Bytes of PCM sound. */
  bytes: number
  state: 'recording' | 'finalizing' | 'ready' | 'interrupted'
  empty: boolean
  transcode: 'none' | 'failed' | 'pending' | 'done'
  transcodeAttempts: number
  endedAt?: number
  taskEndedAt?: number
  deleting?: true
  interrupted?: true
  missing?: boolean
  lastErrorCode?: string
  pendingPeak?: number
  startNoticeShown?: true
}

export interface RecordingListRow extends RecordingIndexEntry {
  /** Bytes of all the recording's files; absent when they could not be measured. */
  totalBytes?: number
  /** Bytes of the audio file alone. */
  fileBytes?: number
  unreadable?: true
}

export interface RecordingListStatus {
  rows: RecordingListRow[]
  invalidIndexCount: number
}

export interface RecordingLibraryInfo {
  invalidIndexCount: number
  usedBytes: number
  completedBytes: number
  fileCount: number
  activeCount: number
  autoSaveEnabled: boolean
  lastError: boolean
}

export interface RecordingDeleteResult {
  deletedCount: number
  freedBytes: number
  failedCount: number
  skippedCount: number
}

export interface RecordingBeginMetadata {
  title?: string
  workspaceId?: string | number | null
  resuming?: boolean
}

export type RecordingStopReason = 'RECORDING_LOW_SPACE' | 'RECORDING_WRITE_FAILED'

/** A handle is the id of one open recording session; a token allows the window to open sessions. */
export interface RecordingStorageBridge {
  revokeSession(): Promise<void>
  authorizeSession(scope: RecordingScope): Promise<string>
  takeStartNotice(handle: string): Promise<boolean>
  listWithStatus(scope: RecordingScope, retryInvalid?: boolean): Promise<RecordingListStatus>
  list(scope: RecordingScope): Promise<RecordingListRow[]>
  deleteReviewed(scope: RecordingScope, id: string, pcmBytes: number): Promise<RecordingDeleteResult>
  delete(scope: RecordingScope, ids: string[]): Promise<RecordingDeleteResult>
  export(scope: RecordingScope, id: string): Promise<boolean>
  reveal(scope: RecordingScope, id: string): Promise<void>
  playUrl(scope: RecordingScope, id: string): Promise<string>
  revokePlayback(): Promise<void>
  peaks(scope: RecordingScope, id: string): Promise<number[]>
  updateTitle(scope: RecordingScope, id: string, title: string, final: boolean): Promise<void>
  taskEnded(scope: RecordingScope, taskId: number): Promise<void>
  info(scope: RecordingScope): Promise<RecordingLibraryInfo>
  setAutoSave(scope: RecordingScope, enabled: boolean): Promise<boolean>
  openFolder(scope: RecordingScope): Promise<void>
  clear(scope: RecordingScope): Promise<RecordingDeleteResult>
  begin(
    scope: RecordingScope,
    taskId: number,
    metadata: RecordingBeginMetadata,
    sessionToken: string,
  ): Promise<string | null>
  append(handle: string, pcm: ArrayBuffer | Uint8Array): Promise<void>
  finish(handle: string): Promise<void>
  onDeleteProgress(scope: RecordingScope, callback: (result: RecordingDeleteResult) => void): Unsubscribe
  onStopped(callback: (handle: string, reason: RecordingStopReason) => void): Unsubscribe
  onFlushRequested(callback: () => void | Promise<void>): Unsubscribe
}

// The bridge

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
