/** A workbook of one sheet. Texts are written as inline strings, so none is ever taken for a formula. */
import { createStoredZip } from './zip'

/**
 * A finite number becomes a numeric cell and a string a text cell. null and undefined become an
 * empty text cell, while NaN and the infinities are written out as words.
 */
export type CellValue = number | string | null | undefined

/** The keys of the first row, in their order, are the sheet's columns. */
export type ExportRow = Record<string, CellValue>

export interface XlsxOptions {
  /**
   * Keys of the first row whose numbers show two decimals. The stored value keeps its full
   * precision.
   */
  twoDecimalColumns?: readonly string[]
}

/**
 * Namespace names, which readers compare letter by letter and do not fetch. Changing http to https
 * would make the elements unknown to them.
 */
const SCHEMAS = 'http://schemas.openxmlformats.org'
const RELATIONSHIPS = `${SCHEMAS}/officeDocument/2006/relationships`
const MAIN = `xmlns="${SCHEMAS}/spreadsheetml/2006/main"`
const MAIN_WITH_RELATIONSHIPS = `${MAIN} xmlns:r="${RELATIONSHIPS}"`
/**
 * The common stem of the file's own media type and of the types declared for its parts.
 */
const SPREADSHEET_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'
export const XLSX_MEDIA_TYPE = `${SPREADSHEET_TYPE}.sheet`

/** A large sheet as one text would be copied several times before it became bytes. */
const ROWS_AT_ONCE = 50

/** Markup, and all that XML forbids: one control character in a name would make the file unreadable. */
const SPECIAL = /[&<>"']|[^\t\n\r -\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu
/**
 * What SPECIAL matches but this table lacks is removed.
 */
const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
}

/**
 * One pass over the text, so a typed &amp; becomes &amp;amp; and reads back as typed. Whole
 * surrogate pairs count as one character and stay, while a lone half is dropped.
 */
const escapeXml = (text: string): string => text.replace(SPECIAL, (special) => ENTITIES[special] ?? '')

/** 1 is A, 27 is AA. */
const columnLetters = (number: number): string =>
  number > 0
    ? columnLetters(Math.floor((number - 1) / 26)) + String.fromCharCode(65 + ((number - 1) % 26))
    : ''

/**
 * Puts everything in as it stands, so callers escape their own values. The declaration must remain
 * the very first characters, since XML allows nothing before it.
 */
function part(root: string, attributes: string, children: string[]): string {
  const lines = children.map((child) => `  ${child}\n`).join('')
  return `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n<${root} ${attributes}>\n${lines}</${root}>`
}

/**
 * Ids follow the order of the arguments, from rId1. The workbook names its sheet by rId1, so the
 * worksheet has to come first in that list.
 */
const relationships = (...targets: [type: string, target: string][]): string =>
  part(
    'Relationships',
    `xmlns="${SCHEMAS}/package/2006/relationships"`,
    targets.map(
      ([type, target], at) =>
        `<Relationship Id="rId${at + 1}" Type="${RELATIONSHIPS}/${type}" Target="${target}"/>`,
    ),
  )

/**
 * A further part in the archive needs an Override here, or it counts as plain XML by its
 * extension.
 */
const contentTypes = (): string =>
  part('Types', `xmlns="${SCHEMAS}/package/2006/content-types"`, [
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
    '<Default Extension="xml" ContentType="application/xml"/>',
    `<Override PartName="/xl/workbook.xml" ContentType="${SPREADSHEET_TYPE}.sheet.main+xml"/>`,
    `<Override PartName="/xl/worksheets/sheet1.xml" ContentType="${SPREADSHEET_TYPE}.worksheet+xml"/>`,
    `<Override PartName="/xl/styles.xml" ContentType="${SPREADSHEET_TYPE}.styles+xml"/>`,
  ])

/**
 * A cell names its format by position in cellXfs: 0 is the plain one that applies without an `s`
 * attribute, and 1 is the format with two decimals. Further formats belong after these, or `s="1"`
 * would point to another.
 */
function styles(withTwoDecimals: boolean): string {
  const formats = ['<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>']
  // Number format 2 is built in and shows 0.00, so it needs no definition of its own.
  if (withTwoDecimals)
    formats.push('<xf numFmtId="2" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/>')
  return part('styleSheet', MAIN, [
    '<fonts count="1"><font><sz val="11"/><name val="Arial"/></font></fonts>',
    '<fills count="1"><fill><patternFill patternType="none"/></fill></fills>',
    '<borders count="1"><border/></borders>',
    '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
    `<cellXfs count="${formats.length}">${formats.join('')}</cellXfs>`,
    '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>',
  ])
}

function cell(reference: string, value: CellValue, style: string): string {
  // Number.isFinite converts nothing, so the string '007' goes on to be text and keeps its zeros.
  // Negative zero is written as 0, since that is its text form.
  if (Number.isFinite(value)) return `<c r="${reference}"${style}><v>${value}</v></c>`
  const text = escapeXml(String(value ?? ''))
  // Text carries no style, so a heading or an empty cell in a two-decimal column stays plain.
  return `<c r="${reference}" t="inlineStr"><is>${text ? `<t>${text}</t>` : '<t/>'}</is></c>`
}

const encode = (text: string): Uint8Array => new TextEncoder().encode(text)

/**
 * Adds up the lengths first, so the result is allocated once and each piece is copied once.
 */
function joinBytes(pieces: Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0))
  let at = 0
  for (const piece of pieces) {
    whole.set(piece, at)
    at += piece.length
  }
  return whole
}

/**
 * Builds the worksheet around its heading, cuts it before the closing tag of sheetData, and
 * encodes the data rows in batches between the two halves.
 */
function sheet(rows: readonly ExportRow[], twoDecimalColumns: readonly string[]): Uint8Array {
  // The first row settles the columns for the whole sheet: a later row's missing key gives an
  // empty cell, and a key that it has in addition is left out. With no rows there are no columns.
  const columns = Object.keys(rows[0] ?? {}).map((key, at) => ({
    key,
    letters: columnLetters(at + 1),
    style: twoDecimalColumns.includes(key) ? ' s="1"' : '',
  }))
  function line(row: ExportRow, number: string): string {
    let cells = ''
    // Goes by the columns and not by the row's own keys, so cells stay in ascending order whatever
    // order a row was built in.
    for (const { key, letters, style } of columns) cells += cell(letters + number, row[key], style)
    return `<row r="${number}">${cells}</row>`
  }

  // A row that maps each key to itself, so headings are escaped and written by the same code as
  // the data.
  const heading = line(Object.fromEntries(columns.map(({ key }) => [key, key])), '1')
  const frame = part('worksheet', MAIN_WITH_RELATIONSHIPS, [
    '<sheetViews><sheetView workbookViewId="0"/></sheetViews>',
    '<sheetFormatPr defaultRowHeight="18"/>',
    `<sheetData>${heading}</sheetData>`,
  ])
  // The first match is the real tag, because a heading that contained this text would have had its
  // < escaped.
  const rowsAt = frame.indexOf('</sheetData>')
  const pieces = [encode(frame.slice(0, rowsAt))]
  // The last batch may be shorter, as slice stops at the end. Without rows the loop is skipped and
  // the heading stands alone.
  for (let first = 0; first < rows.length; first += ROWS_AT_ONCE) {
    // Sheet rows count from 1 and the heading takes the first, hence the 2. The second batch
    // starts at index 50, which is row 52.
    const lines = rows.slice(first, first + ROWS_AT_ONCE).map((row, at) => line(row, String(first + at + 2)))
    pieces.push(encode(lines.join('')))
  }
  return joinBytes([...pieces, encode(frame.slice(rowsAt))])
}

/**
 * Creates the parts that refer to one another by path and id, and returns the finished archive as
 * bytes. Column keys and the sheet name may hold any text, since both are escaped on the way.
 */
export function buildXlsx(
  rows: readonly ExportRow[],
  sheetName = 'Sheet1',
  { twoDecimalColumns = [] }: XlsxOptions = {},
): Uint8Array<ArrayBuffer> {
  // The parts enter the archive in the order written here. The paths are also named in the content
  // types and relationships, so renaming one means changing it there too.
  const parts = {
    '[Content_Types].xml': contentTypes(),
    '_rels/.rels': relationships(['officeDocument', 'xl/workbook.xml']),
    'xl/workbook.xml': part('workbook', MAIN_WITH_RELATIONSHIPS, [
      `<sheets><sheet name="${escapeXml(sheetName)}" sheetId="1" r:id="rId1"/></sheets>`,
    ]),
    'xl/_rels/workbook.xml.rels': relationships(
      ['worksheet', 'worksheets/sheet1.xml'],
      ['styles', 'styles.xml'],
    ),
    'xl/styles.xml': styles(twoDecimalColumns.length > 0),
  }
  // The sheet is added apart from the others because it comes as bytes already, not as text to
  // encode.
  return createStoredZip([
    ...Object.entries(parts).map(([path, text]) => ({ path, content: encode(text) })),
    { path: 'xl/worksheets/sheet1.xml', content: sheet(rows, twoDecimalColumns) },
  ])
}
