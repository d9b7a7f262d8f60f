import { toast } from '@/kit/toast'
import { DOWNLOAD_PAGE_URL } from '@/core/region'
import { openUrlInOtherBrowser } from '@/core/versions'
import { t } from '@/locales'

/** A click must not stay without an answer when the page can't be opened. */
export function openOutside(url: string): void {
  openUrlInOtherBrowser(url).catch((error: unknown) => {
    console.warn('[UserSettings] a link did not open:', error)
    toast.error(t('common.error'))
  })
}

export const downloadApp = (): void => openOutside(DOWNLOAD_PAGE_URL)
