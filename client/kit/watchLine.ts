import { onScopeDispose } from 'vue'
import { watchServiceReturn } from '@/core/http'
import { retryNow } from '@/core/retryLoading'

const ASK_AFTER_MS = 2000
const LONGEST_PAUSE_MS = 60_000

/**
 * For as long as somebody waits for something: they are told when the line is why, and parts of the client that
 * couldn't be had are fetched as soon as it is back. What comes in time costs no question.
 */
export function watchLineWhileWaiting(): () => void {
  let stopWatching: (() => void) | undefined
  let timer: ReturnType<typeof setTimeout>
  function askAfter(pauseMs: number): void {
    timer = setTimeout(() => {
      stopWatching?.()
      stopWatching = watchServiceReturn(retryNow)
      // A line that stood a moment ago may be lost by now. But some things stay away for hours on a fine one.
      askAfter(Math.min(4 * pauseMs, LONGEST_PAUSE_MS))
    }, pauseMs)
  }
  askAfter(ASK_AFTER_MS)
  return () => {
    clearTimeout(timer)
    stopWatching?.()
  }
}

/** For a component that stands where something is on its way. */
export const useLineWatch = (): void => onScopeDispose(watchLineWhileWaiting())
