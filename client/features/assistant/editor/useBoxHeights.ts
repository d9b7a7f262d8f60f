import { reactive, watch } from 'vue'
import { useHeightDrag } from '@/kit/fields'

type Box = 'keywords' | 'context'

const CONTEXT_LEAST_PX = 60
const CONTEXT_FIRST_PX = 88
/** Both boxes together, when the keywords are fitted. */
const FITTED_PX = 296
const FIT_MARGIN_PX = 24

const clamp = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value))

/** The heights of the keyword box and the context box: fitted to the tags, or dragged by their handles. */
export function useBoxHeights(leastKeywordsPx: () => number) {
  const heights = reactive({ keywords: leastKeywordsPx(), context: CONTEXT_FIRST_PX })
  const startDrag = useHeightDrag()

  function fit(contentPx: number): void {
    const wanted = Math.ceil(contentPx + FIT_MARGIN_PX)
    heights.keywords = clamp(wanted, leastKeywordsPx(), FITTED_PX - CONTEXT_LEAST_PX)
    heights.context = clamp(FITTED_PX - heights.keywords, CONTEXT_LEAST_PX, CONTEXT_FIRST_PX)
  }

  function startResize(box: Box, press: MouseEvent | TouchEvent): void {
    const from = heights[box]
    startDrag(press, (byPx) => {
      const least = box === 'keywords' ? leastKeywordsPx() : CONTEXT_LEAST_PX
      heights[box] = Math.max(least, from + byPx)
    })
  }

  watch(leastKeywordsPx, (least, before) => {
    heights.keywords = Math.max(least, heights.keywords + least - before)
  })

  return { heights, fit, startResize }
}

export type BoxHeights = ReturnType<typeof useBoxHeights>
