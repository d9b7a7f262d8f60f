/** How long the presentation has run: counted here, and corrected by what the service says. */
import { ref } from 'vue'

const TICK_MS = 1000
/** A smaller difference would only make the seconds stumble. */
const TOLERATED_SECONDS = 3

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
    if (timer) tick()
    clearInterval(timer)
    countedUntil = Date.now()
    timer = isRunning ? setInterval(tick, TICK_MS) : undefined
  }

  /** The presentation's own time, which stands while its presenter is away, whatever was counted here. */
  function follow(seconds: number | undefined): void {
    if (seconds === undefined) return
    if (timer) tick()
    const told = Math.floor(seconds)
    if (elapsedSeconds.value > 0 && Math.abs(told - elapsedSeconds.value) <= TOLERATED_SECONDS) return
    elapsedSeconds.value = told
    countedUntil = Date.now()
  }

  return {
    elapsedSeconds,
    run,
    follow,
    /** For words, which may come late: they only prove that the presentation has run for so long. */
    advanceTo(seconds: number): void {
      if (seconds > elapsedSeconds.value) follow(seconds)
    },
    reset(): void {
      run(false)
      elapsedSeconds.value = 0
    },
  }
}
