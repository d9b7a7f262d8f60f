/** Loads the client into the main window, past every cache in builds that developers use. */
import type { BrowserWindow } from 'electron'
import { isLocalAppUrl, withQuery } from '../stage/appUrl'
import { appendHarnessFlag } from '../stage/harness'
import { buildEntryUrl, type RuntimeStage } from '../stage/runtimeStage'

const NO_CACHE = { 'Cache-Control': 'no-cache, no-store, must-revalidate', Pragma: 'no-cache', Expires: '0' }

export async function loadClient(window: BrowserWindow, stage: RuntimeStage): Promise<void> {
  const { session } = window.webContents
  const appUrl = stage.appUrl()
  const isLocal = isLocalAppUrl(appUrl)
  const address = appendHarnessFlag(isLocal ? withQuery(appUrl, { t: Date.now() }) : buildEntryUrl(appUrl))
  console.log(`[shell] ${stage.environment} build loads ${address}`)

  if (isLocal) {
    session.webRequest.onBeforeSendHeaders(({ requestHeaders }, answer) =>
      answer({ requestHeaders: { ...requestHeaders, ...NO_CACHE } }),
    )
    await session.clearCache()
  } else if (stage.switchEnabled) {
    await session.clearCache()
    await session.clearStorageData({
      origin: stage.appOrigin(),
      storages: ['serviceworkers', 'cachestorage'],
    })
  }
  if (window.isDestroyed()) return
  await window.loadURL(address)
  if (stage.switchEnabled && !window.isDestroyed()) window.webContents.openDevTools({ mode: 'detach' })
}
