import { nextTick, onScopeDispose, type Ref, watch } from 'vue'
import { hasOpenOverlay } from '@/kit'

const TASK_BUTTON = '.round-control'

/** The button that was pressed makes way for others, at once or behind a dialog: the first of them takes over. */
export function useKeptFocus(area: Readonly<Ref<HTMLElement | null>>, change: () => unknown): void {
  let isHere = false
  const note = ({ target }: FocusEvent): void => {
    // A dialog only borrows the focus.
    if (!(target instanceof Element) || target.closest('[role=dialog]')) return
    isHere = target.matches(TASK_BUTTON) && area.value?.contains(target) === true
  }
  document.addEventListener('focusin', note)
  onScopeDispose(() => document.removeEventListener('focusin', note))

  watch([change, hasOpenOverlay], async () => {
    await nextTick()
    if (!isHere || document.activeElement !== document.body) return
    area.value?.querySelector<HTMLElement>(`${TASK_BUTTON}:not(:disabled)`)?.focus()
  })
}
