/*
 * Steps through four captions on a timer while `pending` holds, and starts from the first one
 * again at the next wait.
 */
import { ref, watch } from 'vue'

export type GenerationPhase = 'keyword' | 'context' | 'optimizing' | 'almostReady'

const PHASES: readonly { name: GenerationPhase; ms: number }[] = [
  { name: 'keyword', ms: 1800 },
  { name: 'context', ms: 1800 },
  { name: 'optimizing', ms: 1800 },
  { name: 'almostReady', ms: 2600 },
]

/** The caption of the wait, going round for as long as it lasts. `round` counts the waits. */
export function useGenerationPhase(pending: () => boolean) {
  const phase = ref<GenerationPhase>('keyword')
  const round = ref(0)

  watch(
    pending,
    (isPending, _, onEnd) => {
      if (!isPending) return
      let timer: ReturnType<typeof setTimeout>
      function show(at: number): void {
        // The modulo closes the circle: after 1800 + 1800 + 1800 + 2600 = 8000 ms, `at` is 4 and
        // gives `keyword` again.
        const { name, ms } = PHASES[at % PHASES.length]!
        phase.value = name
        timer = setTimeout(show, ms, at + 1)
      }
      round.value += 1
      show(0)
      // Clears whichever timer was set last, when the wait ends or the scope is disposed.
      onEnd(() => clearTimeout(timer))
    },
    { immediate: true },
  )

  return { phase, round }
}
