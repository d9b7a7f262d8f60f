import { useEventListener } from '@vueuse/core'
import { type Ref, watch } from 'vue'

/** A search is typed again in a moment, and a switch has worked at once. The others wait for a button. */
const WAITING =
  'textarea, select, input:not([enterkeyhint=search], [type=checkbox], [type=range], [type=file])'

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

/** Answers whether somebody has filled in something inside `box` that would go with it. */
export function useFilledFields(box: Readonly<Ref<HTMLElement | null | undefined>>): () => boolean {
  const changed = new Set<Field>()
  useEventListener(box, 'input', ({ target }) => {
    if (target instanceof Element && target.matches(WAITING)) changed.add(target as Field)
  })
  watch(box, () => changed.clear())
  return () => [...changed].some((field) => field.isConnected && field.value !== '')
}
