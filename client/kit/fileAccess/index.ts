import { desktopApi } from '@/core/platform'
import { t } from '@/locales'
import { toast } from '../toast'

/** Some browsers read the file only once the user has agreed to it, or has chosen a place for it. */
const KEEP_FILE_MS = 60_000

/** Only the sandboxed store build of the desktop shell limits the access to files. */
export function hasMasFileAccess(key: 'downloadsReadWrite' | 'userSelectedReadWrite'): boolean {
  const granted = desktopApi()?.masFileAccessCapabilities
  return !granted || granted[key] === true
}

/** Tells the user when not. */
export function mayDownload(): boolean {
  const isAllowed = hasMasFileAccess('downloadsReadWrite')
  if (!isAllowed) toast.warning(t('transTaskPage.downloadRequiresUpgrade'))
  return isAllowed
}

export function downloadFile(body: Blob, name: string): void {
  const href = URL.createObjectURL(body)
  const link = Object.assign(document.createElement('a'), { href, download: name, hidden: true })
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(href), KEEP_FILE_MS)
}
