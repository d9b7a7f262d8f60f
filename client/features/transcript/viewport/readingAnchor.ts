/**
 * Remembers what a reader sees at the top of the view, down to the character, and tells how far it has
 * moved since. Text can grow in front of it, inside its own paragraph too, and paragraphs can be grouped
 * anew around it: the sentence stays the same one.
 */

/** Marks the elements that hold one text each. The name is unique and ends with the sentence's key. */
const ANCHOR_ATTRIBUTE = 'data-anchor'

interface TextAnchor {
  readonly name: string
  /** The text up to the first character in view. While it stands, that character is the fixed point. */
  readonly before: string
  readonly top: number
  /** Else the start of the text is, which the speaker's corrections don't reach. */
  readonly start: number
}

export interface ReadingAnchor {
  readonly paragraphId: string
  /** From the top of the view, negative above it. */
  readonly rowTop: number
  readonly text: TextAnchor | null
}

interface Span {
  readonly top: number
  readonly bottom: number
}

/** As a panel is for the person on the other side of the table. */
export function isUpsideDown(view: HTMLElement): boolean {
  const first = view.firstElementChild!.getBoundingClientRect()
  const last = view.lastElementChild!.getBoundingClientRect()
  return first.top > last.top
}

/** Distances from the view's own top, also where the panel is turned upside down. */
function createRuler(view: HTMLElement): (rect: DOMRect) => Span {
  const box = view.getBoundingClientRect()
  return isUpsideDown(view)
    ? (rect) => ({ top: box.bottom - rect.bottom, bottom: box.bottom - rect.top })
    : (rect) => ({ top: rect.top - box.top, bottom: rect.bottom - box.top })
}

export const rowsOf = (view: HTMLElement): HTMLElement[] =>
  Array.from(view.children as HTMLCollectionOf<HTMLElement>).filter((child) => child.dataset.paragraphId)

/** The text's own nodes. Readings above characters are not part of it. */
function textNodes(mark: Element): Text[] {
  const walker = document.createTreeWalker(mark, NodeFilter.SHOW_TEXT)
  const nodes: Text[] = []
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    if (node.parentElement?.nodeName !== 'RT') nodes.push(node)
  }
  return nodes
}

/** The box of a character, or of the next one that has a box: spaces at a line's end have none. */
function characterBox(nodes: readonly Text[], offset: number): DOMRect | undefined {
  const range = document.createRange()
  let skipped = 0
  for (const node of nodes) {
    for (let at = Math.max(0, offset - skipped); at < node.length; at++) {
      range.setStart(node, at)
      range.setEnd(node, at + 1)
      const box = range.getClientRects()[0]
      if (box) return box
    }
    skipped += node.length
  }
  return undefined
}

/** The texts of a row that can be read, each from its first line of which at least half can be seen. */
function* textsInView(
  row: HTMLElement,
  measure: (rect: DOMRect) => Span,
  end: number,
): Generator<TextAnchor> {
  for (const mark of row.querySelectorAll(`[${ANCHOR_ATTRIBUTE}]`)) {
    const nodes = textNodes(mark)
    const firstBox = characterBox(nodes, 0)
    if (!firstBox) continue
    const isInView = (box: DOMRect): boolean => measure(box).bottom > firstBox.height / 2
    if (!isInView(mark.getBoundingClientRect())) continue
    const start = measure(firstBox).top
    if (start >= end) return
    const text = nodes.map((node) => node.data).join('')
    let low = 0
    let high = isInView(firstBox) ? 0 : text.length - 1
    while (low < high) {
      const middle = (low + high) >> 1
      if (isInView(characterBox(nodes, middle) ?? firstBox)) high = middle
      else low = middle + 1
    }
    // A space at the end of a line has no place of its own: the next word counts.
    while (low < text.length && text[low]!.trim() === '') low++
    if (low === text.length) continue
    const { top } = measure(characterBox(nodes, low) ?? firstBox)
    yield { name: mark.getAttribute(ANCHOR_ATTRIBUTE)!, before: text.slice(0, low), top, start }
  }
}

/**
 * What can be read, from the top down; rows without text come last. The first one is the reader's place,
 * the others are needed only when it goes away. None while no row is in view, as after a jump to a part
 * that isn't drawn yet.
 */
export function* anchorsInView(view: HTMLElement): Generator<ReadingAnchor> {
  const measure = createRuler(view)
  const bare: ReadingAnchor[] = []
  for (const row of rowsOf(view)) {
    const { top: rowTop, bottom } = measure(row.getBoundingClientRect())
    if (bottom <= 0) continue
    if (rowTop >= view.clientHeight) break
    const place = { paragraphId: row.dataset.paragraphId!, rowTop }
    for (const text of textsInView(row, measure, view.clientHeight)) yield { ...place, text }
    bare.push({ ...place, text: null })
  }
  yield* bare
}

/**
 * How far down the first place that still exists has moved in the view, and that place with the paragraph
 * that holds it now.
 */
export function findAnchor(
  view: HTMLElement,
  anchors: Iterable<ReadingAnchor>,
): { drift: number; anchor: ReadingAnchor } | null {
  const measure = createRuler(view)
  for (const { paragraphId, rowTop, text } of anchors) {
    const mark = text && view.querySelector(`[${ANCHOR_ATTRIBUTE}="${CSS.escape(text.name)}"]`)
    const row = text
      ? mark?.closest<HTMLElement>('[data-paragraph-id]')
      : rowsOf(view).find((one) => one.dataset.paragraphId === paragraphId)
    if (!row) continue
    const { top } = measure(row.getBoundingClientRect())
    const drift = mark ? measureText(mark, text, measure) : top - rowTop
    if (drift === undefined) continue
    return { drift, anchor: { paragraphId: row.dataset.paragraphId!, rowTop: top - drift, text } }
  }
  return null
}

function measureText(
  mark: Element,
  anchor: TextAnchor,
  measure: (rect: DOMRect) => Span,
): number | undefined {
  const nodes = textNodes(mark)
  const text = nodes.map((node) => node.data).join('')
  const stands = text.startsWith(anchor.before)
  const box = characterBox(nodes, stands ? anchor.before.length : 0)
  return box && measure(box).top - (stands ? anchor.top : anchor.start)
}

/** The same place after the view has moved over the text. */
export function moveAnchor({ paragraphId, rowTop, text }: ReadingAnchor, distance: number): ReadingAnchor {
  return {
    paragraphId,
    rowTop: rowTop + distance,
    text: text && { ...text, top: text.top + distance, start: text.start + distance },
  }
}
