/*
 * Checks the PDF and DOCX writers by reading their output back instead of comparing whole files.
 * The PDF's text is collected from its drawing commands together with the font of each run, and
 * the DOCX's paragraphs are inflated from the archive. The cases cover the choice of font, the
 * note about text that was left out, writing direction, and how lines and pages are filled.
 */
import { inflateRawSync } from 'node:zlib'
import { expect, it } from 'vitest'
import { toDocx } from './docx'
import { toPdf } from './pdf'

const blocks = (text: string) => [
  { kind: 'title' as const, text: 'Meeting' },
  { kind: 'text' as const, text },
]

/** What the page draws, as runs of its fonts. */
function drawnBy(pdf: Buffer): [font: string, text: string][] {
  // Works because page contents are written uncompressed, with their text in hex.
  const runs = pdf.toString('latin1').matchAll(/\/(\w+) \d+ Tf <(\w+)> Tj/g)
  return Array.from(runs, ([, font, hex]) => {
    const bytes = Buffer.from(hex!, 'hex')
    // The Western fonts use one byte per character. The others use big-endian UTF-16, which is
    // swapped because Node decodes little-endian.
    const isWestern = font === 'plain' || font === 'bold'
    return [font!, isWestern ? bytes.toString('latin1') : bytes.swap16().toString('utf16le')]
  })
}

it.each([
  ['Western', 'Café, déjà vu', 'plain', 'Café, déjà vu'],
  ['Polish', 'Zażółć gęślą jaźń', 'wide', 'Zażółć gęślą jaźń'],
  ['Vietnamese in parts', 'cảm ơn'.normalize('NFD'), 'wide', 'cảm ơn'],
  ['Chinese', '感谢大家', 'simplified', '感谢大家'],
])('draws %s text', (_, text, font, drawn) => {
  expect(drawnBy(toPdf(blocks(text)))).toEqual([
    ['bold', 'Meeting'],
    [font, drawn],
  ])
})

it.each([
  ['Thai', 'Good morning, สวัสดี ตอนเช้า', 'Good morning, '],
  ['Arabic', 'صباح الخير', ''],
  ['an emoji', 'Great 👍🏽', 'Great '],
])('says that it leaves out %s', (_, text, before) => {
  // The first run is the title, and the note comes right after it. Both Thai words and the space
  // between them shrink to one sign, whose ellipsis is byte 0x85 in the Western encoding.
  const runs = drawnBy(toPdf(blocks(text)))
  expect(runs[1]![1]).toMatch(/stands for text that this PDF cannot show/)
  expect(runs.at(-1)).toEqual(['plain', `${before}[\x85]`])
})

it('sets Arabic from right to left in a DOCX, and the rest from left to right', () => {
  const docx = toDocx(blocks('«صباح الخير»'))
  // The compressed data is expected right after the first mention of the part's name, in its local
  // header. An extra field in that header would break this.
  const start = docx.indexOf('word/document.xml') + 'word/document.xml'.length
  const paragraphs = String(inflateRawSync(docx.subarray(start))).match(/<w:p>.*?<\/w:p>/g)!
  expect(paragraphs.map((one) => [one.includes('<w:bidi/>'), one.includes('<w:rtl/>')])).toEqual([
    [false, false],
    [true, true],
  ])
})

it('fills the width of a PDF’s page, and leaves no heading alone at its foot', () => {
  // Texts of one to five sentences make page breaks fall at different places among the labels.
  const texts = Array.from({ length: 60 }, (_, at) => [
    { kind: 'label' as const, text: `Speaker ${at}` },
    {
      kind: 'text' as const,
      text: 'The crew has confirmed that it can be on site next Wednesday. '.repeat(1 + (at % 5)),
    },
  ]).flat()
  // Western text embeds no font, so the streams in the file are the pages and each piece holds one
  // of them. The tail after the last is dropped.
  const pages = toPdf(texts).toString('latin1').split('endstream').slice(0, -1)
  expect(pages.length).toBeGreaterThan(3)
  const lines = pages.flatMap((page) => drawnBy(Buffer.from(page, 'latin1')).map(([, text]) => text))
  expect(Math.max(...lines.map((line) => line.length))).toBeGreaterThan(90)
  // Labels are bold, so a page whose last run is plain ends with text and not with a lonely label.
  for (const page of pages) expect(drawnBy(Buffer.from(page, 'latin1')).at(-1)![0]).toBe('plain')
})
