/** The step that a guide shows, from 0. Every opening begins at the first. */
import { computed, reactive, ref, watch } from 'vue'

export type GuideSteps = ReturnType<typeof useGuideSteps>

export function useGuideSteps(count: number, isOpen: () => boolean, finish: () => void) {
  const current = ref(0)
  const isLast = computed(() => current.value === count - 1)
  watch(isOpen, (open) => open && (current.value = 0))
  return reactive({
    count,
    current,
    isLast,
    next: (): void => (isLast.value ? finish() : void (current.value += 1)),
    previous: (): void => void (current.value = Math.max(0, current.value - 1)),
  })
}
