import { type Ref, shallowRef, watch } from 'vue'

const CAPTION_MS = 5000
const GAP_MS = 100

export interface Caption {
  id: number
  text: string
}

export interface CaptionOptions {
  /** Shown in turn; one alone stands still. */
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
      function show(index: number): void {
        const text = texts()[index] ?? ''
        if (captions.value[0]?.text !== text) captions.value = [{ id: ++lastId, text }]
        if (texts().length < 2) return
        timer = setTimeout(() => {
          captions.value = []
          timer = setTimeout(show, GAP_MS, (index + 1) % texts().length)
        }, CAPTION_MS)
      }
      show(0)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true },
  )
  return captions
}
