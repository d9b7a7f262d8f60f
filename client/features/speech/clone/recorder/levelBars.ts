/** The outline of a recording as it grows: each bar shows the highest level of its span of time. */
import { ref } from 'vue'
import { barHeight, flatBars, VOICE_CLONE_BAR_COUNT } from '../bars'

export function createLevelBars(longestMs: number) {
  const spanMs = longestMs / VOICE_CLONE_BAR_COUNT
  const waveformBars = ref(flatBars())
  const waveformFilledCount = ref(0)
  let current = 0

  /** A level belongs to the bar that was open while it was heard; bars that were skipped stay flat. */
  function add(level: number, elapsedMs: number): void {
    waveformBars.value[current] = Math.max(waveformBars.value[current]!, barHeight(level))
    current = Math.max(current, Math.min(VOICE_CLONE_BAR_COUNT - 1, Math.floor(elapsedMs / spanMs)))
    waveformFilledCount.value = current + 1
  }

  function clear(): void {
    waveformBars.value = flatBars()
    waveformFilledCount.value = current = 0
  }

  return { waveformBars, waveformFilledCount, add, clear }
}
