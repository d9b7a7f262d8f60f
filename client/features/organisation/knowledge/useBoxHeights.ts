import { computed, onScopeDispose, reactive, watch, type WatchSource } from 'vue'
import { useWindowSize } from '@/kit'

type Box = 'keywords' | 'context'

const LEAST_PX: Record<Box, number> = { keywords: 80, context: 60 }
const KEYWORDS_BASE_PX = { wide: 108, narrow: 140 }
const KEYWORDS_MOST_PX = 236
const CONTEXT_BASE_PX = 88
const MEASURING_MARGIN_PX = 24

const pointerY = (event: MouseEvent | TouchEvent): number =>
  'touches' in event ? (event.touches[0]?.clientY ?? 0) : event.clientY

/** The two fields share a height: the keywords take what their tags need, until the user drags a handle. */
export function useBoxHeights(tagContent: () => HTMLElement | null | undefined, tags: WatchSource) {
  const { isMobileWidth } = useWindowSize()
  const base = computed(() => KEYWORDS_BASE_PX[isMobileWidth.value ? 'narrow' : 'wide'])
  const heights = reactive({ keywords: base.value, context: CONTEXT_BASE_PX })
  let hasResized = false
  let drag: AbortController | undefined

  function fit(): void {
    const content = tagContent()
    if (!content) return
    const wanted = Math.ceil(content.scrollHeight + MEASURING_MARGIN_PX)
    if (hasResized) {
      heights.keywords = Math.max(heights.keywords, wanted)
      return
    }
    heights.keywords = Math.min(Math.max(wanted, base.value), KEYWORDS_MOST_PX)
    heights.context = Math.max(base.value + CONTEXT_BASE_PX - heights.keywords, LEAST_PX.context)
  }

  function endDrag(): void {
    if (!drag) return
    drag.abort()
    drag = undefined
    hasResized = true
    Object.assign(document.body.style, { cursor: '', userSelect: '' })
  }

  function startDrag(box: Box, start: MouseEvent | TouchEvent): void {
    start.preventDefault()
    endDrag()
    const other = box === 'keywords' ? 'context' : 'keywords'
    const from = { y: pointerY(start), height: heights[box], sum: heights.keywords + heights.context }
    function follow(event: MouseEvent | TouchEvent): void {
      event.preventDefault()
      heights[box] = Math.max(from.height + pointerY(event) - from.y, LEAST_PX[box])
      heights[other] = Math.max(from.sum - heights[box], LEAST_PX[other])
    }
    const { signal } = (drag = new AbortController())
    for (const type of ['mousemove', 'touchmove'] as const) {
      document.addEventListener(type, follow, { signal, passive: false })
    }
    for (const type of ['mouseup', 'touchend', 'touchcancel'])
      document.addEventListener(type, endDrag, { signal })
    Object.assign(document.body.style, { cursor: 'ns-resize', userSelect: 'none' })
  }

  watch([tagContent, tags, base], fit, { flush: 'post' })
  onScopeDispose(endDrag)
  return { heights, startDrag }
}
