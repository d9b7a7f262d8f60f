/**
 * Whoever signs out ends their own meetings with it, in every window. That comes first, while the service still takes
 * the sign-in: else an audience or a call's guest would wait for somebody who has gone.
 */
import { answerOr, sleep } from '@shared/util/time'
import { meetingPort } from '../meeting'
import { holdMarkOf, isMarkHeld } from '../windowMarks'

const CHANNEL = 'rovuze-end-meetings'
/** Not held for somebody else's presentation that is watched. */
const OWN_MEETING = 'rovuze-own-meeting'
/** A dead line keeps nobody from signing out. */
const LIMIT_MS = 5000
const CHECK_MS = 100

let ending: Promise<void> | null = null

/** The meeting here ends because its owner signs out: nothing needs to be opened for them any more. */
export const endsWithSignOut = (): boolean => ending !== null

/** A second call joins the first. */
function endHere(): Promise<void> {
  ending ??= answerOr(LIMIT_MS, meetingPort.endMeeting(), undefined)
    .catch((error: unknown) => console.warn('[meeting] not ended before the sign-out:', error))
    .finally(() => (ending = null))
  return ending
}

/** Lets a sign-out in another window end the meeting of this one, and tells of it. */
export function followSignOuts(onCutOff: () => void): void {
  holdMarkOf(() => (meetingPort.isInMeeting() ? OWN_MEETING : null))
  // Missing in old phone shells, which have one window only.
  if (!('BroadcastChannel' in globalThis)) return
  new BroadcastChannel(CHANNEL).onmessage = () => {
    // The window that signs out hears its own call, but is ending its meeting by then.
    if (ending === null && meetingPort.isInMeeting()) onCutOff()
    void endHere()
  }
}

/** Resolves once nothing of one's own runs in any window, or after the time limit. */
export async function endMeetings(): Promise<void> {
  const latest = Date.now() + LIMIT_MS
  if (await isMarkHeld(OWN_MEETING)) {
    const others = new BroadcastChannel(CHANNEL)
    others.postMessage(null)
    others.close()
  }
  await endHere()
  while (Date.now() < latest && (await isMarkHeld(OWN_MEETING))) await sleep(CHECK_MS)
}
