/**
 * A PDF in the fonts that readers bring along, for Western and East Asian text, and in one of its own for
 * other alphabets. Scripts whose letters join or move, and signs outside these fonts, are left out, and the
 * document says so.
 */
import type { Block } from './blocks'
import { type EmbeddedFont, openFont } from './embeddedFont'

/**
 * An A4 page in points. The margins leave 483 points for a line.
 */
const PAGE = { width: 595, height: 842, margin: 56 }
const LEADING = 1.5
/** The plain font's letters by their width, in thousandths of the type size. East Asian ones fill it. */
const LETTERS: Record<number, string> = {
  222: 'ijl’‘',
  278: ' !,./:;I[\\]ft',
  333: '()-`r“”',
  500: 'Jckxsvyz',
  611: 'FTZ',
  667: '&ABEKPSVXY',
  722: 'CDHNRUw',
  778: 'GOQ',
  833: 'Mm',
  944: 'W%',
  1000: '@—…',
}
/**
 * Turned around for lookup by letter: 'i' gives 0.222 of the type size.
 */
const LETTER_WIDTHS = new Map(
  Object.entries(LETTERS).flatMap(([width, letters]) =>
    Array.from(letters, (letter) => [letter, Number(width) / 1000] as const),
  ),
)
/**
 * The width of letters that the table leaves out, such as 'a'.
 */
const ORDINARY_WIDTH = 0.556
const BOLD_IS_WIDER = 1.08

const LOOKS: Record<Block['kind'], { size: number; above: number; isBold?: boolean }> = {
  title: { size: 18, above: 0, isBold: true },
  heading: { size: 13, above: 14, isBold: true },
  label: { size: 9, above: 10, isBold: true },
  text: { size: 11, above: 2 },
  item: { size: 11, above: 2 },
}

/**
 * The font is named but not embedded. Its encoding has to agree with the bytes that western()
 * writes.
 */
const westernFont = (name: string): string =>
  `<</Type/Font/Subtype/Type1/BaseFont/${name}/Encoding/WinAnsiEncoding>>`

/**
 * Not embedded either. No widths are listed, so readers assume the full type size for each
 * character, which is what widthOf counts.
 */
const asianFont = (name: string, characters: string, encoding: string): string =>
  `<</Type/Font/Subtype/Type0/BaseFont/${name}/Encoding/${encoding}-UTF16-H/DescendantFonts[` +
  `<</Type/Font/Subtype/CIDFontType0/BaseFont/${name}` +
  `/CIDSystemInfo<</Registry(Adobe)/Ordering(${characters})/Supplement 2>>` +
  `/FontDescriptor<</Type/FontDescriptor/FontName/${name}/Flags 6/FontBBox[0 -200 1000 900]` +
  '/ItalicAngle 0/Ascent 880/Descent -120/CapHeight 880/StemV 80>>>>]>>'

/**
 * The keys are also the font names used in the page contents.
 */
const READER_FONTS = {
  plain: westernFont('Helvetica'),
  bold: westernFont('Helvetica-Bold'),
  simplified: asianFont('STSong-Light', 'GB1', 'UniGB'),
  traditional: asianFont('MSung-Light', 'CNS1', 'UniCNS'),
  japanese: asianFont('HeiseiMin-W3', 'Japan1', 'UniJIS'),
  korean: asianFont('HYSMyeongJo-Medium', 'Korea1', 'UniKS'),
}

const OWN_FONTS = { wide: 'DejaVuSans', wideBold: 'DejaVuSans-Bold' }
type OwnFont = keyof typeof OWN_FONTS
const opened = new Map<OwnFont, EmbeddedFont>()
/**
 * Opens a font at its first use and keeps it for later documents, as reading and parsing the file
 * is slow.
 */
function ownFont(name: OwnFont): EmbeddedFont {
  const font = opened.get(name) ?? openFont(OWN_FONTS[name])
  opened.set(name, font)
  return font
}

const ASIAN =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Bopomofo}\u3000-\u303f\uff00-\uffef]/u
/** Letters that stand side by side as they are, from left to right. */
const ALPHABET =
  /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Armenian}\p{Script=Georgian}\p{Script=Common}]/u
const LEFT_OUT = '[…]'
const NOTE = `${LEFT_OUT} stands for text that this PDF cannot show. The DOCX and Markdown files have all of it.`

/** The Western encoding is Latin-1, with these from 0x80 on. A space stands for an unused code. */
const EXTRAS = '€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ'
/**
 * The spaces in EXTRAS hold places open so that an index gives a code; here they would be mere
 * duplicates.
 */
const EXTRA_SIGNS = EXTRAS.replaceAll(' ', '')
const WESTERN = ` -~\u00a0-\u00ff${EXTRA_SIGNS}`
/**
 * Tests single characters as well as whole strings, and an empty string passes.
 */
const IS_WESTERN = new RegExp(`^[${WESTERN}]*$`)
/** Words of East Asian text end anywhere. */
const WORDS = new RegExp(`[^\\s${ASIAN.source.slice(1, -1)}]{1,30} *|.`, 'gu')

/**
 * Node writes little-endian and PDF expects big-endian: 'A' becomes 0041.
 */
const utf16 = (text: string): string => Buffer.from(text, 'utf16le').swap16().toString('hex')
/**
 * The ellipsis is at index 5 of EXTRAS and so becomes 85; 'é' keeps its Latin-1 code, e9.
 */
const western = (text: string): string =>
  Buffer.from(
    Array.from(text, (one) => (EXTRA_SIGNS.includes(one) ? 0x80 + EXTRAS.indexOf(one) : one.charCodeAt(0))),
  ).toString('hex')

/**
 * Looks at the whole block, so that its lines do not change fonts. Hangul decides first, then a
 * Japanese tag or kana, then the language tag: 'zh-TW' gives traditional, and Han characters
 * without a tag give simplified.
 */
function asianFontOf({ text, lang = '' }: Block): keyof typeof READER_FONTS {
  if (/\p{Script=Hangul}/u.test(text)) return 'korean'
  if (lang.startsWith('ja') || /[\u3040-\u30ff]/.test(text)) return 'japanese'
  return /^zh-?(tw|hk|hant)/i.test(lang) ? 'traditional' : 'simplified'
}

/**
 * The font file is asked last, so purely Western or East Asian text does not cause it to be
 * opened.
 */
const canDraw = (character: string): boolean =>
  IS_WESTERN.test(character) ||
  ASIAN.test(character) ||
  (ALPHABET.test(character) && ownFont('wide').has(character))

/** Accents become one with their letters, and what can't be drawn becomes a sign that says so. */
function drawable(block: Block): Block {
  // Newlines are kept for drawPages to split at. A zero character marks what can't be drawn.
  const characters = Array.from(block.text.normalize('NFC'), (one) =>
    one === '\n' || canDraw(one) ? one : '\0',
  )
  // Marks with just spaces or punctuation between them become one sign. The match begins and ends
  // with a mark, so the comma and space in 'Good morning, ' before Thai words are kept.
  return { ...block, text: characters.join('').replace(/\0[\0\s\p{P}]*\0|\0/gu, LEFT_OUT) }
}

interface Run {
  text: string
  font: keyof typeof READER_FONTS | OwnFont
}

/** A block with letters of other alphabets is set in one font, East Asian text aside. */
function runsOf(line: string, block: Block): Run[] {
  const { isBold } = LOOKS[block.kind]
  const isWestern = IS_WESTERN.test(block.text.replace(new RegExp(`${ASIAN.source}|\n`, 'gu'), ''))
  const letters = isWestern ? (isBold ? 'bold' : 'plain') : isBold ? 'wideBold' : 'wide'
  const runs: Run[] = []
  for (const one of line) {
    const font = ASIAN.test(one) ? asianFontOf(block) : letters
    const last = runs.at(-1)
    if (last?.font === font) last.text += one
    else runs.push({ text: one, font })
  }
  return runs
}

const isOwn = (font: string): font is OwnFont => font in OWN_FONTS

/**
 * Measured in units of the type size. Reader fonts are estimated from the table, with an accented
 * letter as wide as its base: 'é' counts as 'e', 0.556. The embedded fonts are measured exactly.
 */
const widthOf = ({ text, font }: Run): number =>
  Array.from(text, (one) => {
    if (isOwn(font)) return ownFont(font).widthOf(one)
    if (ASIAN.test(one)) return 1
    const width = LETTER_WIDTHS.get(one.normalize('NFD')[0]!) ?? ORDINARY_WIDTH
    return font === 'bold' ? width * BOLD_IS_WIDER : width
  }).reduce((sum, width) => sum + width, 0)

/**
 * Fills lines greedily, with room in units of the type size. Spaces stay with the word before them
 * and count towards its width. An empty text still gives one line, so blank lines keep their
 * height.
 */
function wrap(text: string, block: Block, room: number): string[] {
  const lines = ['']
  let used = 0
  for (const word of text.match(WORDS) ?? []) {
    const width = runsOf(word, block)
      .map(widthOf)
      .reduce((sum, one) => sum + one, 0)
    if (used + width > room) {
      lines.push('')
      used = 0
    }
    lines[lines.length - 1] += word
    used += width
  }
  return lines
}

/**
 * One position is set for the whole line, and each run continues where the previous one ended.
 * ActualText holds the line once more in UTF-16, so that it can be copied or searched despite
 * changes of font.
 */
function drawLine(line: string, block: Block, y: number): string {
  const { size } = LOOKS[block.kind]
  const runs = runsOf(line, block).map(({ text, font }) => {
    const isWestern = font === 'plain' || font === 'bold'
    return `/${font} ${size} Tf <${isWestern ? western(text) : utf16(text)}> Tj`
  })
  return `/Span <</ActualText <feff${utf16(line)}>>> BDC BT ${PAGE.margin} ${y} Td ${runs.join(' ')} ET EMC\n`
}

const heightOf = ({ kind }: Block): number => LOOKS[kind].above + LOOKS[kind].size * LEADING

/** What has to stand below a line so that nothing that announces a text is left alone at the foot of a page. */
function followingHeight(blocks: readonly Block[], at: number): number {
  const next = blocks[at + 1]
  const isAnnouncing = ['title', 'heading', 'label'].includes(blocks[at]!.kind)
  return isAnnouncing && next ? heightOf(next) + followingHeight(blocks, at + 1) : 0
}

function drawPages(blocks: readonly Block[]): string[] {
  const pages = ['']
  // PDF counts y upwards from the foot of the page, so drawing starts at 786 and goes down.
  let y = PAGE.height - PAGE.margin
  for (const [at, block] of blocks.entries()) {
    const { size, above } = LOOKS[block.kind]
    // For text of size 11 this is 483 / 11, about 43.9 type sizes.
    const room = (PAGE.width - 2 * PAGE.margin) / size
    const text = block.kind === 'item' ? `• ${block.text}` : block.text
    const following = followingHeight(blocks, at)
    y -= above
    for (const line of text.split('\n').flatMap((one) => wrap(one, block, room))) {
      // Tested for each line, so a long block can run on over several pages. A new page starts at
      // the top margin, and the space above the block is not repeated there.
      if (y - size * LEADING - following < PAGE.margin) {
        pages.push('')
        y = PAGE.height - PAGE.margin
      }
      y -= size * LEADING
      pages[pages.length - 1] += drawLine(line, block, y)
    }
  }
  return pages
}

function withNote(blocks: readonly Block[]): Block[] {
  const drawn = blocks.map(drawable)
  // Compared with the composed form of the input, so joining an accent to its letter does not
  // count as a loss.
  const isComplete = drawn.every(({ text }, at) => text === blocks[at]!.text.normalize('NFC'))
  // The note goes below the first block, which in an exported record is the title.
  return isComplete ? drawn : [...drawn.slice(0, 1), { kind: 'text', text: NOTE }, ...drawn.slice(1)]
}

/**
 * Pages are drawn before the file is put together, because their contents show which embedded
 * fonts are needed.
 */
export function toPdf(given: readonly Block[]): Buffer {
  const blocks = withNote(given)
  const pages = drawPages(blocks)
  // Objects are numbered from 1: catalogue, page tree, fonts, then each page with its content.
  const fonts: string[] = []
  const names: string[] = []
  function addFont(name: string, objects: string[]): void {
    // Runs before the push, so the name points at the font's first object. The catalogue and page
    // tree are 1 and 2, and the reader fonts start at 3.
    names.push(`/${name} ${3 + fonts.length} 0 R`)
    fonts.push(...objects)
  }
  for (const [name, font] of Object.entries(READER_FONTS)) addFont(name, [font])
  // The bullet is added by hand because drawPages puts it before items, outside their text.
  const characters = new Set(blocks.flatMap(({ text }) => [...text, '•']))
  for (const name of Object.keys(OWN_FONTS).filter(isOwn)) {
    // The space after the name keeps 'wide' from matching 'wideBold'. A font that no page uses
    // adds nothing to the file.
    if (pages.some((page) => page.includes(`/${name} `)))
      addFont(name, ownFont(name).objects(3 + fonts.length, characters))
  }
  // Valid once the fonts are complete. With six reader fonts and one embedded font of four
  // objects, the first page is object 13 and its content 14.
  const pageNumber = (at: number): number => 3 + fonts.length + 2 * at
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, at) => `${pageNumber(at)} 0 R`).join(' ')}]` +
      `/MediaBox[0 0 ${PAGE.width} ${PAGE.height}]/Resources<</Font<<${names.join('')}>>>>>>`,
    ...fonts,
    ...pages.flatMap((content, at) => [
      `<</Type/Page/Parent 2 0 R/Contents ${pageNumber(at) + 1} 0 R>>`,
      `<</Length ${content.length}>>\nstream\n${content}\nendstream`,
    ]),
  ]
  // Offsets are counted in characters but must be bytes, so everything here has to stay within
  // Latin-1. The header is 9 characters long, which puts the first object at 0000000009.
  let file = '%PDF-1.7\n'
  let offsets = '0000000000 65535 f \n'
  for (const [at, object] of objects.entries()) {
    // A row of this table must be exactly 20 bytes, hence the padding and the space before the
    // newline.
    offsets += `${String(file.length).padStart(10, '0')} 00000 n \n`
    file += `${at + 1} 0 obj\n${object}\nendobj\n`
  }
  // Counts the free entry 0 as well. The file's length at this point is where the xref table will
  // begin.
  const size = objects.length + 1
  const trailer = `trailer\n<</Size ${size}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.from(`${file}xref\n0 ${size}\n${offsets}${trailer}`, 'latin1')
}
