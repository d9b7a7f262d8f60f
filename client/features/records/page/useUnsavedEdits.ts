/** Asks before corrections that were not saved are given up by leaving their record. */
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, shallowRef, watch } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'
import { askBeforeLeaving } from '@/core/leaving'
import { isDesktop } from '@/core/platform'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { provideEditWatch, type WatchedEdit } from '../editing/editWatch'
import { useRecordOwner } from '../stores/owner'

export function useUnsavedEdits() {
  const edit = shallowRef<WatchedEdit | null>(null)
  /** Set while the person is asked. */
  const question = shallowRef<((mayLeave: boolean) => void) | null>(null)
  provideEditWatch({ edit, mayGiveUp: mayLeave })

  function answer(mayLeave: boolean): void {
    question.value?.(mayLeave)
    question.value = null
  }

  /** True when there is nothing to lose, or the person has given it up. */
  async function mayLeave(): Promise<boolean> {
    // What is being saved can't be given up any more. Should that fail, its draft is still there.
    if (!edit.value?.isUnsaved.value || edit.value.isSaving.value) return true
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
  // A session that ends or another workspace closes the record unasked.
  useRecordOwner().onChange(() => edit.value?.isUnsaved.value && toast.info(t('drafts.kept')))
  onBeforeRouteLeave(mayLeave)
  askBeforeLeaving(mayLeave)
  // A browser asks before a reload or a closed tab. The desktop window would refuse to close, without a word.
  useEventListener(
    () => (edit.value?.isUnsaved.value && !isDesktop() ? window : null),
    'beforeunload',
    (event) => event.preventDefault(),
  )
  onScopeDispose(() => answer(false))

  return { edit, question, answer, mayLeave }
}
