/*
 * Holds the state of one table's column resizing and turns pointer, key and size events into
 * widths. A change goes from a grasp of the table through the sharing rule to apply, which
 * remembers and draws the result, and is then announced on the grips. Storage is written when a
 * drag ends, after an arrow key and on a reset. Nothing can be resized before sync, which sets the
 * key, adds the grips and starts watching the head.
 */
import {
  addGrips,
  announceWidths,
  drawWidths,
  type Grasp,
  graspAt,
  headerCells,
  removeResizing,
} from './table'
import { columnWidthsKey, loadStoredColumnWidths, resizeColumn, storeColumnWidths } from './widths'

const STEP_PX = 8
const LARGE_STEP_PX = 32
const ARROW_SIGNS: Partial<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 }

export interface ColumnResizeController {
  sync(binding: { value?: readonly number[] | undefined; arg?: string | undefined }): void
  destroy(): void
}

/** Lets the grips of one table be dragged and moved by keys. A drag measures once and stores once. */
export function createResizableColumns(table: HTMLTableElement): ColumnResizeController {
  const listening = new AbortController()
  const headSize = new ResizeObserver(checkVisibility)
  let minimums: readonly number[] = []
  let storageKey = ''
  let custom: number[] | undefined
  let isActive = false
  // Keeps the widths measured at the press, and in before the custom widths to return to if the
  // drag is given up.
  let drag: (Grasp & { pointerId: number; startX: number; before: number[] | undefined }) | undefined

  // Widths are remembered even while the table is hidden, and drawn once it shows again.
  function apply(widths: number[] | undefined): void {
    custom = widths
    drawWidths(table, isActive ? widths : undefined)
  }
  function announce(widths?: number[]): void {
    if (isActive) announceWidths(table, widths)
  }
  // The change counts from the grasp's widths, not from the last move, so repeated moves of one
  // drag don't add up. From right to left, 30 px to the right become -30.
  function resize(grasp: Grasp, change: number): void {
    apply(resizeColumn(grasp, change * grasp.direction, minimums))
    announce(custom)
  }
  function reset(): void {
    apply(undefined)
    storeColumnWidths(storageKey, undefined)
    announce()
  }

  function startDrag(event: PointerEvent): void {
    // A second pointer, another button or a press outside a grip starts nothing.
    const grasp = isActive && !drag && event.isPrimary && event.button === 0 && graspAt(table, event.target)
    if (!grasp) return
    event.preventDefault()
    drag = { ...grasp, pointerId: event.pointerId, startX: event.clientX, before: custom }
    grasp.grip.focus({ preventScroll: true })
    grasp.grip.setPointerCapture(event.pointerId)
    grasp.grip.toggleAttribute('data-active', true)
    table.toggleAttribute('data-dragging-column', true)
  }
  function endDrag(outcome: 'store' | 'restore'): void {
    if (!drag) return
    const { grip, pointerId, before } = drag
    // Cleared before the capture is released, so that the resulting lostpointercapture finds no
    // drag and can't restore the old widths over the stored ones.
    drag = undefined
    table.removeAttribute('data-dragging-column')
    grip.removeAttribute('data-active')
    if (grip.hasPointerCapture(pointerId)) grip.releasePointerCapture(pointerId)
    if (outcome === 'store') storeColumnWidths(storageKey, custom)
    else apply(before)
    announce()
  }
  function onKey(event: KeyboardEvent): void {
    const grasp = isActive && graspAt(table, event.target)
    if (!grasp) return
    const sign = ARROW_SIGNS[event.key]
    if (event.key === 'Escape' && drag) endDrag('restore')
    else if (event.key === 'Home') reset()
    else if (sign) {
      resize(grasp, sign * (event.shiftKey ? LARGE_STEP_PX : STEP_PX))
      storeColumnWidths(storageKey, custom)
    } else return
    // Reached only by keys that did something. Escape without a drag returns above and stays free
    // for others, such as a dialog around the table.
    event.preventDefault()
    event.stopPropagation()
  }
  function checkVisibility(): void {
    const { width = 0, height = 0 } = table.tHead?.getBoundingClientRect() ?? {}
    const isVisible = width > 1 && height > 1
    if (isVisible !== isActive) {
      // Must come before isActive changes and custom is drawn again, so that an unfinished drag is
      // undone first.
      if (!isVisible) endDrag('restore')
      isActive = isVisible
      table.toggleAttribute('data-org-resizable', isActive)
      apply(custom)
    }
    announce()
  }

  const on = <K extends keyof HTMLElementEventMap>(
    type: K,
    listener: (event: HTMLElementEventMap[K]) => unknown,
  ): void => table.addEventListener(type, listener, { signal: listening.signal })
  on('pointerdown', startDrag)
  on(
    'pointermove',
    ({ pointerId, clientX }) => drag?.pointerId === pointerId && resize(drag, clientX - drag.startX),
  )
  on('pointerup', ({ pointerId }) => drag?.pointerId === pointerId && endDrag('store'))
  for (const type of ['pointercancel', 'lostpointercapture'] as const) {
    on(type, ({ pointerId }) => drag?.pointerId === pointerId && endDrag('restore'))
  }
  on('dblclick', ({ target }) => graspAt(table, target) && reset())
  on('keydown', onKey)

  return {
    sync({ value = [], arg = '' }) {
      minimums = value
      const count = headerCells(table).length
      const key = columnWidthsKey(arg, count)
      // The key changes with the table's name or its number of columns. A running drag is undone
      // under the old key before the widths of the new one are loaded.
      if (key !== storageKey) {
        endDrag('restore')
        storageKey = key
        custom = loadStoredColumnWidths(key, count)
      }
      addGrips(table)
      apply(custom)
      if (table.tHead) headSize.observe(table.tHead)
      // The observer reports later, so the first check is made by hand.
      checkVisibility()
    },
    destroy() {
      headSize.disconnect()
      listening.abort()
      endDrag('restore')
      // Comes last, because ending a drag draws the earlier widths once more.
      removeResizing(table)
    },
  }
}
