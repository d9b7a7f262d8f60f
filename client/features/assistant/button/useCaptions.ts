import { type Ref, shallowRef, watch } from 'vue'

const CAPTION_MS = 5000
const GAP_MS = 100

export interface Caption {
  id: number
  text: string
}

export interface CaptionOptions {
  /** Each is shown once, and then the first one stays: words that move draw the eye away from the transcript. */
  texts(): readonly string[]
  /** Somebody can see them. */
  isActive(): boolean
}

/** The caption to draw: none for a moment, between the one that leaves and the one that comes. */
export function useCaptions({ texts, isActive }: CaptionOptions): Readonly<Ref<Caption[]>> {
  const captions = shallowRef<Caption[]>([{ id: 0, text: texts()[0] ?? '' }])
  let lastId = 0

  watch(
    [() => JSON.stringify(texts()), isActive],
    (_now, _before, onCleanup) => {
      if (!isActive()) return
      let timer: ReturnType<typeof setTimeout> | undefined
      function show(turn: number): void {
        const count = texts().length
        const text = texts()[turn % count] ?? ''
        if (captions.value[0]?.text !== text) captions.value = [{ id: ++lastId, text }]
        if (count < 2 || turn === count) return
        timer = setTimeout(() => {
          captions.value = []
          timer = setTimeout(show, GAP_MS, turn + 1)
        }, CAPTION_MS)
      }
      show(0)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true },
  )
  return captions
}
