/** Hands a workbook to the user. */
import { downloadFile, mayDownload } from '@/kit/fileAccess'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { buildXlsx, type ExportRow, XLSX_MEDIA_TYPE, type XlsxOptions } from './xlsx'

/**
 * The sheet's options lie beside its rows, so that saveWorkspaceXlsx can take them as the rest and
 * pass them on whole.
 */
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
  downloadFile(new Blob([buildXlsx(rows, sheetName, options)], { type: XLSX_MEDIA_TYPE }), fileName)
  return true
}

/**
 * Where downloads are not allowed this ends at once: no workbook is built and no message appears.
 * The toast is for an empty report only.
 */
export function saveWorkspaceXlsx({ fileName, rows, sheetName, ...options }: Workbook): void {
  if (mayDownload() && !downloadXlsx(fileName, rows, sheetName, options)) toast.info(t('organization.noData'))
}
