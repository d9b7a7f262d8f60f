import { definePort } from './port'

export interface MeetingPort {
  /** One's own task or call is under way. Reactive. */
  isInMeeting(): boolean
}

/** For whatever would end a meeting or cover its controls, and so has to wait. */
export const meetingPort = definePort<MeetingPort>({ isInMeeting: () => false })
