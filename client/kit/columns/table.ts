/** What the resizing of columns reads from a table and writes into it. */
import { t } from '@/locales'
import { type ResizeStart, sum } from './widths'

const GRIP_CLASS = 'org-column-grip'

/**
 * Only the first row of the head counts, and a table without a head gives an empty list.
 */
export const headerCells = (table: HTMLTableElement): HTMLElement[] => [
  ...(table.tHead?.rows[0]?.cells ?? []),
]
/**
 * Direct children only, so the columns of a table nested in a cell are left out.
 */
const columns = (table: HTMLTableElement): HTMLElement[] => [
  ...table.querySelectorAll<HTMLElement>(':scope > colgroup > col'),
]
const gripOf = (cell: Element): HTMLElement | null => cell.querySelector(`:scope > .${GRIP_CLASS}`)
/**
 * These widths can be fractions of a pixel, unlike offsetWidth.
 */
const measure = (table: HTMLTableElement): number[] =>
  headerCells(table).map((cell) => cell.getBoundingClientRect().width)

export interface Grasp extends ResizeStart {
  grip: HTMLElement
  /** -1 in a table that runs from right to left. */
  direction: number
}

/** The table as it is now, when the target is one of its grips. */
export function graspAt(table: HTMLTableElement, target: EventTarget | null): Grasp | undefined {
  // The target has to be the grip itself; a press on the rest of the header cell gives -1.
  const column = headerCells(table).findIndex((cell) => gripOf(cell) === target)
  if (column < 0 || !(target instanceof HTMLElement) || !table.parentElement) return undefined
  // clientWidth includes the padding, which the table can't fill: 632 px with 16 on either side
  // leave 600.
  const { paddingLeft, paddingRight } = getComputedStyle(table.parentElement)
  return {
    grip: target,
    column,
    widths: measure(table),
    available: table.parentElement.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight),
    direction: getComputedStyle(table).direction === 'rtl' ? -1 : 1,
  }
}

/**
 * Can run on each update, since a cell that has its grip keeps it and only gets fresh texts.
 */
export function addGrips(table: HTMLTableElement): void {
  const hint = t('organization.resizeColumnHint')
  for (const cell of headerCells(table)) {
    const grip = gripOf(cell) ?? cell.appendChild(document.createElement('span'))
    Object.assign(grip, { className: GRIP_CLASS, tabIndex: 0, title: hint })
    grip.setAttribute('role', 'separator')
    grip.setAttribute('aria-orientation', 'vertical')
    // The grip holds no text of its own, so the cell's text is still just the column's title.
    grip.setAttribute('aria-label', cell.getAttribute('aria-label') || cell.textContent?.trim() || hint)
  }
}

/**
 * Gives each grip its column's share in percent and its width in pixels. Widths of 132, 268 and
 * 200 make 600, so the shares read 22, 45 and 33. Without widths the table is measured.
 */
export function announceWidths(table: HTMLTableElement, widths: readonly number[] = measure(table)): void {
  const total = sum(widths)
  for (const [at, cell] of headerCells(table).entries()) {
    const width = widths[at] ?? 0
    gripOf(cell)?.setAttribute('aria-valuenow', String(Math.round((width / total) * 100)))
    gripOf(cell)?.setAttribute('aria-valuetext', `${Math.round(width)} px`)
  }
}

/**
 * Without widths only the attribute goes and the two properties keep their last values. With 150,
 * 64 and 100 the table's width becomes 314px.
 */
export function drawWidths(table: HTMLTableElement, widths: readonly number[] | undefined): void {
  table.toggleAttribute('data-custom-columns', widths !== undefined)
  if (!widths) return
  table.style.setProperty('--org-table-width', `${sum(widths)}px`)
  columns(table).forEach((column, at) => column.style.setProperty('--org-column-width', `${widths[at]}px`))
}

/**
 * Takes back what drawing and adding grips left on the table, so a later start finds no traces.
 */
export function removeResizing(table: HTMLTableElement): void {
  table.removeAttribute('data-org-resizable')
  table.removeAttribute('data-custom-columns')
  table.style.removeProperty('--org-table-width')
  for (const column of columns(table)) column.style.removeProperty('--org-column-width')
  for (const cell of headerCells(table)) gripOf(cell)?.remove()
}
