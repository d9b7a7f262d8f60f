import { useEventListener } from '@vueuse/core'
import { onScopeDispose, type Ref, watch } from 'vue'

/** The dialogs in use, the topmost last. */
const stack: symbol[] = []

const isLost = (): boolean => !document.activeElement || document.activeElement === document.body

/**
 * A control that goes out of use, or away, drops the focus on the page behind the dialog, which the focus trap
 * doesn't see. The next Tab brings it back to where it was, or else into the topmost dialog.
 */
export function useFocusInside(
  container: Readonly<Ref<HTMLElement | undefined>>,
  isOpen: Ref<boolean>,
): void {
  const self = Symbol('dialog')
  let last: HTMLElement | undefined

  function leave(): void {
    const at = stack.indexOf(self)
    if (at >= 0) stack.splice(at, 1)
  }
  watch(
    isOpen,
    (open) => {
      leave()
      if (open) stack.push(self)
    },
    { immediate: true },
  )
  onScopeDispose(leave)

  useEventListener(container, 'focusin', (event) => (last = event.target as HTMLElement))
  useEventListener(document, 'keydown', (event) => {
    if (event.key !== 'Tab' || !isLost() || stack.at(-1) !== self) return
    last?.focus()
    const isBack = !isLost()
    if (!isBack) container.value?.focus()
    // The same press would go on from there: from the frame to the first control, but from the last one out.
    if (isBack || event.shiftKey) event.preventDefault()
  })
}
