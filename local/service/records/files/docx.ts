/*
 * Builds a small Word document from blocks: XML parts packed into a zip archive. Two of the parts
 * are fixed and tell a reader what the archive holds and where its body is. The body is made by
 * turning each block into a paragraph, with its size and spacing looked up by kind and its
 * direction taken from its text. There is no style sheet, so the formatting is repeated in each
 * paragraph.
 */
import { type Block, isRightToLeft } from './blocks'
import { toZip } from './zip'

const XML = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
const SCHEMAS = 'http://schemas.openxmlformats.org'
export const DOCX_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'

const CONTENT_TYPES =
  `${XML}<Types xmlns="${SCHEMAS}/package/2006/content-types">` +
  '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
  `<Override PartName="/word/document.xml" ContentType="${DOCX_TYPE}.main+xml"/></Types>`

const RELATIONSHIPS =
  `${XML}<Relationships xmlns="${SCHEMAS}/package/2006/relationships">` +
  `<Relationship Id="rId1" Type="${SCHEMAS}/officeDocument/2006/relationships/officeDocument" ` +
  'Target="word/document.xml"/></Relationships>'

/** Sizes are in half points, the space above a block in twentieths of a point. */
const LOOKS: Record<Block['kind'], { size: number; above: number; isBold?: boolean }> = {
  title: { size: 36, above: 0, isBold: true },
  heading: { size: 26, above: 320, isBold: true },
  label: { size: 18, above: 240, isBold: true },
  text: { size: 22, above: 60 },
  item: { size: 22, above: 60 },
}

/** XML has no way to write control characters. */
const escapeXml = (text: string): string =>
  text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`).replace(/\p{Cc}/gu, ' ')

/** The scripts that are written from right to left have looks of their own, hence everything twice. */
function paragraph({ kind, text }: Block): string {
  const { size, above, isBold } = LOOKS[kind]
  // The first mark turns the paragraph around, the second its run of text; both are needed for
  // right-to-left text.
  const [direction, side] = isRightToLeft(text) ? ['<w:bidi/>', '<w:rtl/>'] : ['', '']
  const look = `${isBold ? '<w:b/><w:bCs/>' : ''}<w:sz w:val="${size}"/><w:szCs w:val="${size}"/>${side}`
  // Lines are split before they are escaped, since escapeXml would turn a newline into a space.
  // 'a\nb' thus becomes two text elements with a break between them. The bullet is an ordinary
  // character, as the document defines no lists.
  const lines = `${kind === 'item' ? '• ' : ''}${text}`
    .split('\n')
    .map((line) => `<w:t xml:space="preserve">${escapeXml(line)}</w:t>`)
    .join('<w:br/>')
  return (
    `<w:p><w:pPr>${direction}<w:spacing w:before="${above}"/></w:pPr>` +
    `<w:r><w:rPr>${look}</w:rPr>${lines}</w:r></w:p>`
  )
}

export const toDocx = (blocks: readonly Block[]): Buffer =>
  toZip({
    '[Content_Types].xml': CONTENT_TYPES,
    '_rels/.rels': RELATIONSHIPS,
    'word/document.xml':
      `${XML}<w:document xmlns:w="${SCHEMAS}/wordprocessingml/2006/main">` +
      `<w:body>${blocks.map(paragraph).join('')}</w:body></w:document>`,
  })
