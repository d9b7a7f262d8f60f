/*
 * Offers the session that the presentation port holds or, failing that, one fetched when the
 * dialog opens. Both pass the same check against the current task, so a session of another task
 * counts as none.
 */
import { computed, type ComputedRef, type Ref, shallowRef, watch } from 'vue'
import { isSameId } from '@/core/account'
import { useTransRecordStore } from '@/realtime/task'
import { presentationPort, type ShareSession } from '../ports'

/** The share of the running task; asked of the service when nobody here holds it. */
export function useTaskShare(isOpen: Readonly<Ref<boolean>>): ComputedRef<ShareSession | null> {
  const task = useTransRecordStore()
  const fetched = shallowRef<ShareSession | null>(null)

  const isOfTask = (session: ShareSession | null): session is ShareSession =>
    session !== null && task.currentTaskId !== null && isSameId(session.hostTaskId, task.currentTaskId)
  const held = computed(() => [presentationPort.session(), fetched.value].find(isOfTask) ?? null)

  watch(
    [isOpen, () => task.currentTaskId],
    async ([open, taskId], _, onCleanup) => {
      // Forgets the earlier answer first, so that each opening and each new task asks afresh
      // unless the port holds the share.
      fetched.value = null
      if (!open || taskId === null || !task.speechShareModeEnabled || held.value) return
      let isCurrent = true
      // Runs when the dialog closes or the task changes, so that a late answer is dropped.
      onCleanup(() => (isCurrent = false))
      try {
        const session = await presentationPort.fetchSession()
        if (isCurrent) fetched.value = session
      } catch (error) {
        console.warn('[StopTransConfirmDialog] the share could not be loaded:', error)
      }
    },
    { immediate: true },
  )
  return held
}
