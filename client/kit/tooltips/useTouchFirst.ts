import { useEventListener } from '@vueuse/core'
import { readonly, type Ref, ref } from 'vue'
import { isApp } from '@/core/platform'

const QUERIES = ['(hover: none)', '(pointer: coarse)']

/** Whether the user most likely has a finger for a pointer. Follows a mouse that comes or goes. */
export function useTouchFirst(): Readonly<Ref<boolean>> {
  const conditions = QUERIES.map((query) => window.matchMedia?.(query)).filter(Boolean)
  const read = (): boolean => isApp() || conditions.some(({ matches }) => matches)
  const isTouchFirst = ref(read())
  const update = (): void => void (isTouchFirst.value = read())
  useEventListener(conditions, 'change', update)
  return readonly(isTouchFirst)
}
