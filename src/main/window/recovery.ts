/** A window whose page didn't load or has crashed tries again by itself, and says so meanwhile. */
import type { BrowserWindow } from 'electron'
import { isUnreachablePage } from './unreachablePage'

const FIRST_DELAY_MS = 1000
const LONGEST_DELAY_MS = 30_000
/** A page that has stood for so long has recovered; its next failure is a first one. */
const RECOVERED_AFTER_MS = 60_000
/** The load gave way to another one. */
const ERR_ABORTED = -3
const SERVER_ERROR = 500

interface Pages {
  load(): void
  showUnreachable(): void
}

export function reloadAfterFailures(window: BrowserWindow, { load, showUnreachable }: Pages): void {
  const page = window.webContents
  let failures = 0
  let failedAt = 0
  let timer: NodeJS.Timeout | undefined
  let isNoticeDue = false

  function recover(reason: string): void {
    if (window.isDestroyed()) return
    if (Date.now() - failedAt > RECOVERED_AFTER_MS) failures = 0
    failedAt = Date.now()
    // An application that shows nothing seems not to have started. Later tries must not take the focus.
    if (failures === 0 && !window.isVisible() && !window.isMinimized()) window.show()
    const delay = Math.min(FIRST_DELAY_MS * 2 ** failures++, LONGEST_DELAY_MS)
    console.warn(`[shell] The page is lost (${reason}); loading it again in ${delay} ms`)
    clearTimeout(timer)
    timer = setTimeout(load, delay)
  }

  function recoverFromLoad(reason: string): void {
    recover(reason)
    isNoticeDue = true
  }

  function stop(): void {
    clearTimeout(timer)
    isNoticeDue = false
  }

  page.on('did-fail-load', (_event, code, description, address, isMainFrame) => {
    if (isMainFrame && code !== ERR_ABORTED && !isUnreachablePage(address)) recoverFromLoad(description)
  })
  page.on('did-navigate', (_event, address, status) => {
    if (isUnreachablePage(address)) return
    if (status >= SERVER_ERROR) recoverFromLoad(`HTTP ${status}`)
    // Somebody else has brought the page back, and may be translating by the time of our try.
    else stop()
  })
  // Not earlier: a load that begins while the failed one is still being wound up is dropped.
  page.on('did-stop-loading', () => {
    if (!isNoticeDue) return
    isNoticeDue = false
    showUnreachable()
  })
  page.on('render-process-gone', (_event, { reason }) => {
    if (reason !== 'clean-exit') recover(reason)
  })
  window.on('closed', stop)
}
