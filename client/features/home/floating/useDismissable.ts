import { onScopeDispose, watch, type Ref } from 'vue'

export interface DismissableOptions {
  open: Readonly<Ref<boolean>>
  /** Whether a press on these elements, from the target outwards, leaves the surface open. */
  isInside: (path: readonly Element[]) => boolean
  close: (reason: 'outside' | 'escape') => void
}

/** Closes a floating surface by a press beside it, by Escape, and when an embedded page takes the focus. */
export function useDismissable({ open, isInside, close }: DismissableOptions): void {
  const onClick = (event: MouseEvent): void => {
    const path = event.composedPath().filter((target): target is Element => target instanceof Element)
    if (!isInside(path)) close('outside')
  }
  const onKeydown = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || event.defaultPrevented) return
    event.preventDefault()
    close('escape')
  }
  const onBlur = (): void => {
    if (document.activeElement instanceof HTMLIFrameElement) close('outside')
  }
  function listen(isOpen: boolean): void {
    const change = isOpen ? 'addEventListener' : 'removeEventListener'
    document[change]('click', onClick as EventListener, true)
    document[change]('keydown', onKeydown as EventListener)
    window[change]('blur', onBlur)
  }
  watch(open, listen, { immediate: true })
  onScopeDispose(() => listen(false))
}
