import { useElementSize } from '@vueuse/core'
import { computed, type Ref } from 'vue'

/**
 * Names the limits that an element's width keeps, as `max-600 max-960`, for the style sheet. The pages' lists
 * stand in no size containers: Safari lays one out while its rows are being replaced, and scrolls to the top.
 */
export function useWidthClasses(element: Readonly<Ref<HTMLElement | null>>, ...limitsPx: number[]) {
  const { width } = useElementSize(element)
  return computed(() => {
    const kept = limitsPx.filter((limit) => width.value > 0 && width.value <= limit)
    return kept.map((limit) => `max-${limit}`).join(' ')
  })
}
