/*
 * Offers the empty keyword table, built in memory, as a download, and does nothing where
 * `mayDownload` says no.
 */
import { downloadFile, mayDownload } from '@/kit/fileAccess'
import { getCurrentLocale } from '@/locales'
import { buildKeywordsCsvTemplate } from './keywordsCsv'

const TEMPLATE_NAME = 'structured-keywords-template.csv'

export function saveCsvTemplate(): void {
  if (!mayDownload()) return
  try {
    downloadFile(new Blob([buildKeywordsCsvTemplate()], { type: 'text/csv;charset=utf-8' }), TEMPLATE_NAME)
  } catch (error) {
    // An `AbortError` ends the save quietly; other failures are logged and go no further.
    if (error instanceof DOMException && error.name === 'AbortError') return
    console.error('[AddKeywordsDialog] Failed to save CSV template', { locale: getCurrentLocale() }, error)
  }
}
