/** Copying a transcript without the readings above its characters. */
import { PINYIN_ANNOTATION } from './ChinesePinyinText'

const BLOCKS = new Set('DIV P LI TR H1 H2 H3 H4 H5 H6'.split(' '))

/** A copy handler for areas that show pinyin. Text without readings is left to the browser. */
export function copyTextWithoutPinyin(event: ClipboardEvent): void {
  const selection = document.getSelection()
  if (event.defaultPrevented || !event.clipboardData || !selection || selection.isCollapsed) return
  const parts = Array.from({ length: selection.rangeCount }, (_, at) =>
    selection.getRangeAt(at).cloneContents(),
  )
  const annotations = parts.flatMap((part) => [...part.querySelectorAll(`[${PINYIN_ANNOTATION}]`)])
  if (annotations.length === 0) return
  for (const annotation of annotations) annotation.remove()
  event.clipboardData.setData('text/plain', parts.map(toPlainText).join('\n'))
  event.preventDefault()
}

function toPlainText(part: DocumentFragment): string {
  // To ask a growing text for its end takes minutes with a long meeting.
  const pieces: string[] = []
  let breakWanted = false
  const write = (piece: string): void => {
    if (!piece) return
    const before = pieces.at(-1)
    if (breakWanted && before && !before.endsWith('\n') && !piece.startsWith('\n')) pieces.push('\n')
    breakWanted = false
    pieces.push(piece)
  }
  const visit = (node: Node): void => {
    if (node instanceof Text) return write(node.data)
    if (node.nodeName === 'BR') return write('\n')
    const isBlock = BLOCKS.has(node.nodeName)
    if (isBlock) breakWanted = true
    node.childNodes.forEach(visit)
    if (isBlock) breakWanted = true
  }
  visit(part)
  return pieces.join('')
}
