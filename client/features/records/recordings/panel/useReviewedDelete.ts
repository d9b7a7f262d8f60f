/** Checking recordings, and deleting them after a confirmation. */
import { computed, ref, shallowRef, watch } from 'vue'
import { canReviewRecordingDelete } from '@shared/recordingStorage'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { recordingStorageBridge } from '../bridge/bridge'
import { deletedAllReviewedRecordings, recordingDeleteResultParams } from '../bridge/deletion'
import { warnOnly } from '../bridge/log'
import type { ReviewedRecording } from '../library/selection'
import { useLocalRecordingsStore } from '../store'

export function useReviewedDelete() {
  const store = useLocalRecordingsStore()
  // The array stands for one confirmation: confirm compares it by identity, so it must be replaced
  // and not changed in place.
  const pending = shallowRef<ReviewedRecording[]>([])
  const isConfirming = ref(false)

  // Empty when the shell can't delete reviewed recordings, which leaves nothing to check. Orphaned
  // recordings count along with the filtered ones.
  const deletable = computed(() =>
    recordingStorageBridge()?.deleteReviewed
      ? [...store.filtered, ...store.orphaned].filter(canReviewRecordingDelete)
      : [],
  )
  const deletableIds = computed(() => new Set(deletable.value.map((row) => row.id)))
  const checkedIds = computed(() => new Set(store.selected))
  // The length is tested because every() is true for an empty list.
  const isAllChecked = computed(
    () => deletable.value.length > 0 && deletable.value.every((row) => checkedIds.value.has(row.id)),
  )

  function keepSelectionValid(): void {
    // While the list loads or after an error, rows may be absent only for the moment, and pruning
    // then would lose the user's checks. The watcher runs again when either state changes.
    if (!store.selecting || store.loading || store.error) return
    // With nothing left to delete, the selecting mode is left altogether instead of staying open
    // with no choice.
    if (deletableIds.value.size === 0) store.resetSelection()
    else store.selected = store.selected.filter((id) => deletableIds.value.has(id))
  }
  watch([deletableIds, () => store.loading, () => store.error, () => store.selecting], keepSelectionValid, {
    immediate: true,
  })

  // A confirmation never outlives the account or workspace in which it was opened.
  watch(
    () => JSON.stringify(store.snapshotCleanupOwner()),
    () => {
      pending.value = []
      isConfirming.value = false
    },
    { flush: 'sync' },
  )

  function toggleSelecting(): void {
    if (store.selecting) store.resetSelection()
    else store.selecting = deletable.value.length > 0
  }

  function toggle(id: string): void {
    store.selected = checkedIds.value.has(id)
      ? store.selected.filter((other) => other !== id)
      : [...store.selected, id]
  }

  function toggleAll(): void {
    store.selected = isAllChecked.value ? [] : [...deletableIds.value]
  }

  // Ids that can't be deleted now are dropped without notice. The sizes are copied here, so the
  // deletion is bound to the size the user saw, even if the list is refreshed while the dialog is
  // open.
  function ask(ids: readonly string[]): void {
    const asked = new Set(ids)
    const rows = deletable.value.filter((row) => asked.has(row.id))
    if (store.busy || rows.length === 0) return
    pending.value = rows.map(({ id, bytes }) => ({ id, bytes }))
    isConfirming.value = true
  }

  async function confirm(): Promise<void> {
    const items = pending.value
    if (!isConfirming.value || items.length === 0) return
    try {
      const result = await store.remove(items)
      // If the account or workspace changed during the removal, pending holds another array. The
      // result then concerns nobody on the screen, and the dialog's state is no longer this call's
      // to change.
      if (!result || pending.value !== items) return
      if (deletedAllReviewedRecordings(result, items.length)) toast.success(t('delete.success'))
      else toast.error(t('recordings.deleteResult', recordingDeleteResultParams(result)))
    } catch (error) {
      warnOnly('deleting')(error)
      // The same check as above, for a removal that failed: it is logged in any case but shown
      // only to the user who confirmed it.
      if (pending.value !== items) return
      toast.error(t('delete.failed'))
    }
    isConfirming.value = false
  }

  return {
    pending,
    isConfirming,
    deletableIds,
    checkedIds,
    isAllChecked,
    toggleSelecting,
    toggle,
    toggleAll,
    ask,
    confirm,
  }
}
