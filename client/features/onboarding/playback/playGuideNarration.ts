/** Plays a narration through an audio graph, which iOS lets start where it would refuse an audio element. */
import { withinTime } from '@shared/util/time'

const RESUME_TIMEOUT_MS = 1200
const FADE_IN_S = 0.012
const FADE_OUT_S = 0.025
const STOP_FADE_S = 0.015
/**
 * Just after the 15 ms fade, so the source stops in silence. The context closes later still, at 35
 * ms.
 */
const STOP_SOURCE_S = 0.016
const CLOSE_AFTER_MS = 35

/** The result stops it; without one there is no audio graph. */
export type NarrationPlayer = (
  url: string,
  onEnded: () => void,
  onFailed: () => void,
) => (() => void) | undefined

const warn = (error: unknown): void => console.warn('[Onboarding] The narration:', error)

function createContext(): AudioContext | undefined {
  try {
    return new AudioContext()
  } catch (error) {
    warn(error)
    return undefined
  }
}

async function fetchSound(context: AudioContext, url: string, signal: AbortSignal): Promise<AudioBuffer> {
  const response = await fetch(url, { signal })
  // A fetch doesn't reject on a status such as 404, so this has to turn it into a failure.
  if (!response.ok) throw new Error(`Status ${response.status}`)
  return context.decodeAudioData(await response.arrayBuffer())
}

/** The system suspends a context whenever the app steps back. */
function keepRunning(context: AudioContext, signal: AbortSignal): void {
  function resume(): void {
    // Closing a context also changes its state, and a closed one can't be resumed, so it is left
    // out here.
    if (!document.hidden && context.state !== 'closed' && context.state !== 'running')
      context.resume().catch(warn)
  }
  document.addEventListener('visibilitychange', resume, { signal })
  window.addEventListener('focus', resume, { signal })
  context.addEventListener('statechange', resume, { signal })
}

/** The short fades keep it from clicking. */
function startFaded(context: AudioContext, buffer: AudioBuffer) {
  const source = context.createBufferSource()
  const stage = context.createGain()
  // All times are counted from this moment. A clip of 2 s rises until 0.012 s, holds until 1.975 s
  // and reaches zero at 2 s.
  const now = context.currentTime
  stage.gain.setValueAtTime(0, now)
  stage.gain.linearRampToValueAtTime(1, now + FADE_IN_S)
  // In a clip shorter than both fades together the hold would begin before the rise is over. At
  // 0.03 s that would be 0.005 s, so 0.012 s is used.
  stage.gain.setValueAtTime(1, now + Math.max(FADE_IN_S, buffer.duration - FADE_OUT_S))
  stage.gain.linearRampToValueAtTime(0, now + buffer.duration)
  source.buffer = buffer
  source.connect(stage).connect(context.destination)
  source.start()
  return { source, gain: stage.gain }
}

/**
 * Returns the stop function at once, while loading and playing go on by themselves. At most one of
 * the two callbacks is called, and neither after a stop by the caller.
 */
export const playGuideNarration: NarrationPlayer = (url, onEnded, onFailed) => {
  const context = createContext()
  if (!context) return undefined
  const stopped = new AbortController()
  const { signal } = stopped
  let playing: ReturnType<typeof startFaded> | undefined

  const stop = (): void => {
    if (signal.aborted) return
    // Aborting ends the download, removes the listeners that would resume the context, and marks
    // every later report as void.
    stopped.abort()
    const close = (): void => void context.close().catch(warn)
    // Nothing can be heard yet, or any longer, so no fade is needed.
    if (!playing || context.state !== 'running') return close()
    const { source, gain } = playing
    const now = context.currentTime
    // The level is read before the planned changes are cancelled and then set as a fixed point, so
    // the fade begins at the present loudness instead of jumping.
    const level = gain.value
    gain.cancelScheduledValues(now)
    gain.setValueAtTime(level, now)
    gain.linearRampToValueAtTime(0, now + STOP_FADE_S)
    source.stop(now + STOP_SOURCE_S)
    setTimeout(close, CLOSE_AFTER_MS)
  }

  const endWith = (report: () => void) => (): void => {
    if (signal.aborted) return
    // The source is already over, so forgetting it lets stop close the context without a fade.
    playing = undefined
    stop()
    report()
  }

  const play = async (): Promise<void> => {
    // The resume is asked for before anything is awaited, so it still falls within the caller's
    // own turn, such as a press.
    const resumed = context.state === 'running' ? null : withinTime(RESUME_TIMEOUT_MS, context.resume())
    const [buffer] = await Promise.all([fetchSound(context, url, signal), resumed])
    // The caller may have stopped during the loading; starting now would play into a context that
    // is closing.
    if (signal.aborted) return
    if (context.state !== 'running') throw new Error('The audio context is suspended')
    keepRunning(context, signal)
    playing = startFaded(context, buffer)
    playing.source.addEventListener('ended', endWith(onEnded))
  }

  // A stop during the download also lands here as a rejection, but endWith then reports nothing.
  play().catch(endWith(onFailed))
  return stop
}
