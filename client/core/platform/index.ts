/** Where the client runs, what that place can do, and small helpers that talk to it. */
export {
  type BrowserDescription,
  type BrowserName,
  type DesktopOS,
  getBrowser,
  getDesktopOS,
  isAndroidUserAgent,
  isBrowser,
  isDesktopBrowser,
  isIosBrowser,
  isIosUserAgent,
  isMobile,
  isPhoneBrowser,
  isTablet,
  shouldUseTaskMobileMode,
} from './browser'
export { getWebBuildVersion, getWebVersion, getWebVersionCode } from './build'
export { desktopApi, getDesktopSystemInfo, isDesktop, isDesktopMac } from './desktop'
export {
  getNativeFeatureRule,
  isNativeFeatureSupported,
  isNativeFeatureSupportedForContext,
  type NativeFeatureContext,
} from './featureSupport'
export { freezeWhileBackground, isUiForeground, watchAndroidUiForeground } from './foreground'
export {
  formatDateTime,
  formatDateTimeCeilHour,
  formatDurationClock,
  formatHours,
  formatPlaybackTime,
} from './formats'
export { installButtonHaptics, triggerSnapHaptic } from './haptics'
export { initHarnessMode, isHarnessMode } from './harness'
export {
  applyIosSafeAreaContainerMode,
  repairIosStatusBarLayout,
  restoreIosHostWindow,
  watchIosStatusBarLayout,
} from './iosLayout'
export {
  readLocalText,
  readTabText,
  removeLocalText,
  removeTabText,
  writeLocalMark,
  writeTabMark,
} from './localText'
export { readStored } from './readStored'
export {
  acceptAiDataConsent,
  acceptPrivacyConsent,
  buildUpdateDialogKey,
  getLastSeenWebVersion,
  hasAiDataConsent,
  hasPrivacyConsent,
  isUpdatePlatform,
  markUpdateDialogShown,
  notifyPrivacyConsent,
  PRIVACY_CONSENT_EVENT,
  setLastSeenWebVersion,
  type UpdatePlatform,
  wasUpdateDialogShown,
} from './marks'
export {
  getAppPlatform,
  getCurrentLiveBundleVersion,
  getNativeAppInfo,
  getNativeAppVersion,
  getNativeBuildNumber,
  getNativeCapabilities,
  getNativePlatform,
  getPlatform,
} from './native'
export {
  NATIVE_FEATURE,
  NATIVE_FEATURE_RULES,
  type NativeFeature,
  type NativeFeatureRule,
  type NativePlatform,
} from './nativeFeatures'
export {
  isAndroidApp,
  isApp,
  isIosApp,
  type NativeAppInfo,
  PHONE_PLUGIN,
  type PhoneAppPlugin,
  type PhoneListenerHandle,
  phonePlugin,
} from './plugins'
export { type RunningVersion, type VersionPort, versionPort } from './ports'
export { blobToBase64, copyImageNatively, shareFileNatively } from './share'
