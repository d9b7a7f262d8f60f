import { ref } from 'vue'
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'

export const DIALOG_Z_INDEX = 3100
/** For dialogs that may open over a menu. */
export const TOP_DIALOG_Z_INDEX = 6000
export const NAME_MAX_LENGTH = 50

/** The request behind a dialog's button: one at a time, and its outcome told. */
export function useDialogRequest() {
  const isBusy = ref(false)

  /** Whether it succeeded. */
  async function run(request: () => Promise<unknown>, told: { done: MessageKey; failed: MessageKey }) {
    if (isBusy.value) return false
    isBusy.value = true
    try {
      await request()
      toast.success(t(told.done))
      return true
    } catch (error) {
      console.error('[TransTask]', t(told.failed), error)
      toast.error(t(told.failed))
      return false
    } finally {
      isBusy.value = false
    }
  }

  return { isBusy, run }
}
