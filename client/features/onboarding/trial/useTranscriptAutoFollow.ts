/*
 * Two flags, following and being at the end, decide whether new content or a resize moves the
 * scroller. The handlers for scroll, wheel and pause update them from the element's position.
 * After each change follow measures first and jumps only while following is still on, and it runs
 * after rendering so that the height includes the new words.
 */
import { useResizeObserver } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'

const END_TOLERANCE_PX = 2

const lastTop = (element: HTMLElement): number => Math.max(0, element.scrollHeight - element.clientHeight)

/** Keeps the trial's transcript at its end until the reader scrolls up. `content` changes with every new word. */
export function useTranscriptAutoFollow(content: () => unknown) {
  const scroller = shallowRef<HTMLElement | null>(null)
  const isFollowing = ref(true)
  const isAtEnd = ref(true)
  let knownTop = 0

  function jumpToLatest(): void {
    isFollowing.value = true
    const element = scroller.value
    if (!element) return
    element.scrollTop = element.scrollHeight
    knownTop = element.scrollTop
    isAtEnd.value = true
  }

  function handleScroll(): void {
    const element = scroller.value
    if (!element) return
    isAtEnd.value = lastTop(element) - element.scrollTop <= END_TOLERANCE_PX
    // Being away from the end is not enough to stop; the position must also have moved up. When
    // the last position grows from 300 to 340 and the scroller stays at 300, it is still following
    // and jumps to 340.
    if (isAtEnd.value) isFollowing.value = true
    else if (element.scrollTop < knownTop) isFollowing.value = false
    // Capped, so that an overscroll to 330 where 300 is the last position doesn't make the way
    // back look like scrolling up.
    knownTop = Math.min(element.scrollTop, lastTop(element))
  }

  function handleWheel({ deltaY }: WheelEvent): void {
    if (deltaY < 0 && scroller.value && lastTop(scroller.value) > 0) isFollowing.value = false
  }

  function pauseFollow(): void {
    const element = scroller.value
    if (element && lastTop(element) - element.scrollTop > END_TOLERANCE_PX) isFollowing.value = false
  }

  function follow(): void {
    handleScroll()
    if (isFollowing.value) jumpToLatest()
  }

  watch(content, follow, { flush: 'post' })
  watch(scroller, jumpToLatest, { flush: 'post' })
  useResizeObserver(scroller, follow)

  const showJumpToLatest = computed(() => !isFollowing.value && !isAtEnd.value)
  return { scroller, showJumpToLatest, handleScroll, handleWheel, pauseFollow, jumpToLatest }
}
