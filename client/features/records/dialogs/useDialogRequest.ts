import { type Ref, ref, watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'

export const DIALOG_Z_INDEX = 3100
/** For dialogs that may open over a menu. */
export const TOP_DIALOG_Z_INDEX = 6000
export const NAME_MAX_LENGTH = 50

/** The request behind a dialog's button: one at a time, and its outcome told. Success closes the dialog. */
export function useDialogRequest(isOpen: Ref<boolean>, { closesOnFailure = false } = {}) {
  const isBusy = ref(false)
  const openings = createLatest()
  // Closed while it waits and opened again, the dialog asks about something else.
  watch(
    isOpen,
    () => {
      openings.cancel()
      isBusy.value = false
    },
    { flush: 'sync' },
  )

  /** Whether it succeeded. */
  async function run(
    request: () => Promise<unknown>,
    told: { done: MessageKey; failed: MessageKey },
  ): Promise<boolean> {
    if (isBusy.value) return false
    isBusy.value = true
    const isSameOpening = openings.hold()
    let isDone = true
    try {
      await request()
      toast.success(t(told.done))
    } catch (error) {
      isDone = false
      const message = t(told.failed)
      console.error('[TransTask]', message, error)
      // Whoever has closed the dialog takes it for done, and may be looking elsewhere.
      toast.error(isSameOpening() ? message : { message, duration: 0, showClose: true })
    }
    if (isSameOpening()) {
      isBusy.value = false
      if (isDone || closesOnFailure) isOpen.value = false
    }
    return isDone
  }

  return { isBusy, run }
}
