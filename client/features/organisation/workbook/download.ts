/** Hands a workbook to the user. */
import { hasMasFileAccess } from '@/kit/fileAccess'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { buildXlsx, type ExportRow, XLSX_MEDIA_TYPE, type XlsxOptions } from './xlsx'

/** Some browsers read the file only once the user has chosen a place for it. */
const KEEP_FILE_MS = 60_000

export interface Workbook extends XlsxOptions {
  fileName: string
  sheetName: string
  rows: ExportRow[]
}

/** False when there are no rows, and so no file. */
export function downloadXlsx(
  fileName: string,
  rows: readonly ExportRow[],
  sheetName?: string,
  options?: XlsxOptions,
): boolean {
  if (rows.length === 0) return false
  const href = URL.createObjectURL(new Blob([buildXlsx(rows, sheetName, options)], { type: XLSX_MEDIA_TYPE }))
  const link = Object.assign(document.createElement('a'), { href, download: fileName, hidden: true })
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(href), KEEP_FILE_MS)
  return true
}

/** Tells the user when not. */
export function mayDownload(): boolean {
  const isAllowed = hasMasFileAccess('downloadsReadWrite')
  if (!isAllowed) toast.warning(t('transTaskPage.downloadRequiresUpgrade'))
  return isAllowed
}

export function saveWorkspaceXlsx({ fileName, rows, sheetName, ...options }: Workbook): void {
  if (mayDownload() && !downloadXlsx(fileName, rows, sheetName, options)) toast.info(t('organization.noData'))
}
