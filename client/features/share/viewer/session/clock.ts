/** How long the presentation has run: counted here, and corrected by what the service says. */
import { ref } from 'vue'

const TICK_MS = 1000
/** A smaller difference would only make the seconds stumble. */
const TOLERATED_SECONDS = 3

export function createClock() {
  const elapsedSeconds = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined
  let countedUntil = 0
  let mayHaveMissedBreak = false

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

  function correct(seconds: number, mayGoBack: boolean): void {
    if (timer) tick()
    const told = Math.floor(seconds)
    const ahead = told - elapsedSeconds.value
    const isOff = ahead > TOLERATED_SECONDS || (mayGoBack && ahead < -TOLERATED_SECONDS)
    // The first time that is told counts. Words without one tell nothing.
    const isFirst = elapsedSeconds.value === 0 && told > 0
    if (!isFirst && !isOff) return
    elapsedSeconds.value = told
    countedUntil = Date.now()
  }

  return {
    elapsedSeconds,
    run,
    /**
     * The presentation's own time, which stands while its presenter is away. The clock goes back only when they
     * leave or return: in between, a service that tells an older time would make it stumble again and again.
     */
    follow(seconds: number | undefined, isRunning: boolean): void {
      const turns = isRunning !== (timer !== undefined)
      if (seconds !== undefined) correct(seconds, turns || mayHaveMissedBreak)
      mayHaveMissedBreak = false
      run(isRunning)
    },
    /** Nobody has told for a while whether the presenter was there. */
    doubt: (): void => void (mayHaveMissedBreak = true),
    /** For words, which may come late: they only prove that the presentation has run for so long. */
    advanceTo: (seconds: number): void => correct(seconds, false),
    reset(): void {
      run(false)
      elapsedSeconds.value = 0
    },
  }
}
