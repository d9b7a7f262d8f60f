import { toast } from '@/kit/toast'

const SHORT_NOTICE_MS = 1500

/** A short notice of the speech controls, which goes by itself. */
export function showPlainToast(message: string, duration = SHORT_NOTICE_MS): void {
  toast.info({ message, duration, showClose: false })
}
