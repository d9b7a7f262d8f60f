/** Loads the client into the main window, past every cache in builds that developers use. */
import type { BrowserWindow, Session } from 'electron'
import { isLocalAppUrl, withQuery } from '../stage/appUrl'
import { appendHarnessFlag } from '../stage/harness'
import { buildEntryUrl, type RuntimeStage } from '../stage/runtimeStage'

const NO_CACHE = { 'Cache-Control': 'no-cache, no-store, must-revalidate', Pragma: 'no-cache', Expires: '0' }

/**
 * Runs again with every load, retries included. A session keeps one listener for this event, so a
 * later call replaces the earlier one instead of stacking.
 */
async function bypassCaches(session: Session, stage: RuntimeStage): Promise<void> {
  const isLocal = isLocalAppUrl(stage.appUrl())
  if (isLocal) {
    session.webRequest.onBeforeSendHeaders(({ requestHeaders }, answer) =>
      answer({ requestHeaders: { ...requestHeaders, ...NO_CACHE } }),
    )
  }
  await session.clearCache()
  // A local address has its requests marked instead. For any other, a service worker or its cache
  // storage could still answer after the HTTP cache is empty, so both go too, for the app's origin
  // only.
  if (isLocal) return
  await session.clearStorageData({ origin: stage.appOrigin(), storages: ['serviceworkers', 'cachestorage'] })
}

export function clientAddress(stage: RuntimeStage): string {
  const appUrl = stage.appUrl()
  // A local address gets a new `t` on each call, so a retry asks for a different address than the
  // failed load did.
  const entry = isLocalAppUrl(appUrl) ? withQuery(appUrl, { t: Date.now() }) : buildEntryUrl(appUrl)
  return appendHarnessFlag(entry)
}

export async function loadClient(window: BrowserWindow, stage: RuntimeStage): Promise<void> {
  const address = clientAddress(stage)
  console.log(`[shell] ${stage.environment} build loads ${address}`)

  if (stage.switchEnabled) {
    await bypassCaches(window.webContents.session, stage).catch((error: unknown) =>
      console.warn('[shell] The client may come from a cache:', error),
    )
  }
  // Clearing takes time, and the window may be closed meanwhile; a destroyed window throws on
  // `loadURL`.
  if (window.isDestroyed()) return
  await window.loadURL(address)
  if (stage.switchEnabled && !window.isDestroyed()) window.webContents.openDevTools({ mode: 'detach' })
}
