/** Plays one clip and watches over it, since an element may freeze or be paused without a word. */
const START_TIMEOUT_MS = 30_000
const HOLD_AFTER_MS = 800
const POLL_MS = 500
const STALL_MS = 3000
/**
 * Playback must move by more than this, in seconds, to count as alive. The comparison is with the
 * last noted position, so small steps add up.
 */
const LEAST_PROGRESS_S = 0.03

/** `held`: the system paused the clip and left it so. */
export type PlaybackOutcome = 'ended' | 'held' | 'cancelled'

/** Fails with "playback_failed". An empty `outputId` is the system's default. */
export function watchTrialAudioPlayback(
  element: HTMLAudioElement,
  signal: AbortSignal,
  isWanted: () => boolean,
  outputId: string,
): Promise<PlaybackOutcome> {
  return new Promise((resolve, reject) => {
    let isOver = false
    let holdTimer: ReturnType<typeof setTimeout> | undefined
    let poll: ReturnType<typeof setInterval> | undefined
    let progress = { position: 0, at: 0 }
    let wasNudged = false

    function end(outcome: PlaybackOutcome | 'failed'): void {
      // `begin` may still be waiting for the output device. It reads this flag so that the clip
      // does not start after the outcome is settled.
      isOver = true
      clearTimeout(startTimer)
      clearTimeout(holdTimer)
      clearInterval(poll)
      signal.removeEventListener('abort', cancel)
      for (const [name, handler] of handlers) element.removeEventListener(name, handler)
      if (outcome === 'failed') reject(new Error('playback_failed'))
      else resolve(outcome)
    }
    const cancel = (): void => end('cancelled')
    const fail = (): void => end('failed')
    // Wraps handlers and timers so that an unwanted clip ends as cancelled, even if what arrived
    // was an error.
    const whileWanted = (act: () => void) => (): void => (signal.aborted || !isWanted() ? cancel() : act())
    const noteProgress = (): void => void (progress = { position: element.currentTime, at: Date.now() })

    function checkProgress(): void {
      if (element.paused) return
      if (element.currentTime - progress.position > LEAST_PROGRESS_S) return noteProgress()
      if (Date.now() - progress.at < STALL_MS) return
      // The clip gets a single nudge, even if it recovers in between. A clip that stays frozen
      // fails after two stall periods, about 6 seconds.
      if (wasNudged) return fail()
      wasNudged = true
      noteProgress()
      try {
        // A seek to where it stands wakes a frozen decoder.
        element.currentTime = progress.position
      } catch {
        fail()
      }
    }

    function onPlaying(): void {
      // Time spent before the start or in a pause must not count as a stall. Other `playing`
      // events leave the clock alone, or a clip that reports them without moving would never be
      // caught.
      if (holdTimer !== undefined || poll === undefined) noteProgress()
      clearTimeout(startTimer)
      clearTimeout(holdTimer)
      holdTimer = undefined
      poll ??= setInterval(whileWanted(checkProgress), POLL_MS)
    }

    function onPause(): void {
      // Browsers send `pause` just before `ended` when a clip runs out, so that pause is the end
      // and not a hold.
      if (element.ended) return end('ended')
      const hold = (): void => void (element.paused && !element.ended && end('held'))
      // A second pause does not extend the wait, and `playing` within 800 ms calls it off.
      holdTimer ??= setTimeout(whileWanted(hold), HOLD_AFTER_MS)
    }

    async function begin(): Promise<void> {
      await element.setSinkId?.(outputId)
      if (isOver) return
      if (signal.aborted || !isWanted()) cancel()
      else await element.play()
    }

    const handlers = Object.entries({
      playing: onPlaying,
      pause: onPause,
      ended: () => end('ended'),
      error: fail,
    }).map(([name, handler]) => [name, whileWanted(handler)] as const)
    const startTimer = setTimeout(fail, START_TIMEOUT_MS)
    for (const [name, handler] of handlers) element.addEventListener(name, handler)
    // An abort from before this line sends no event; `begin` checks the signal itself.
    signal.addEventListener('abort', cancel)
    begin().catch(fail)
  })
}
