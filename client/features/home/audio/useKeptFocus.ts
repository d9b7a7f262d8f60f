import { nextTick, onScopeDispose, type Ref, watch } from 'vue'

const TASK_BUTTON = '.round-control'

/** The button that was pressed makes way for others: the focus goes on to the first of them. */
export function useKeptFocus(area: Readonly<Ref<HTMLElement | null>>, change: () => unknown): void {
  let isHere = false
  const note = ({ target }: FocusEvent): void => {
    isHere = target instanceof Element && target.matches(TASK_BUTTON) && area.value?.contains(target) === true
  }
  document.addEventListener('focusin', note)
  onScopeDispose(() => document.removeEventListener('focusin', note))

  watch(change, async () => {
    await nextTick()
    if (!isHere || document.activeElement !== document.body) return
    area.value?.querySelector<HTMLElement>(`${TASK_BUTTON}:not(:disabled)`)?.focus()
  })
}
