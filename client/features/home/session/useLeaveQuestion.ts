import { useEventListener } from '@vueuse/core'
import { staysOnPage } from '@/core/leaving'
import { meetingPort } from '@/core/meeting'
import { isBrowser } from '@/core/platform'

/**
 * A browser asks before a reload or a closed tab ends the meeting. The desktop window would refuse to
 * close, without a word.
 */
export function useLeaveQuestion(): void {
  const isAsked = (): boolean => isBrowser() && meetingPort.isInMeeting() && !staysOnPage()
  // Asked again when it happens: a sign-out ends the meeting and may load the page anew at once.
  useEventListener(
    () => (isAsked() ? window : null),
    'beforeunload',
    (event) => isAsked() && event.preventDefault(),
  )
}
