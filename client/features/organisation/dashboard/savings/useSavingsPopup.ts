/** When the savings' chart is open, and where. */
import { useEventListener, useMediaQuery, useResizeObserver, useTimeoutFn } from '@vueuse/core'
import { computed, type Ref, ref, shallowRef, watch } from 'vue'

const EDGE_PX = 16
const GAP_PX = 12
/**
 * `most` caps the width on every side. The other two are the room a side must offer before the
 * chart is put there.
 */
const WIDTH_PX = { most: 422, leastOnLeft: 220, leastOnRight: 280 }
const CLOSE_DELAY_MS = 250

type Box = Record<'left' | 'right' | 'top' | 'bottom', number>
type Element = Readonly<Ref<HTMLElement | null>>

/** Beside the card where there is room, and always inside `bounds`. The result counts from the card's corner. */
export function placePopup(card: Box, parentLeft: number, bounds: Box, height: number) {
  // The width never exceeds the bounds, even on a screen narrower than `most`.
  const limit = Math.min(WIDTH_PX.most, bounds.right - bounds.left)
  const roomLeft = card.left - Math.max(bounds.left, parentLeft) - GAP_PX
  const roomRight = bounds.right - card.right - GAP_PX
  const maxHeight = bounds.bottom - bounds.top
  // Level with the card, but moved up if the chart would end below the bounds. With the card at
  // 600, a height of 400 and a bottom of 784, it starts at 384, which is -216 from the card. One
  // too tall starts at the upper bound.
  const top = Math.max(bounds.top, Math.min(card.top, bounds.bottom - Math.min(height, maxHeight))) - card.top
  const at = (left: number, width: number) => ({ left, top, width, maxHeight })
  // The left side is tried first. With 300 px of room the chart is 300 wide and starts at -312,
  // which leaves the gap before the card.
  if (roomLeft >= WIDTH_PX.leastOnLeft)
    return at(-GAP_PX - Math.min(limit, roomLeft), Math.min(limit, roomLeft))
  if (roomRight >= WIDTH_PX.leastOnRight)
    return at(card.right - card.left + GAP_PX, Math.min(limit, roomRight))
  // Neither side has room, so the chart lies over the card's columns, against the right bound.
  return at(Math.max(bounds.left, bounds.right - limit) - card.left, limit)
}

/** The page's header covers what would stand above its scrolling part. */
function boundsFor(card: HTMLElement): Box {
  // The visual viewport is the part really in view, for instance while the page is zoomed in by
  // pinching.
  const {
    offsetLeft = 0,
    offsetTop = 0,
    width = innerWidth,
    height = innerHeight,
  } = window.visualViewport ?? {}
  const contentTop = card.closest('.content-scroll')?.getBoundingClientRect().top ?? 0
  return {
    left: offsetLeft + EDGE_PX,
    right: offsetLeft + width - EDGE_PX,
    top: Math.max(offsetTop + EDGE_PX, contentTop),
    bottom: offsetTop + height - EDGE_PX,
  }
}

function usePlacement(card: Element, popup: Element) {
  /** A card that has a row to itself holds the chart. */
  const isInline = ref(false)
  const style = shallowRef<Record<string, string>>({ width: `${WIDTH_PX.most}px` })

  function measure(): void {
    const parent = card.value?.parentElement
    if (!card.value || !parent) return
    // The area named twice in a row means that the card spans two columns. This is settled before
    // the return below, so it is known while the chart is still closed.
    isInline.value = getComputedStyle(parent).gridTemplateAreas.includes('savings savings')
    if (!popup.value || isInline.value) return
    const box = card.value.getBoundingClientRect()
    const place = placePopup(
      box,
      parent.getBoundingClientRect().left,
      boundsFor(card.value),
      popup.value.scrollHeight,
    )
    style.value = Object.fromEntries(Object.entries(place).map(([name, value]) => [name, `${value}px`]))
  }

  // measure changes the popup's size, which is itself observed. Waiting for the next frame keeps
  // that out of the observer's own delivery.
  useResizeObserver([card, popup, computed(() => card.value?.parentElement)], () =>
    requestAnimationFrame(measure),
  )
  // Scrolling inside an element doesn't bubble, so only a capturing listener on the window hears
  // it. While no popup exists the target is null and nothing is listened to.
  useEventListener(() => popup.value && window, ['scroll', 'resize'], measure, {
    capture: true,
    passive: true,
  })
  useEventListener(() => popup.value && window.visualViewport, ['scroll', 'resize'], measure, {
    passive: true,
  })
  watch(popup, measure, { flush: 'post' })
  return { isInline, style }
}

export function useSavingsPopup(card: Element, popup: Element, isInteractive: () => boolean) {
  const isOpen = ref(false)
  const canHover = useMediaQuery('(hover: hover)')
  // The one place that changes `isOpen`, so the chart can't open while it isn't interactive.
  const setOpen = (open: boolean): boolean => (isOpen.value = open && isInteractive())
  const isSliderFocused = (): boolean => Boolean(popup.value?.contains(document.activeElement))
  // The delay gives the pointer time to cross the gap between card and chart. A chart that holds
  // the focus stays open.
  const closing = useTimeoutFn(() => isSliderFocused() || setOpen(false), CLOSE_DELAY_MS, {
    immediate: false,
  })

  function enter(): void {
    closing.stop()
    // Without hover, a tap brings focus before its click. Opening here would make that click
    // toggle the chart shut again.
    if (canHover.value) setOpen(true)
  }

  // Closes an open chart once it stops being interactive. It doesn't reopen by itself afterwards.
  watch(isInteractive, () => setOpen(isOpen.value))

  return {
    isOpen,
    ...usePlacement(card, popup),
    /** A key makes a click without a count. */
    press: ({ detail }: MouseEvent) => setOpen((canHover.value && detail > 0) || !isOpen.value),
    listeners: {
      pointerenter: (event: PointerEvent) => event.pointerType !== 'touch' && enter(),
      pointerleave: (event: PointerEvent) => event.pointerType !== 'touch' && closing.start(),
      focusin: enter,
      focusout({ relatedTarget }: FocusEvent): void {
        // A press on the chart takes the focus nowhere, and must not close it.
        const stays =
          relatedTarget instanceof Node ? card.value?.contains(relatedTarget) : card.value?.matches(':hover')
        if (!stays) setOpen(false)
      },
      keydown(event: KeyboardEvent): void {
        if (event.key !== 'Escape' || !isOpen.value) return
        event.stopPropagation()
        // The focus goes back to the button before the chart that holds it vanishes. Closing comes
        // last, because the focus arriving there can run `enter` and open it again.
        if (isSliderFocused()) card.value?.querySelector('button')?.focus()
        setOpen(false)
      },
    },
  }
}
