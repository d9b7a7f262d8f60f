/**
 * Which rows of a long list are drawn: those in and near the view, the one with the focus, and the two in
 * which a selection starts and ends. The others are empty space of the height that they had, or are guessed
 * to have.
 */
import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, onMounted, onScopeDispose, type Ref, shallowRef, watch } from 'vue'

const ESTIMATED_ROW_PX = 100
const OVERSCAN_PX = 300
const FIRST_ROWS = 10
/** Drawing rows corrects their heights, which may bring further rows into view. */
const MAX_PASSES = 4

interface RowLayout {
  rows: { index: number; spaceAbovePx: number }[]
  spaceBelowPx: number
}

function indexOfRow(node: Node | null | undefined, view: HTMLElement): number {
  const row = (node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>('[data-row]')
  return row && view.contains(row) ? Number(row.dataset.row) : NaN
}

/** Rows carry their index as `data-row`. */
export function useVisibleRows(
  view: Readonly<Ref<HTMLElement | null>>,
  list: Readonly<Ref<HTMLElement | null>>,
  count: () => number,
) {
  const heights: number[] = []
  let revealed = NaN
  let frame = 0

  function layOut(isDrawn: (index: number, top: number, bottom: number) => boolean): RowLayout {
    const rows: RowLayout['rows'] = []
    let top = 0
    let space = 0
    const end = count()
    // Reading beyond an array's end is many times slower, and this runs at every scroll.
    while (heights.length < end) heights.push(ESTIMATED_ROW_PX)
    for (let index = 0; index < end; index++) {
      const height = heights[index]!
      if (isDrawn(index, top, (top += height))) {
        rows.push({ index, spaceAbovePx: space })
        space = 0
      } else space += height
    }
    return { rows, spaceBelowPx: space }
  }

  const layout = shallowRef(layOut((index) => index < FIRST_ROWS))

  function layOutFor(element: HTMLElement): RowLayout {
    const from = element.scrollTop - OVERSCAN_PX
    const to = element.scrollTop + element.clientHeight + OVERSCAN_PX
    const focused = indexOfRow(document.activeElement, element)
    const selection = document.getSelection()
    const ends = [selection?.anchorNode, selection?.focusNode].map((node) => indexOfRow(node, element))
    return layOut(
      (index, top, bottom) =>
        (bottom >= from && top <= to) ||
        // With its neighbours, which the Tab key goes to.
        Math.abs(index - focused) <= 1 ||
        index === revealed ||
        ends.includes(index),
    )
  }

  /** Takes the heights of the drawn rows, and finds the first one in view. */
  function measure(element: HTMLElement): { row: Element; top: number } | undefined {
    const visible = element.getBoundingClientRect()
    let anchor
    for (const row of element.querySelectorAll<HTMLElement>('[data-row]')) {
      const { top, bottom, height } = row.getBoundingClientRect()
      heights[Number(row.dataset.row)] = height
      if (bottom > visible.top && top < visible.bottom) anchor ??= { row, top }
    }
    return anchor
  }

  async function draw(element: HTMLElement): Promise<void> {
    for (let pass = 0; pass < MAX_PASSES && element.clientHeight > 0; pass++) {
      const anchor = measure(element)
      const next = layOutFor(element)
      if (JSON.stringify(next) === JSON.stringify(layout.value)) return
      const { scrollTop, scrollHeight, clientHeight } = element
      layout.value = next
      await nextTick()
      // Some browsers do not keep the reader's place when rows above turn out higher or lower.
      const shift = anchor?.row.isConnected ? anchor.row.getBoundingClientRect().top - anchor.top : 0
      if (scrollTop > 0 && scrollTop + clientHeight >= scrollHeight - 1)
        element.scrollTop = element.scrollHeight
      else if (Math.abs(shift) >= 1) element.scrollTop += shift
    }
  }

  let drawing = Promise.resolve()
  const update = (): Promise<void> =>
    (drawing = drawing.then(() => (view.value ? draw(view.value) : undefined)))

  onMounted(update)
  useEventListener(view, ['scroll', 'pointerup'], update, { passive: true })
  // Not from inside the observer: the change of size that follows would be reported as a loop.
  useResizeObserver([view, list], () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(update)
  })
  onScopeDispose(() => cancelAnimationFrame(frame))
  watch(count, () => {
    const drawn = new Set(layout.value.rows.map(({ index }) => index))
    layout.value = layOut((index) => drawn.has(index))
    void nextTick(update)
  })

  /** Draws a row wherever it is, so that it can be scrolled to. */
  async function reveal(index: number): Promise<void> {
    revealed = index
    await update()
  }

  return { layout, reveal }
}
