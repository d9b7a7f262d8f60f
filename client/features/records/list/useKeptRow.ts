import { useEventListener, useMutationObserver } from '@vueuse/core'
import type { Ref } from 'vue'

const isInUse = (control: Element): boolean => control.isConnected && !control.matches(':disabled')

/** A dialog above the panel keeps the focus itself. A sheet that holds the panel doesn't count. */
const isCovered = (panel: Element): boolean =>
  [...document.querySelectorAll('[aria-modal="true"]')].some((dialog) => !dialog.contains(panel))

/**
 * A row that is deleted or moved takes the focus with it, and so does a star that is taken away or the menu of a
 * selection that has ended. The focus goes on at the row that has taken the place, or at what is left of the line.
 */
export function useKeptRow(panel: Readonly<Ref<HTMLElement | null>>): void {
  let control: Element | null = null
  let row: Element | null = null
  let rows: Element | null = null
  let index = 0

  useEventListener(panel, 'focusin', ({ target }) => {
    control = target as Element
    row = control.closest('li, .record-tools')
    rows = row?.parentElement ?? null
    index = row && rows ? [...rows.children].indexOf(row) : 0
  })

  function goOn(): void {
    if (!panel.value || !row || !rows || !control || isInUse(control)) return
    if (!document.activeElement?.contains(panel.value) || isCovered(panel.value)) return
    const next = row.isConnected
      ? [...row.querySelectorAll('button')].at(-1)
      : rows.children[Math.min(index, rows.children.length - 1)]?.querySelector('button')
    control = null
    next?.focus()
  }
  useMutationObserver(panel, goOn, { childList: true, subtree: true })
  // Dialogs stand there: the row may have gone while the question about it was still closing.
  useMutationObserver(document.body, goOn, { childList: true })
}
