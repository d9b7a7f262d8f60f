/** A PDF of one page: a heading and rows of label and value. It uses fonts that every reader brings. */

const LATIN_FONT = '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>'
const CHINESE_FONT = `<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UTF16-H
/DescendantFonts [<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /W [1 95 500]
/CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >> /FontDescriptor 5 0 R >>] >>`
const CHINESE_METRICS = `<< /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /ItalicAngle 0 /StemV 93
/FontBBox [-25 -254 1000 880] /Ascent 880 /Descent -120 /CapHeight 880 >>`

/** Written in hexadecimal, so that no character of the text means anything to the reader. */
function drawText(text: string, size: number, x: number, y: number): string {
  const isLatin = /^[ -~]*$/.test(text)
  // The encoding UniGB-UTF16-H reads big-endian pairs while Node writes little-endian ones, hence
  // the swap: A goes from 41 00 to 00 41.
  const bytes = isLatin ? Buffer.from(text) : Buffer.from(text, 'utf16le').swap16()
  return `BT /${isLatin ? 'Latin' : 'Chinese'} ${size} Tf ${x} ${y} Td <${bytes.toString('hex')}> Tj ET`
}

export function pdfFile(heading: string, rows: Record<string, string>): Buffer {
  // Rows step down by 24 points from 706, so the row of index 29 stands at 10 and one more would
  // fall below the page.
  const content = [
    drawText(heading, 22, 56, 770),
    drawText('A sample of the local service. Not valid for tax purposes.', 10, 56, 750),
    '0.5 w 56 734 m 539 734 l S',
    ...Object.entries(rows).flatMap(([label, value], index) => [
      drawText(label, 11, 56, 706 - index * 24),
      drawText(value, 11, 190, 706 - index * 24),
    ]),
  ].join('\n')
  // An object's number is its place in this list, counted from 1. References such as 5 0 R for the
  // metrics and 7 0 R for the Chinese font break when an entry moves.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /Latin 6 0 R /Chinese 7 0 R >> >> >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    CHINESE_METRICS,
    LATIN_FONT,
    CHINESE_FONT,
  ]
  let file = '%PDF-1.5\n'
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`
  for (const [index, object] of objects.entries()) {
    // The offset is taken before the object is appended. Lengths in characters serve as byte
    // offsets because the hexadecimal text keeps the file in ASCII. The space before the line
    // break fills the entry to its fixed 20 bytes.
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
  }
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.from(file + table + trailer)
}
