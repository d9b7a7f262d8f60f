import { isGone } from '@/core/http'
import { noteWorded } from '@/kit/toast'

/**
 * For a deletion that failed: what another device has deleted, or an earlier try whose answer was lost, is gone as
 * it should be. Any other failure is passed on.
 */
export function acceptGone(error: unknown): void {
  if (!isGone(error)) throw error
  noteWorded()
}
