/** Lets the page around a record know of the edit that is going on in it. */
import { inject, type InjectionKey, onScopeDispose, provide, type ShallowRef } from 'vue'
import type { RecordEditing } from './useRecordEditing'

export type WatchedEdit = Pick<RecordEditing, 'isUnsaved' | 'isRecordGone' | 'plainText' | 'cancel'>

interface EditWatch {
  edit: ShallowRef<WatchedEdit | null>
  /** True when there is nothing to lose, or the person has given it up. */
  mayGiveUp(): Promise<boolean>
}

const EDIT_WATCH: InjectionKey<EditWatch> = Symbol('editWatch')

export const provideEditWatch = (watch: EditWatch): void => provide(EDIT_WATCH, watch)

/** Returns the page's question. */
export function joinEditWatch(edit: WatchedEdit): EditWatch['mayGiveUp'] {
  const page = inject(EDIT_WATCH, null)
  if (!page) return async () => true
  page.edit.value = edit
  onScopeDispose(() => {
    if (page.edit.value === edit) page.edit.value = null
  })
  return page.mayGiveUp
}
