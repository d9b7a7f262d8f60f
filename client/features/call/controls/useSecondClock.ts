import { ref, watch } from 'vue'

const TICK_MS = 1000

/** The time, read anew every second while that is wanted, and once more when it no longer is. */
export function useSecondClock(isRunning: () => boolean) {
  const now = ref(Date.now())
  const tick = (): void => void (now.value = Date.now())
  watch(
    isRunning,
    (runs, _before, onCleanup) => {
      tick()
      if (!runs) return
      const timer = setInterval(tick, TICK_MS)
      onCleanup(() => clearInterval(timer))
    },
    { immediate: true, flush: 'sync' },
  )
  return { now, tick }
}
