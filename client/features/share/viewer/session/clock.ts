/** How long the presentation has run: counted here, and moved forward by what the service says. */
import { ref } from 'vue'

const TICK_MS = 1000
/** A smaller lead of the service would only make the seconds stumble. */
const TOLERATED_LEAD_SECONDS = 3

export function createClock() {
  const elapsedSeconds = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined
  let countedUntil = 0

  /** Timers of a hidden page come late, so the seconds are taken from the time that has passed. */
  function tick(): void {
    const passed = Math.max(0, Math.floor((Date.now() - countedUntil) / TICK_MS))
    elapsedSeconds.value += passed
    countedUntil += passed * TICK_MS
  }

  function run(isRunning: boolean): void {
    if (isRunning === (timer !== undefined)) return
    clearInterval(timer)
    countedUntil = Date.now()
    timer = isRunning ? setInterval(tick, TICK_MS) : undefined
  }

  function advanceTo(seconds: number | undefined): void {
    const told = Math.floor(seconds ?? 0)
    if (told <= 0 || (elapsedSeconds.value > 0 && told - elapsedSeconds.value <= TOLERATED_LEAD_SECONDS))
      return
    elapsedSeconds.value = told
    countedUntil = Date.now()
  }

  return {
    elapsedSeconds,
    run,
    advanceTo,
    reset(): void {
      run(false)
      elapsedSeconds.value = 0
    },
  }
}
