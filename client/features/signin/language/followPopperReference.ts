import { onScopeDispose, type Ref, watch } from 'vue'

/** What a popover of the control kit gives access to. */
export interface PopperHolder {
  popperRef?: { popperInstanceRef?: { update(): unknown } } | null
}

/** Keeps an open popover at an element that moves, as on a page that scrolls or slides in. */
export function followPopperReference(
  popover: Readonly<Ref<PopperHolder | null | undefined>>,
  reference: Readonly<Ref<HTMLElement | null | undefined>>,
  active: Readonly<Ref<boolean>>,
): void {
  let frame = 0
  let lastBox = ''
  function follow(): void {
    const popper = popover.value?.popperRef?.popperInstanceRef
    const box = reference.value?.getBoundingClientRect()
    const key = box && [box.x, box.y, box.width, box.height].join(' ')
    if (popper && key && key !== lastBox) {
      lastBox = key
      void popper.update()
    }
    frame = requestAnimationFrame(follow)
  }
  const stop = (): void => cancelAnimationFrame(frame)
  watch(
    active,
    (isActive) => {
      stop()
      lastBox = ''
      if (isActive) follow()
    },
    { immediate: true },
  )
  onScopeDispose(stop)
}
