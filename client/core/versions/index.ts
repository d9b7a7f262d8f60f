/** What runs here in which version, and how newer versions get here. */
export type { AppUpdateInfo, LiveUpdateBundle } from '@/core/account'
export type { DistributionChannel } from './channels'
export { isSilentDownloadDelivery, openUrlInOtherBrowser, resolveDesktopDownloadUrl } from './links'
export { applyLiveUpdateBundle, notifyLiveUpdateReady } from './liveUpdate'
export { getShellUpdateProgressPercent, isShellAutoUpdateAvailable } from './shellBridge'
export { trackShellUpdateEvent } from './shellReports'
export {
  installShellUpdate,
  reconcileShellUpdateAdvance,
  type ShellUpdateOptions,
  startShellUpdate,
} from './shellUpdate'
export { useVersionManagerStore, useVersionManagerStore as useVersionStore } from './store'
export { appVersionApi } from './versionApi'
