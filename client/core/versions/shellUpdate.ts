/**
 * Updates the desktop shell without asking: its updater downloads in the background, and once the
 * package is there the title bar offers to install it (a forced update opens the dialog instead).
 */
import type { ShellUpdateResult, ShellUpdateStatus } from '@shared/desktop/updates'
import type { ShellUpdateBridge } from '@shared/desktopApi'
import type { AppUpdateInfo } from '../ui/dialogs'
import { useUiStore } from '../ui/uiStore'
import { DOWNLOAD_PAGE_URL } from '../region/settings'
import { openUrlInOtherBrowser } from './links'
import { markOffered } from './offers'
import { readShellStatus, shellUpdater } from './shellBridge'
import { classifyShellUpdateFailure, INVALID_SIGNATURE } from './shellFailures'
import { parseFeedRoot } from './shellFeed'
import { downloadedShellUpdate, shellUpdateBlocks } from './shellRecords'
import { runningShell, trackShellUpdateEvent as track } from './shellReports'
import { openUpdateDialog } from './updateDialog'

export interface ShellUpdateOptions {
  /** Only joins a download that already runs or has finished; starts nothing and shows no fallback. */
  resumeOnly?: boolean
  currentShellVersion?: string | null
  currentShellVersionCode?: number | null
}

let pending: AppUpdateInfo | null = null
let unsubscribe: (() => void) | null = null
/** A download that this page didn't start itself, whose failure only a status event will tell. */
let isWatchingDownload = false
let isStarting = false
let isInstalling = false
/** Raised by each start, so that an older one that still waits for the shell gives way. */
let run = 0

function clearButton(): void {
  const ui = useUiStore()
  ui.showShellUpdateButton = false
  ui.shellUpdateInstallReady = false
  ui.shellUpdatePendingInfo = null
}

function openDialog(info: AppUpdateInfo, shellUpdateReady: boolean): void {
  markOffered(info)
  clearButton()
  openUpdateDialog({ ...info, shellUpdateReady })
}

const openManualDialog = (info: AppUpdateInfo): void =>
  openDialog({ ...info, desktopUpdateDelivery: 'manual', downloadUrl: DOWNLOAD_PAGE_URL }, false)

function fallBack(info: AppUpdateInfo, status: ShellUpdateStatus | null, reason: string): void {
  track('shell_update_fallback_manual', info, status, reason)
  openDialog(info, false)
}

function offerInstall(info: AppUpdateInfo, status: ShellUpdateStatus): void {
  isWatchingDownload = false
  track('shell_update_download_succeeded', info, status)
  if (status.channel === 'direct') {
    downloadedShellUpdate.write(info.platform, runningShell.versionCode, info.versionCode)
  }
  if (info.isForceUpdate) return openDialog(info, true)
  markOffered(info)
  const ui = useUiStore()
  ui.shellUpdatePendingInfo = info
  ui.shellUpdateInstallReady = true
  ui.showShellUpdateButton = true
}

function stopWatching(): void {
  unsubscribe?.()
  unsubscribe = null
}

function watch(updater: ShellUpdateBridge): void {
  stopWatching()
  unsubscribe = updater.onEvent((event) => {
    if (event.type !== 'status' || !pending) return
    const { status } = event
    if (status.phase === 'downloaded') return offerInstall(pending, status)
    // While a start call runs, its own result tells of the failure.
    if (status.phase !== 'error' || !isWatchingDownload || isStarting || status.channel !== 'direct') return
    isWatchingDownload = false
    handleFailure(pending, { status })
  })
}

type Failure = Partial<Pick<ShellUpdateResult, 'code' | 'message'>> & { status: ShellUpdateStatus | null }

function handleFailure(info: AppUpdateInfo, failure: Failure): void {
  const { status } = failure
  const reason = classifyShellUpdateFailure(failure)
  track('shell_update_download_failed', info, status, reason)
  if (status?.channel === 'direct') shellUpdateBlocks.add(info.platform, runningShell.versionCode, reason)
  stopWatching()
  clearButton()
  if (reason === INVALID_SIGNATURE) {
    track('shell_update_fallback_manual', info, status, reason)
    openManualDialog(info)
  } else if (info.isForceUpdate) {
    openDialog(info, false)
  }
}

/** Whether this package has already proved bad on the running shell version; tells people if they must know. */
function isBlocked(info: AppUpdateInfo, status: ShellUpdateStatus): boolean {
  if (status.channel !== 'direct') return false
  const known = shellUpdateBlocks.read(info.platform, runningShell.versionCode)
  if (!known && status.phase === 'error') {
    shellUpdateBlocks.add(info.platform, runningShell.versionCode, classifyShellUpdateFailure({ status }))
  }
  const block = shellUpdateBlocks.read(info.platform, runningShell.versionCode)
  if (!block || !shellUpdateBlocks.isBlocking(block)) return false
  clearButton()
  track('shell_update_fallback_manual', info, status, `${block.reason}_cached`)
  if (block.reason === INVALID_SIGNATURE || info.isForceUpdate) openManualDialog(info)
  return true
}

async function download(updater: ShellUpdateBridge, info: AppUpdateInfo, feed: string): Promise<void> {
  isStarting = true
  let result: Failure & { ok: boolean }
  try {
    result = await updater.start(feed)
  } catch (error) {
    result = { ok: false, message: String(error), status: await readShellStatus(updater) }
  } finally {
    isStarting = false
  }
  // A later check may have brought a newer answer for the same download.
  const current = pending ?? info
  if (!result.ok) return handleFailure(current, result)
  const status = await readShellStatus(updater)
  if (status?.phase === 'downloaded') offerInstall(current, status)
}

async function update(info: AppUpdateInfo, resumeOnly: boolean): Promise<void> {
  run += 1
  const thisRun = run
  pending = info
  isWatchingDownload = false

  const updater = shellUpdater()
  const status = updater && (await readShellStatus(updater))
  if (thisRun !== run) return
  if (!updater || !status) {
    if (!resumeOnly) fallBack(info, null, 'capability_unavailable')
    return
  }
  if (!status.supported) {
    const reason = status.developmentDisabled ? 'development_disabled' : `channel_${status.channel}`
    if (!resumeOnly) fallBack(info, status, reason)
    return
  }
  switch (status.phase) {
    case 'downloaded':
      return offerInstall(info, status)
    case 'checking':
    case 'available':
    case 'downloading':
      track('shell_update_download_started', info, status)
      watch(updater)
      isWatchingDownload = true
      return
  }
  // A start call that still runs will answer for this update too.
  if (resumeOnly || isStarting || isBlocked(info, status)) return

  clearButton()
  const feed = parseFeedRoot(info.downloadUrl)
  if (!feed) {
    track('shell_update_download_failed', info, status, 'invalid_feed_url')
    stopWatching()
    if (info.isForceUpdate) openDialog(info, false)
    return
  }
  watch(updater)
  track('shell_update_download_started', info, status)
  await download(updater, info, feed)
}

/** Never raises: an update that can't be had silently ends in a dialog or waits for the next start. */
export async function startShellUpdate(info: AppUpdateInfo, options: ShellUpdateOptions = {}): Promise<void> {
  runningShell.version = options.currentShellVersion ?? null
  runningShell.versionCode = options.currentShellVersionCode ?? null
  try {
    await update(info, options.resumeOnly === true)
  } catch (error) {
    console.error('[shell-update] the silent update failed', error)
  }
}

/** Quits, installs the downloaded package and starts again. False when the shell did not take it. */
export async function installShellUpdate(): Promise<boolean> {
  if (isInstalling) return false
  const ui = useUiStore()
  const info = ui.shellUpdatePendingInfo ?? pending
  const updater = shellUpdater()
  if (!updater || !ui.shellUpdateInstallReady) {
    console.warn('[shell-update] there is no downloaded update to install')
    if (info) track('shell_update_install_failed', info, null, 'not_downloaded')
    return false
  }
  isInstalling = true
  try {
    if (info) track('shell_update_install_requested', info, await readShellStatus(updater))
    const result = await updater
      .quitAndInstall()
      .catch((error: unknown) => ({ ok: false, code: undefined, message: String(error) }))
    if (result.ok) return true
    if (info) track('shell_update_install_failed', info, null, result.code || 'quit_and_install_failed')
    await openUrlInOtherBrowser(DOWNLOAD_PAGE_URL).catch((error: unknown) =>
      console.warn('[shell-update] the download page could not be opened', error),
    )
    return false
  } finally {
    isInstalling = false
  }
}
