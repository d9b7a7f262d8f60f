/*
 * Sets the heights of the keywords and context fields. Until a handle is dragged, each change of
 * tags or of the width class fits the keywords to their measured content and gives the context
 * what is left. After a drag the chosen heights stand, except that the keywords may still grow.
 */
import { computed, reactive, watch, type WatchSource } from 'vue'
import { useWindowSize } from '@/kit'
import { useHeightDrag } from '@/kit/fields'

type Box = 'keywords' | 'context'

const LEAST_PX: Record<Box, number> = { keywords: 80, context: 60 }
const KEYWORDS_BASE_PX = { wide: 108, narrow: 140 }
const KEYWORDS_MOST_PX = 236
const CONTEXT_BASE_PX = 88
const MEASURING_MARGIN_PX = 24

/** The two fields share a height: the keywords take what their tags need, until the user drags a handle. */
export function useBoxHeights(contentHeightPx: () => number | undefined, tags: WatchSource) {
  const { isMobileWidth } = useWindowSize()
  const base = computed(() => KEYWORDS_BASE_PX[isMobileWidth.value ? 'narrow' : 'wide'])
  const heights = reactive({ keywords: base.value, context: CONTEXT_BASE_PX })
  const followDrag = useHeightDrag()
  let hasResized = false

  function fit(): void {
    const needed = contentHeightPx()
    if (needed === undefined) return
    const wanted = Math.ceil(needed + MEASURING_MARGIN_PX)
    if (hasResized) {
      heights.keywords = Math.max(heights.keywords, wanted)
      return
    }
    // Wide, with 100 px of content: 124 for the keywords and 108 + 88 - 124 = 72 for the context.
    // From 136 on, the context stays at its least 60 and the sum grows.
    heights.keywords = Math.min(Math.max(wanted, base.value), KEYWORDS_MOST_PX)
    heights.context = Math.max(base.value + CONTEXT_BASE_PX - heights.keywords, LEAST_PX.context)
  }

  function startDrag(box: Box, press: MouseEvent | TouchEvent): void {
    const other = box === 'keywords' ? 'context' : 'keywords'
    // Each move is reckoned from these starting values, so limits reached on the way leave no
    // error behind.
    const from = { height: heights[box], sum: heights.keywords + heights.context }
    hasResized = true
    followDrag(press, (byPx) => {
      heights[box] = Math.max(from.height + byPx, LEAST_PX[box])
      heights[other] = Math.max(from.sum - heights[box], LEAST_PX[other])
    })
  }

  // After rendering, because the new tags must be in the page before they can be measured.
  watch([tags, base], fit, { flush: 'post' })
  return { heights, startDrag }
}
