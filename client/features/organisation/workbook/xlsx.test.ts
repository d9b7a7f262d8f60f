// @vitest-environment node
import { crc32 } from 'node:zlib'
import ExcelJS from 'exceljs'
import { expect, it } from 'vitest'
import { buildXlsx } from './xlsx'

/**
 * Reads the file back with another library, so a mistake in the writer cannot cancel itself out.
 */
async function read(...given: Parameters<typeof buildXlsx>) {
  const workbook = await new ExcelJS.Workbook().xlsx.load(buildXlsx(...given).buffer)
  return workbook.worksheets[0]!
}

// Text stays text even when it looks like a formula or a number. The string with forbidden
// characters loses six of them, two being halves of surrogate pairs, and keeps abcd. NaN has no
// numeric form in a cell and arrives as text.
it.each([
  ['a formula', '=HYPERLINK("http://a.example")', '=HYPERLINK("http://a.example")'],
  ['markup', `</t><f>1</f> & 'b' &amp;`, `</t><f>1</f> & 'b' &amp;`],
  ['what XML forbids', 'a\0b\v\u001B\uFFFEc\uD800d\uDC00', 'abcd'],
  ['other scripts', '𠮷田 遥\tمرحبا', '𠮷田 遥\tمرحبا'],
  ['digits', '007', '007'],
  ['a number', -12.5, -12.5],
  ['a tiny number', 1e-7, 1e-7],
  ['negative zero', -0, 0],
  ['what is no number', Number.NaN, 'NaN'],
])('keeps %s readable, and as what it is', async (_name, value, expected) => {
  // Row 1 holds the heading, so the value is in A2.
  expect((await read([{ value }], 'R&D')).getCell('A2').value).toBe(expected)
})

it("takes the first row's columns, however many, and formats only the ones named", async () => {
  // 26 columns have one letter and 676 have two, so column 703 is the first with three, AAA.
  const first = Object.fromEntries(
    Array.from({ length: 703 }, (_, at) => [`c${at + 1}`, at === 0 ? null : at + 1]),
  )
  // The second row lacks most columns, which stay empty, and its `extra` is dropped because the
  // first row has no such key.
  const sheet = await read([first, { c1: 1.5, c2: 3, extra: 9 }], 'R&D', { twoDecimalColumns: ['c1'] })
  expect([sheet.name, sheet.columnCount]).toEqual(['R&D', 703])
  expect(['A1', 'Z2', 'AB2', 'AAA2', 'A3'].map((at) => sheet.getCell(at).value)).toEqual([
    'c1',
    26,
    28,
    703,
    1.5,
  ])
  expect(['A3', 'B3'].map((at) => sheet.getCell(at).numFmt)).toEqual(['0.00', undefined])
})

it('stores its parts in order, each with a checksum that a strict reader accepts', () => {
  const archive = Buffer.from(buildXlsx([{ a: 'é' }]))
  const sizes: [string, number][] = []
  // Walks the local file headers from the start, and stops at the first record with another
  // signature.
  for (let at = 0; archive.readUInt32LE(at) === 0x04_03_4b_50;) {
    // A header has 30 fixed bytes, then the name. The content is expected right after it, with no
    // extra field between.
    const [size, start] = [archive.readUInt32LE(at + 18), at + 30 + archive.readUInt16LE(at + 26)]
    expect(archive.readUInt32LE(at + 14)).toBe(crc32(archive.subarray(start, start + size)))
    sizes.push([archive.toString('utf8', at + 30, start), size])
    at = start + size
  }
  // Sizes are in bytes, so an edit to the text of a fixed part must be matched here. The sheet's
  // own size is left open.
  expect(sizes).toEqual([
    ['[Content_Types].xml', 696],
    ['_rels/.rels', 300],
    ['xl/workbook.xml', 288],
    ['xl/_rels/workbook.xml.rels', 431],
    ['xl/styles.xml', 613],
    ['xl/worksheets/sheet1.xml', expect.any(Number)],
  ])
})
