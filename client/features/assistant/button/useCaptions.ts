import { computed, type ComputedRef, ref, watch } from 'vue'

const CAPTION_MS = 5100

export interface CaptionOptions {
  /** Each is shown once, and then the first one stays: words that move draw the eye away from the transcript. */
  texts(): readonly string[]
  /** Somebody can see them. */
  isActive(): boolean
}

/** The caption to draw. */
export function useCaptions({ texts, isActive }: CaptionOptions): ComputedRef<string> {
  const turn = ref(0)

  watch(
    [() => JSON.stringify(texts()), isActive],
    (_now, _before, onCleanup) => {
      if (!isActive()) return
      turn.value = 0
      const timer = setInterval(() => {
        turn.value = (turn.value + 1) % texts().length
        if (turn.value === 0) clearInterval(timer)
      }, CAPTION_MS)
      onCleanup(() => clearInterval(timer))
    },
    { immediate: true },
  )
  return computed(() => texts()[turn.value] ?? texts()[0] ?? '')
}
