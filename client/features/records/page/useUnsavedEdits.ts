/** A record that is left keeps its corrections as a draft. The person is asked only where nothing would keep them. */
import { type Ref, type ShallowRef, shallowRef } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'
import { hasUnstoredDrafts } from '@/core/drafts'
import { askBeforeLeaving } from '@/core/leaving'
import { askBeforeUnload } from '@/kit/askBeforeUnload'
import { provideEditWatch, type WatchedEdit } from '../editing/editWatch'

export function useUnsavedEdits(
  edit: ShallowRef<WatchedEdit | null>,
  isRecordDeleted: Readonly<Ref<boolean>>,
) {
  /** Set while the person is asked. */
  const question = shallowRef<((isGivenUp: boolean) => void) | null>(null)

  function answer(isGivenUp: boolean): void {
    question.value?.(isGivenUp)
    question.value = null
  }

  async function ask(): Promise<boolean> {
    answer(false)
    const isGivenUp = await new Promise<boolean>((resolve) => (question.value = resolve))
    // Of a record that is still there, the draft may lie in the storage.
    if (isGivenUp && isLostWithRecord()) edit.value?.cancel()
    return isGivenUp
  }

  const isLostWithRecord = (): boolean => isRecordDeleted.value && edit.value?.isUnsaved.value === true
  const isLostWithPage = (): boolean => isLostWithRecord() || hasUnstoredDrafts()
  /** True when nothing would be lost, or the person has given it up. */
  const mayLeave = async (): Promise<boolean> => !isLostWithRecord() || ask()

  provideEditWatch({ edit, mayGiveUp: mayLeave })
  onBeforeRouteLeave(mayLeave)
  askBeforeLeaving(async () => !isLostWithPage() || ask())
  askBeforeUnload(isLostWithPage)

  return { question, answer, mayLeave }
}
