/*
 * Recognises a drag of one finger that starts at an element's left edge, and calls `back` once the
 * finger lifts far enough to the right. A single `swipe` record runs through the handlers: a start
 * creates it, a move drops it or marks it engaged, and the end consumes it. A second finger, or
 * `isAllowed` turning false, drops it at the next move.
 */
import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

const EDGE_PX = 24
const SLACK_PX = 8
const ENGAGE_PX = 12
const COMPLETE_PX = 64
/** How much further the finger must go sideways than up or down. */
const FLATNESS = 1.5

/** A swipe from the element's left edge goes back. */
export function useEdgeSwipeBack(
  element: Readonly<Ref<HTMLElement | null | undefined>>,
  isAllowed: () => boolean,
  back: () => void,
): void {
  let swipe: { x: number; y: number; isEngaged: boolean } | undefined

  const onlyTouch = (touches: TouchList): Touch | undefined =>
    touches.length === 1 && isAllowed() ? touches[0] : undefined
  const forget = (): void => (swipe = undefined)

  function onStart({ touches }: TouchEvent): void {
    forget()
    const touch = onlyTouch(touches)
    if (!touch || !element.value) return
    const fromEdge = touch.clientX - element.value.getBoundingClientRect().left
    if (fromEdge >= 0 && fromEdge <= EDGE_PX) swipe = { x: touch.clientX, y: touch.clientY, isEngaged: false }
  }
  function onMove(event: TouchEvent): void {
    if (!swipe) return
    const touch = onlyTouch(event.touches)
    if (!touch) return forget()
    if (!swipe.isEngaged) {
      const dx = touch.clientX - swipe.x
      const dy = Math.abs(touch.clientY - swipe.y)
      // Leaves unclear moves open: 13 px right and 9 px down neither drops the swipe (9 < 13) nor
      // engages it (13 < 13.5), so a later move decides.
      if (dx < -SLACK_PX || (dy > SLACK_PX && dy >= dx)) return forget()
      swipe.isEngaged = dx >= ENGAGE_PX && dx >= FLATNESS * dy
    }
    if (swipe.isEngaged && event.cancelable) event.preventDefault()
  }
  function onEnd({ touches, changedTouches }: TouchEvent): void {
    const ended = swipe
    forget()
    if (!ended?.isEngaged || touches.length > 0) return
    const touch = onlyTouch(changedTouches)
    if (!touch) return
    const dx = touch.clientX - ended.x
    if (dx >= COMPLETE_PX && dx > FLATNESS * Math.abs(touch.clientY - ended.y)) back()
  }

  useEventListener(element, 'touchstart', onStart, { passive: true })
  // Must not be passive, or the browser would ignore `preventDefault` in `onMove`.
  useEventListener(element, 'touchmove', onMove, { passive: false })
  useEventListener(element, 'touchend', onEnd, { passive: true })
  useEventListener(element, 'touchcancel', forget, { passive: true })
}
