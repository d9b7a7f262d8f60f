/*
 * Keeps scroll offset and focus when the settings panel changes its layout, and slides the page
 * from its old place to the new one. Scroll events record the offset while no frame is pending; a
 * resize or a reflow writes it back over the next frames. Opening, closing or changing the section
 * drops the offset and stops whatever is running.
 */
import { useEventListener } from '@vueuse/core'
import { nextTick, onScopeDispose, type Ref, watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import type { SettingsSection } from '../panel/sections'
import { SLIDE_EASING, useMotionAllowed } from './useMotionAllowed'

const TIMING = { duration: 220, easing: SLIDE_EASING }
const SETTLING_FRAMES = 2

interface ReflowOptions {
  panel: Readonly<Ref<HTMLElement | null>>
  /** The element that scrolls. */
  content: Readonly<Ref<HTMLElement | null>>
  wide: Readonly<Ref<boolean>>
  mobile: Readonly<Ref<boolean>>
  isOpen: Readonly<Ref<boolean>>
  section: Readonly<Ref<SettingsSection>>
}

/**
 * Carries the page across a change of layout with its scroll offset and its focus.
 * Returns the way to tell it of an offset that the user did not scroll to.
 */
export function useSettingsReflowMotion({ panel, content, wide, mobile, isOpen, section }: ReflowOptions) {
  const isAllowed = useMotionAllowed()
  const reflows = createLatest()
  let offset = 0
  /** While a frame is awaited, scrolling is the layout's doing and not the user's. */
  let frame = 0
  let animations: (Animation | undefined)[] = []

  // Writes the offset once per frame: with 2 frames left the first callback books another with 1,
  // which writes again and books no more. A new call replaces the pending frame and starts the
  // count afresh.
  function holdOffset(framesLeft = SETTLING_FRAMES): void {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => {
      frame = 0
      if (content.value) content.value.scrollTop = offset
      if (framesLeft > 1) holdOffset(framesLeft - 1)
    })
  }

  function stopMoving(): void {
    for (const animation of animations) animation?.cancel()
    animations = []
  }

  function reset(): void {
    reflows.cancel()
    stopMoving()
    cancelAnimationFrame(frame)
    frame = offset = 0
  }

  async function reflow(hasGainedSidebar: boolean): Promise<void> {
    const scroller = content.value
    if (!scroller || !isOpen.value) return
    const isCurrent = reflows.begin()
    // Place and focus must be read before nextTick, while the page still stands in the former
    // layout.
    const formerLeft = scroller.getBoundingClientRect().left
    const focused = document.activeElement
    holdOffset()
    stopMoving()
    await nextTick()
    // A newer reflow or a reset during the wait takes over, and this one must not touch the page
    // any more.
    if (!isCurrent()) return
    scroller.scrollTop = offset
    if (focused instanceof HTMLElement && focused !== document.activeElement) {
      focused.focus({ preventScroll: true })
    }
    if (!isAllowed.value) return
    // A page that moved from 300 px to 80 px gets a shift of 220, so the slide begins where the
    // page stood before and ends without a transform.
    const shift = formerLeft - scroller.getBoundingClientRect().left
    const sidebar = hasGainedSidebar ? panel.value?.querySelector('.settings-side') : undefined
    animations = [
      scroller.animate({ transform: [`translateX(${shift}px)`, 'none'] }, TIMING),
      sidebar?.animate({ opacity: [0, 1] }, TIMING),
    ]
  }

  // A nonzero frame short-circuits the assignment, which keeps scrolling caused by the layout from
  // overwriting the remembered offset.
  useEventListener(content, 'scroll', () => frame || (offset = content.value?.scrollTop ?? 0), {
    passive: true,
  })
  useEventListener(window, 'resize', () => isOpen.value && holdOffset())
  watch([isOpen, section], reset)
  // The sidebar fades in only on a change from narrow to wide; a change of mobile alone just moves
  // the page.
  watch([wide, mobile], ([isWide], [wasWide]) => reflow(isWide && !wasWide))
  watch(isAllowed, stopMoving)
  onScopeDispose(reset)

  return (remembered: number): void => void (offset = remembered)
}
