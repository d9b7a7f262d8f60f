/** Leads the updater from a check to an installation. Every failure is a result, and part of the status. */
import type { AppUpdater } from 'electron-updater'
import type {
  ShellInstallResult,
  ShellUpdateEvent,
  ShellUpdateResult,
  ShellUpdateStatus,
} from '@shared/desktop/updates'
import { fieldsOf } from '@shared/util/record'
import { errorText } from '../errorText'
import type { Distribution } from './distribution'
import { validateUpdateFeedUrl } from './feed'

export type Updater = Pick<
  AppUpdater,
  'on' | 'setFeedURL' | 'checkForUpdates' | 'downloadUpdate' | 'quitAndInstall'
>

export interface ShellUpdateOptions {
  distribution: Distribution
  currentVersion: string
  /**
   * Called at the first run that isn't refused; its promise is then kept for later ones.
   */
  loadUpdater(): Promise<Updater>
  broadcast(event: ShellUpdateEvent): void
}

interface Failure {
  code: string
  message: string
}

const NO_ERROR = { errorCode: null, errorMessage: null }
const NOT_AVAILABLE = 'update_not_available'
const IN_DEVELOPMENT = {
  code: 'development_disabled',
  message: 'Shell auto-update is disabled in development.',
}
/**
 * Shares its code with `NO_METADATA`: this one answers the updater's event, the other a check
 * result without an update.
 */
const NOTHING_NEWER = { code: NOT_AVAILABLE, message: 'No newer shell update is available from the feed.' }
const NO_METADATA = { code: NOT_AVAILABLE, message: 'No update metadata returned from the feed.' }
const NOT_DOWNLOADED = { code: 'not_downloaded', message: 'Shell update has not finished downloading.' }

/**
 * The code names the channel even where the stage is the reason: a `pre-cn` build from outside a
 * store gives `channel_direct`.
 */
const unsupported = ({ channel }: Distribution): Failure => ({
  code: `channel_${channel}`,
  message: `Shell auto-update is not supported for channel: ${channel}`,
})

/**
 * Development is asked first, because such a build is also unsupported and would otherwise be
 * refused as `channel_direct`. The address comes last, so an unsupported shell never reports a bad
 * feed.
 */
function refusalOf(distribution: Distribution, feedRoot: string): Failure | null {
  if (distribution.developmentDisabled) return IN_DEVELOPMENT
  if (!distribution.supported) return unsupported(distribution)
  const message = validateUpdateFeedUrl(`${feedRoot}/`)
  return message ? { code: 'invalid_feed_url', message } : null
}

/**
 * A blank or non-text code falls back to `start_failed`; ` ERR_X ` becomes `ERR_X`.
 */
function startFailure(error: unknown): Failure {
  const { code } = fieldsOf(error)
  return { code: (typeof code === 'string' && code.trim()) || 'start_failed', message: errorText(error) }
}

/**
 * All state lives in this closure and is shared by the returned methods and the updater's
 * listeners, so an event can change the status while a method is waiting.
 */
export function createShellUpdate({
  distribution,
  currentVersion,
  loadUpdater,
  broadcast,
}: ShellUpdateOptions) {
  let status: ShellUpdateStatus = {
    ...distribution,
    currentVersion,
    phase: 'idle',
    percent: null,
    ...NO_ERROR,
  }
  /** Outlasts a later error of the updater, which doesn't spoil the package. */
  let isDownloaded = false
  // Null differs from every text, so the first run always sets the feed.
  let givenFeedRoot: string | null = null
  let wiredUpdater: Promise<Updater> | undefined

  // Builds a new object instead of altering the old one. `quitAndInstallShellUpdate` relies on
  // this when it compares the status by identity.
  function change(changes: Partial<ShellUpdateStatus>): void {
    status = { ...status, ...changes }
    broadcast({ type: 'status', status })
  }

  // Puts the failure into the status, broadcasts it and returns it as a result, so the two agree.
  function fail({ code, message }: Failure): ShellInstallResult {
    change({ phase: 'error', percent: null, errorCode: code, errorMessage: message })
    return { ok: false, code, message }
  }

  // Must run once per updater, since a second pass would double each broadcast; `getUpdater` sees
  // to that.
  function wire(updater: Updater): Updater {
    updater.on('checking-for-update', () => change({ phase: 'checking', ...NO_ERROR }))
    updater.on('update-available', () => change({ phase: 'available', ...NO_ERROR }))
    updater.on('update-not-available', () => void fail(NOTHING_NEWER))
    updater.on('download-progress', ({ percent, transferred = 0, total = 0 }) => {
      // A percentage that isn't finite, such as 0 of 0 bytes, is sent as 0 in the progress event
      // but kept as null in the status.
      const known = Number.isFinite(percent) ? percent : null
      broadcast({ type: 'progress', percent: known ?? 0, transferred, total })
      change({ phase: 'downloading', percent: known })
    })
    updater.on('update-downloaded', () => {
      isDownloaded = true
      change({ phase: 'downloaded', percent: 100, ...NO_ERROR })
    })
    updater.on('error', (error) => void fail({ code: 'updater_error', message: errorText(error) }))
    return updater
  }
  // Keeps the promise and not the updater, so calls that overlap share one loading and one set of
  // listeners.
  const getUpdater = (): Promise<Updater> => (wiredUpdater ??= loadUpdater().then(wire))

  async function checkAndDownload(feedRoot: string): Promise<ShellInstallResult> {
    const updater = await getUpdater()
    if (feedRoot !== givenFeedRoot) updater.setFeedURL({ provider: 'generic', url: feedRoot })
    givenFeedRoot = feedRoot
    // Cleared before the check, so that after a failed run an older package isn't offered for
    // installation.
    isDownloaded = false
    change({ phase: 'checking', percent: null, ...NO_ERROR })
    // The updater describes the feed's version also when that is the running one.
    if (!(await updater.checkForUpdates())?.isUpdateAvailable) {
      // If the `update-not-available` event has already set the error, it isn't broadcast a second
      // time.
      return status.phase === 'error' ? { ok: false, ...NO_METADATA } : fail(NO_METADATA)
    }
    change({ phase: 'downloading', percent: 0 })
    // The downloaded mark is set by the `update-downloaded` event, not by the end of this call.
    await updater.downloadUpdate()
    return { ok: true }
  }

  return {
    getShellUpdateStatus: (): ShellUpdateStatus => status,

    async runShellUpdate(feedUrl: unknown): Promise<ShellUpdateResult> {
      const feedRoot = typeof feedUrl === 'string' ? feedUrl.trim().replace(/\/$/, '') : ''
      const refusal = refusalOf(distribution, feedRoot)
      const result = refusal
        ? fail(refusal)
        : await checkAndDownload(feedRoot).catch((error: unknown) => fail(startFailure(error)))
      // Read after the run has ended, so it includes the last change.
      return { ...result, status }
    },

    async quitAndInstallShellUpdate(): Promise<ShellInstallResult> {
      // These two refusals leave the status as it is and broadcast nothing.
      if (!distribution.supported) return { ok: false, ...unsupported(distribution) }
      if (!isDownloaded) return { ok: false, ...NOT_DOWNLOADED }
      const updater = await getUpdater()
      // Kept to tell an error raised during the call from one that was there before, which must
      // not block the installation.
      const before = status
      try {
        // Installs silently and starts the application again afterwards.
        updater.quitAndInstall(true, true)
        // An installer that can't be started is told by an event, and the call returns as if all were well.
        if (status !== before && status.errorMessage !== null) throw new Error(status.errorMessage)
        return { ok: true }
      } catch (error) {
        return fail({ code: 'quit_and_install_failed', message: errorText(error) })
      }
    },
  }
}
