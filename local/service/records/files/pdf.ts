/**
 * A PDF in the fonts that readers bring along: Western, Cyrillic and East Asian text is drawn. Every line
 * also carries its text as such, so that other scripts can at least be searched and copied.
 */
import type { Block } from './blocks'

const PAGE = { width: 595, height: 842, margin: 56 }
const LEADING = 1.5
/** Share of the type size that a Western letter is taken to be wide; others fill it. */
const LETTER_WIDTH = 0.56

const LOOKS: Record<Block['kind'], { size: number; above: number; isBold?: boolean }> = {
  title: { size: 18, above: 0, isBold: true },
  heading: { size: 13, above: 14, isBold: true },
  label: { size: 9, above: 10, isBold: true },
  text: { size: 11, above: 2 },
  item: { size: 11, above: 2 },
}

const westernFont = (name: string): string =>
  `<</Type/Font/Subtype/Type1/BaseFont/${name}/Encoding/WinAnsiEncoding>>`

const asianFont = (name: string, characters: string, encoding: string): string =>
  `<</Type/Font/Subtype/Type0/BaseFont/${name}/Encoding/${encoding}-UTF16-H/DescendantFonts[` +
  `<</Type/Font/Subtype/CIDFontType0/BaseFont/${name}` +
  `/CIDSystemInfo<</Registry(Adobe)/Ordering(${characters})/Supplement 2>>` +
  `/FontDescriptor<</Type/FontDescriptor/FontName/${name}/Flags 6/FontBBox[0 -200 1000 900]` +
  '/ItalicAngle 0/Ascent 880/Descent -120/CapHeight 880/StemV 80>>>>]>>'

const FONTS = {
  plain: westernFont('Helvetica'),
  bold: westernFont('Helvetica-Bold'),
  simplified: asianFont('STSong-Light', 'GB1', 'UniGB'),
  traditional: asianFont('MSung-Light', 'CNS1', 'UniCNS'),
  japanese: asianFont('HeiseiMin-W3', 'Japan1', 'UniJIS'),
  korean: asianFont('HYSMyeongJo-Medium', 'Korea1', 'UniKS'),
}

/** The Western encoding is Latin-1, with these from 0x80 on. A space stands for an unused code. */
const EXTRAS = '€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ'
const EXTRA_SIGNS = EXTRAS.replaceAll(' ', '')
const WESTERN = ` -~\u00a0-\u00ff${EXTRA_SIGNS}`
const IS_WESTERN = new RegExp(`^[${WESTERN}]`)
const RUNS = new RegExp(`[${WESTERN}]+|[^${WESTERN}]+`, 'g')
const WORDS = new RegExp(`[!-~\u00a1-\u052f${EXTRA_SIGNS}]{1,30} *|.`, 'gu')

const utf16 = (text: string): string => Buffer.from(text, 'utf16le').swap16().toString('hex')
const western = (text: string): string =>
  Buffer.from(
    Array.from(text, (one) => (EXTRA_SIGNS.includes(one) ? 0x80 + EXTRAS.indexOf(one) : one.charCodeAt(0))),
  ).toString('hex')

function asianFontOf({ text, lang = '' }: Block): keyof typeof FONTS {
  if (/\p{Script=Hangul}/u.test(text)) return 'korean'
  if (lang.startsWith('ja') || /[\u3040-\u30ff]/.test(text)) return 'japanese'
  return /^zh-?(tw|hk|hant)/i.test(lang) ? 'traditional' : 'simplified'
}

function wrap(text: string, room: number): string[] {
  const lines = ['']
  let used = 0
  for (const word of text.match(WORDS) ?? []) {
    const width = [...word].reduce((sum, one) => sum + (IS_WESTERN.test(one) ? LETTER_WIDTH : 1), 0)
    if (used + width > room) {
      lines.push('')
      used = 0
    }
    lines[lines.length - 1] += word
    used += width
  }
  return lines
}

function drawLine(line: string, block: Block, y: number): string {
  const { size, isBold } = LOOKS[block.kind]
  const runs = (line.match(RUNS) ?? []).map((run) =>
    IS_WESTERN.test(run)
      ? `/${isBold ? 'bold' : 'plain'} ${size} Tf <${western(run)}> Tj`
      : `/${asianFontOf(block)} ${size} Tf <${utf16(run)}> Tj`,
  )
  return `/Span <</ActualText <feff${utf16(line)}>>> BDC BT ${PAGE.margin} ${y} Td ${runs.join(' ')} ET EMC\n`
}

function drawPages(blocks: readonly Block[]): string[] {
  const pages = ['']
  let y = PAGE.height - PAGE.margin
  for (const block of blocks) {
    const { size, above } = LOOKS[block.kind]
    const room = (PAGE.width - 2 * PAGE.margin) / size
    const text = block.kind === 'item' ? `• ${block.text}` : block.text
    y -= above
    for (const line of text.split('\n').flatMap((one) => wrap(one, room))) {
      if (y - size * LEADING < PAGE.margin) {
        pages.push('')
        y = PAGE.height - PAGE.margin
      }
      y -= size * LEADING
      pages[pages.length - 1] += drawLine(line, block, y)
    }
  }
  return pages
}

export function toPdf(blocks: readonly Block[]): Buffer {
  const pages = drawPages(blocks)
  const fonts = Object.entries(FONTS)
  // Objects are numbered from 1: catalogue, page tree, fonts, then each page with its content.
  const pageNumber = (at: number): number => 3 + fonts.length + 2 * at
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, at) => `${pageNumber(at)} 0 R`).join(' ')}]` +
      `/MediaBox[0 0 ${PAGE.width} ${PAGE.height}]` +
      `/Resources<</Font<<${fonts.map(([name], at) => `/${name} ${3 + at} 0 R`).join('')}>>>>>>`,
    ...fonts.map(([, font]) => font),
    ...pages.flatMap((content, at) => [
      `<</Type/Page/Parent 2 0 R/Contents ${pageNumber(at) + 1} 0 R>>`,
      `<</Length ${content.length}>>\nstream\n${content}\nendstream`,
    ]),
  ]
  let file = '%PDF-1.7\n'
  let offsets = '0000000000 65535 f \n'
  for (const [at, object] of objects.entries()) {
    offsets += `${String(file.length).padStart(10, '0')} 00000 n \n`
    file += `${at + 1} 0 obj\n${object}\nendobj\n`
  }
  const size = objects.length + 1
  const trailer = `trailer\n<</Size ${size}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.from(`${file}xref\n0 ${size}\n${offsets}${trailer}`)
}
