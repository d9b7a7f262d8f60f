/** Lets the page around a record know of the edit that is going on in it. */
import { inject, type InjectionKey, onScopeDispose, provide, type ShallowRef } from 'vue'
import type { RecordEditing } from './useRecordEditing'

export type WatchedEdit = Pick<RecordEditing, 'isUnsaved' | 'isSaving' | 'plainText' | 'cancel'>

const EDIT_WATCH: InjectionKey<ShallowRef<WatchedEdit | null>> = Symbol('editWatch')

export const provideEditWatch = (edit: ShallowRef<WatchedEdit | null>): void => provide(EDIT_WATCH, edit)

export function joinEditWatch(edit: WatchedEdit): void {
  const watched = inject(EDIT_WATCH, null)
  if (!watched) return
  watched.value = edit
  onScopeDispose(() => {
    if (watched.value === edit) watched.value = null
  })
}
