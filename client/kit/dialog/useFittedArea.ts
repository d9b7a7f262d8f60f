/*
 * Turns the visible part of the page into a style for the dialog's box, or undefined while
 * inactive. The height comes from the duo layout's keyboard if it gives one, otherwise from the
 * visual viewport; a change of either also scrolls the focused field back into view.
 */
import { computed, nextTick, ref, watch, type Ref } from 'vue'
import { keyboardVisibleHeight } from '../duo/layout'
import { useVisualViewportBounds } from './visualViewport'

const FOCUS_MARGIN_PX = 12

/** Scrolls the focused field into the visible part of the nearest scrolling ancestor. */
function revealFocused(content: HTMLElement): void {
  const focused = document.activeElement
  if (!focused || !content.contains(focused)) return
  let ancestor = focused.parentElement
  while (ancestor && content.contains(ancestor)) {
    if (/auto|scroll/.test(getComputedStyle(ancestor).overflowY)) {
      const field = focused.getBoundingClientRect()
      const view = ancestor.getBoundingClientRect()
      // A field ending at 580 in a view ending at 340 gives 580 - 328 = 252 pixels to scroll; the
      // browser stops at the end of the content.
      const below = field.bottom - (view.bottom - FOCUS_MARGIN_PX)
      const above = view.top + FOCUS_MARGIN_PX - field.top
      if (below > 0) ancestor.scrollTop += below
      else if (above > 0) ancestor.scrollTop -= above
      return
    }
    ancestor = ancestor.parentElement
  }
}

/** Keeps a dialog's box inside the part of the page that the on-screen keyboard leaves free. */
export function useFittedArea(
  active: Readonly<Ref<boolean>>,
  overlay: Readonly<Ref<HTMLElement | undefined>>,
  content: Readonly<Ref<HTMLElement | undefined>>,
) {
  const { bounds } = useVisualViewportBounds(active)
  const overlayTop = ref(0)

  watch(active, (isActive, _was, onCleanup) => {
    if (!isActive) return
    let frame = 0
    // Read anew in each frame while active, since no event tells that the overlay has moved.
    const measure = (): void => {
      overlayTop.value = overlay.value?.getBoundingClientRect().top ?? 0
      frame = requestAnimationFrame(measure)
    }
    measure()
    onCleanup(() => cancelAnimationFrame(frame))
  })

  const height = computed(() => keyboardVisibleHeight.value ?? bounds.height)
  watch([height, () => Object.values(bounds).join()], async () => {
    if (!active.value) return
    // The new height has to reach the DOM first, or the field would be measured in the old layout.
    await nextTick()
    if (content.value) revealFocused(content.value)
  })

  return computed(() => {
    if (!active.value) return undefined
    // Counted from the overlay's own top: a visible part at 40 under an overlay at -40 gives 80px.
    const top = (keyboardVisibleHeight.value === null ? bounds.top : 0) - overlayTop.value
    return { top: `${top}px`, height: `${height.value}px`, '--dialog-visible-height': `${height.value}px` }
  })
}
