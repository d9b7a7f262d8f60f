import { useThrottleFn } from '@vueuse/core'

const NEAR_END_PX = 50
const PAUSE_MS = 200

/** A scroll listener that calls back near the end of its element. */
export function onScrollEnd(reached: () => void): (event: Event) => void {
  function check({ target }: Event): void {
    if (!(target instanceof Element) || !target.isConnected) return
    if (target.scrollHeight - target.scrollTop - target.clientHeight <= NEAR_END_PX) reached()
  }
  // The last event counts too: it is the one at the end.
  return useThrottleFn(check, PAUSE_MS, true)
}
