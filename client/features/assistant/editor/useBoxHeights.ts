import { useEventListener } from '@vueuse/core'
import { computed, reactive, shallowRef, watch } from 'vue'

type Box = 'keywords' | 'context'

const CONTEXT_LEAST_PX = 60
const CONTEXT_FIRST_PX = 88
/** Both boxes together, when the keywords are fitted. */
const FITTED_PX = 296
const FIT_MARGIN_PX = 24

const clamp = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value))
const pointerY = (event: MouseEvent | TouchEvent): number | undefined =>
  'touches' in event ? event.touches[0]?.clientY : event.clientY

/** The heights of the keyword box and the context box: fitted to the tags, or dragged by their handles. */
export function useBoxHeights(leastKeywordsPx: () => number) {
  const heights = reactive({ keywords: leastKeywordsPx(), context: CONTEXT_FIRST_PX })
  const drag = shallowRef<{ box: Box; fromY: number; fromHeight: number }>()

  function fit(contentPx: number): void {
    const wanted = Math.ceil(contentPx + FIT_MARGIN_PX)
    heights.keywords = clamp(wanted, leastKeywordsPx(), FITTED_PX - CONTEXT_LEAST_PX)
    heights.context = clamp(FITTED_PX - heights.keywords, CONTEXT_LEAST_PX, CONTEXT_FIRST_PX)
  }

  function startResize(box: Box, event: MouseEvent | TouchEvent): void {
    drag.value = { box, fromY: pointerY(event) ?? 0, fromHeight: heights[box] }
  }

  function move(event: MouseEvent | TouchEvent): void {
    if (!drag.value) return
    const { box, fromY, fromHeight } = drag.value
    const least = box === 'keywords' ? leastKeywordsPx() : CONTEXT_LEAST_PX
    heights[box] = Math.max(least, fromHeight + (pointerY(event) ?? fromY) - fromY)
  }

  const whileDragging = computed(() => drag.value && document)
  useEventListener(whileDragging, ['mousemove', 'touchmove'], move)
  useEventListener(whileDragging, ['mouseup', 'touchend', 'touchcancel'], () => (drag.value = undefined))
  watch(whileDragging, (page, _before, onCleanup) => {
    page?.body.classList.add('is-resizing-box')
    onCleanup(() => page?.body.classList.remove('is-resizing-box'))
  })
  watch(leastKeywordsPx, (least, before) => {
    heights.keywords = Math.max(least, heights.keywords + least - before)
  })

  return { heights, fit, startResize }
}

export type BoxHeights = ReturnType<typeof useBoxHeights>
