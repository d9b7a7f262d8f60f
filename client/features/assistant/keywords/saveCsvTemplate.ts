import { hasMasFileAccess } from '@/kit/fileAccess'
import { toast } from '@/kit/toast'
import { getCurrentLocale, t } from '@/locales'
import { buildKeywordsCsvTemplate } from './keywordsCsv'

const TEMPLATE_NAME = 'structured-keywords-template.csv'

export function saveCsvTemplate(): void {
  if (!hasMasFileAccess('downloadsReadWrite')) {
    toast.warning(t('transTaskPage.downloadRequiresUpgrade'))
    return
  }
  try {
    const href = URL.createObjectURL(
      new Blob([buildKeywordsCsvTemplate()], { type: 'text/csv;charset=utf-8' }),
    )
    Object.assign(document.createElement('a'), { href, download: TEMPLATE_NAME }).click()
    setTimeout(() => URL.revokeObjectURL(href))
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return
    console.error('[AddKeywordsDialog] Failed to save CSV template', { locale: getCurrentLocale() }, error)
  }
}
