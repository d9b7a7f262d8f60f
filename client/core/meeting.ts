import { definePort } from './port'
import { holdMarkOf, isMarkHeld } from './windowMarks'

const MEETING_MARK = 'rovuze-meeting'

export interface MeetingPort {
  /** One's own task or call is under way. Reactive. */
  isInMeeting(): boolean
}

/** For whatever would end a meeting or cover its controls, and so has to wait. */
export const meetingPort = definePort<MeetingPort>({ isInMeeting: () => false })

/** Lets the other windows know of a meeting here: one's own, or somebody else's presentation that is watched. */
export const announceMeeting = (isUnderWay = (): boolean => meetingPort.isInMeeting()): void =>
  holdMarkOf(() => (isUnderWay() ? MEETING_MARK : null))

/** Whether signing out would end something in this or another window of the browser. */
export const isMeetingInAnyWindow = async (): Promise<boolean> =>
  meetingPort.isInMeeting() || (await isMarkHeld(MEETING_MARK))
