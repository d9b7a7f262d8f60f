/** Addresses that open outside the client. */
import { mayOpenExternally } from '@shared/externalAddress'
import { sleep } from '@shared/util/time'
import { desktopApi } from '../platform/desktop'
import { isApp, isIosApp, phonePlugin } from '../platform/plugins'
import { DOWNLOAD_PAGE_URL } from '../region/settings'

export const isSilentDownloadDelivery = (delivery: string | null | undefined): boolean =>
  delivery === 'silent_download'

/** A silent delivery names an update feed, which is no page that people could open. */
export const resolveDesktopDownloadUrl = (url?: string | null, delivery?: string | null): string =>
  (!isSilentDownloadDelivery(delivery) && url?.trim()) || DOWNLOAD_PAGE_URL

interface BrowserPlugin {
  open(options: { url: string }): Promise<unknown>
}

/** Hands an address to the system or the phone shell, or opens a new window; rejects when that fails. */
export async function openUrlInOtherBrowser(url: string): Promise<void> {
  if (!mayOpenExternally(url)) throw new Error('address_refused')
  const shell = desktopApi()
  if (shell?.openExternalUrl) return shell.openExternalUrl(url)
  if (isIosApp() && url.startsWith('itms-apps://')) {
    window.location.href = url
    return
  }
  if (isApp()) {
    const browser = phonePlugin<BrowserPlugin>('Browser')
    if (!browser) throw new Error('browser_unavailable')
    await browser.open({ url })
    return
  }
  // For a press that had to wait for an answer of the service, Safari grants a window only to a timer.
  await sleep(0)
  const page = window.open(url, '_blank')
  if (!page) throw new Error('window_blocked')
  page.opener = null
}
