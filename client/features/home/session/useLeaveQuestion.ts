import { meetingPort } from '@/core/meeting'
import { askBeforeUnload } from '@/kit/askBeforeUnload'

/** A reload or a closed tab would end the meeting. */
export const useLeaveQuestion = (): void => askBeforeUnload(() => meetingPort.isInMeeting())
