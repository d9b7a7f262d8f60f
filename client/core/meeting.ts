import { type Ref, ref, watch } from 'vue'
import type { AuthCredentials } from './credentials/record'
import { definePort } from './port'
import { holdMarkOf, isMarkHeld } from './windowMarks'

export interface MeetingPort {
  /** One's own task or call is under way. Reactive. */
  isInMeeting(): boolean
  /** The screen has the text of a meeting that is over, and nobody can open its record. Reactive. */
  hasOnlyCopy(): boolean
  /** Ends one's own task or call as its End button does. */
  endMeeting(): Promise<void>
  /**
   * Tells the service of every end that it hasn't heard yet from the owner of a credential, whoever is signed in now.
   * Rejects while it can't be reached.
   */
  sendEndsOf(credential: AuthCredentials): Promise<unknown>
}

/** For whatever would end a meeting or cover its controls, and so has to wait. */
export const meetingPort = definePort<MeetingPort>({
  isInMeeting: () => false,
  hasOnlyCopy: () => false,
  endMeeting: () => Promise.resolve(),
  sendEndsOf: () => Promise.resolve(),
})

/** What a person may lose: a meeting that is under way, or the only text of one that is over. */
export type MeetingLoss = 'meeting' | 'text'

const MARK_OF: Record<MeetingLoss, string> = { meeting: 'rovuze-meeting', text: 'rovuze-meeting-text' }

/** What goes with this page. Reactive. */
export function lostWithPage(): MeetingLoss | null {
  if (meetingPort.isInMeeting()) return 'meeting'
  return meetingPort.hasOnlyCopy() ? 'text' : null
}

/** Lets the other windows know of it. Somebody else's presentation that is watched counts as a meeting, too. */
export const announceMeeting = (getLoss = lostWithPage): void =>
  holdMarkOf(() => {
    const loss = getLoss()
    return loss && MARK_OF[loss]
  })

/** What goes with the sign-in, which all windows of the browser share. */
export async function lostWithSignIn(): Promise<MeetingLoss | null> {
  const here = lostWithPage()
  if (here === 'meeting' || (await isMarkHeld(MARK_OF.meeting))) return 'meeting'
  return here ?? ((await isMarkHeld(MARK_OF.text)) ? 'text' : null)
}

/** The same for a question that would cost the sign-in, looked up whenever it is asked. */
export function useLossWithSignIn(isAsked: () => boolean): Readonly<Ref<MeetingLoss | null>> {
  const loss = ref<MeetingLoss | null>(null)
  watch(
    isAsked,
    async (isOpen) => {
      if (isOpen) loss.value = await lostWithSignIn()
    },
    { immediate: true },
  )
  return loss
}
