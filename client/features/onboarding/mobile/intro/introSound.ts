/** The sound of the first page. iOS refuses it without a touch and stops it in the background, so it is tried again there. */
import { isIosApp, isIosBrowser } from '@/core/platform'
import { fieldsOf } from '@shared/util/record'
import { INTRO_SOUND_URL } from '../../content/media'

const RETRY_DELAY_MS = 250
const PASSING_REFUSALS: readonly unknown[] = ['NotAllowedError', 'AbortError']

/**
 * The attempt to play is shared by the first start, the timer and the events. It can be repeated
 * freely, because it does nothing while the sound plays or after it has ended or been released.
 */
export function createIntroSound() {
  const sound = new Audio(INTRO_SOUND_URL)
  const isIos = isIosApp() || isIosBrowser()
  const listening = new AbortController()
  const { signal } = listening
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  sound.preload = 'auto'

  // Final: the abort removes the listeners and blocks later attempts. It comes before the pause,
  // which would otherwise arm a retry.
  function release(): void {
    listening.abort()
    clearTimeout(retryTimer)
    sound.pause()
  }

  function armRetry(): void {
    document.addEventListener('click', attempt, { signal })
    // The timer is never reset, so there is at most one timed retry. After that a click, a focus
    // or a return to the page has to bring the next.
    if (!document.hidden) retryTimer ??= setTimeout(attempt, RETRY_DELAY_MS)
  }

  async function attempt(): Promise<void> {
    if (signal.aborted || !sound.paused || sound.ended || (isIos && document.hidden)) return
    try {
      await sound.play()
      document.removeEventListener('click', attempt)
    } catch (error) {
      // Releasing the sound while play is pending rejects it, which is no reason for a retry or a
      // message.
      if (signal.aborted) return
      if (isIos && PASSING_REFUSALS.includes(fieldsOf(error).name)) return armRetry()
      console.debug('[MobileOnboarding] the intro stays silent:', error)
      release()
    }
  }

  function play(): void {
    sound.addEventListener('ended', release, { signal })
    if (isIos) {
      window.addEventListener('focus', attempt, { signal })
      document.addEventListener('visibilitychange', attempt, { signal })
      // A sound that ends also reports a pause first. The release on "ended" then clears the timer
      // armed here.
      sound.addEventListener('pause', armRetry, { signal })
    }
    void attempt()
  }

  return { play, release }
}
