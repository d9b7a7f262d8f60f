/** Writing the largest of the exports, beside a common workbook library. */
import ExcelJS from 'exceljs'
import { buildXlsx, type ExportRow } from '../xlsx'

const ROWS = 50_000
const TEXT_COLUMNS = 7
const COLUMNS = 18

/**
 * Values follow from the row's index alone, so each run writes the same sheet.
 */
function usageRow(at: number): ExportRow {
  // Seven columns of text, then eleven of numbers. Row 1 has member3 in column 2, as 1 * 3 % 997 =
  // 3; row 7200 has 14 in column 7, as 7200 * 7 / 3600 = 14.
  const valueOf = (column: number) =>
    column < TEXT_COLUMNS ? `member${(at * (column + 1)) % 997}@example.com` : (at * column) / 3600
  return Object.fromEntries(
    Array.from({ length: COLUMNS }, (_, column) => [`column_${column}`, valueOf(column)]),
  )
}

/** Like ours, it compresses nothing. */
async function writeWithLibrary(rows: ExportRow[]): Promise<void> {
  const workbook = new ExcelJS.Workbook()
  const sheet = workbook.addWorksheet('usage')
  sheet.columns = Object.keys(rows[0]!).map((key) => ({ key, header: key }))
  sheet.addRows(rows)
  await workbook.xlsx.writeBuffer({ zip: { compression: 'STORE' } })
}

export async function runWorkbookBench(): Promise<{ ours: number; library: number }> {
  const rows = Array.from({ length: ROWS }, (_, at) => usageRow(at))
  // The rows exist before the clock starts, so both figures, in milliseconds, cover the writing
  // alone.
  const start = performance.now()
  buildXlsx(rows, 'usage')
  const between = performance.now()
  await writeWithLibrary(rows)
  return { ours: between - start, library: performance.now() - between }
}
