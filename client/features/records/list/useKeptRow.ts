import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

/** Deleting a row takes the focus with it. The next Tab then goes on at the row that has taken its place. */
export function useKeptRow(panel: Readonly<Ref<HTMLElement | null>>): void {
  let row: Element | null = null
  let rows: Element | null = null
  let index = 0

  useEventListener(panel, 'focusin', ({ target }) => {
    row = (target as Element).closest('li')
    rows = row?.parentElement ?? null
    index = row && rows ? [...rows.children].indexOf(row) : 0
  })
  useEventListener(document, 'keydown', (event) => {
    if (event.key !== 'Tab' || !row || row.isConnected || document.activeElement !== document.body) return
    // An open dialog keeps the focus itself.
    if (document.querySelector('[aria-modal="true"]')) return
    const next = rows?.children[Math.min(index, rows.children.length - 1)]?.querySelector('button')
    next?.focus()
    // A row that has gone with its whole list, or is hidden, takes no focus: the browser moves it then.
    if (next === document.activeElement) event.preventDefault()
  })
}
