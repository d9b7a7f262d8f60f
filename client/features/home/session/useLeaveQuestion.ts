import { lostWithPage } from '@/core/meeting'
import { askBeforeUnload } from '@/kit/askBeforeUnload'

/** A reload or a closed tab would end the meeting, or take its only text. */
export const useLeaveQuestion = (): void => askBeforeUnload(() => lostWithPage() !== null)
