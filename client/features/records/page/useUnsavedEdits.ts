/** Asks before corrections that were not saved are thrown away by leaving their record. */
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, shallowRef, watch } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'
import { askBeforeLeaving } from '@/core/leaving'
import { isDesktop } from '@/core/platform'
import { provideEditWatch, type WatchedEdit } from '../editing/editWatch'

export function useUnsavedEdits() {
  const edit = shallowRef<WatchedEdit | null>(null)
  /** Set while the person is asked. */
  const question = shallowRef<((mayLeave: boolean) => void) | null>(null)
  provideEditWatch(edit)

  function answer(mayLeave: boolean): void {
    question.value?.(mayLeave)
    question.value = null
  }

  /** True when there is nothing to lose, or the person has given it up. */
  async function mayLeave(): Promise<boolean> {
    if (!edit.value?.isUnsaved.value) return true
    answer(false)
    const isGivenUp = await new Promise<boolean>((resolve) => (question.value = resolve))
    if (isGivenUp) edit.value?.cancel()
    return isGivenUp
  }

  // The edits were saved meanwhile, or their record has gone: the question no longer applies.
  watch(
    () => edit.value?.isUnsaved.value,
    (isUnsaved) => isUnsaved || answer(false),
  )
  onBeforeRouteLeave(mayLeave)
  askBeforeLeaving(mayLeave)
  // A browser asks before a reload or a closed tab. The desktop window would refuse to close, without a word.
  useEventListener(
    () => (edit.value?.isUnsaved.value && !isDesktop() ? window : null),
    'beforeunload',
    (event) => event.preventDefault(),
  )
  onScopeDispose(() => answer(false))

  return { question, answer, mayLeave }
}
