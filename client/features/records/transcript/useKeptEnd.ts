/** Whoever has gone to the end of a list stays there while rows turn out higher than they were taken to be. */
import { useEventListener, useResizeObserver } from '@vueuse/core'
import type { Ref } from 'vue'

type ElementRef = Readonly<Ref<HTMLElement | null>>

export function useKeptEnd(view: ElementRef, list: ElementRef, text: () => object): void {
  /** The text at whose end the view stands. What comes in later is still to be read, so the view stays. */
  let endedText: object | null = null

  function look(): void {
    const { scrollTop, clientHeight, scrollHeight } = view.value!
    const isAtEnd = scrollTop > 0 && scrollTop + clientHeight >= scrollHeight - 1
    endedText = isAtEnd ? text() : null
  }
  useEventListener(view, 'scroll', look, { passive: true })
  useResizeObserver(list, () => {
    if (endedText === text()) view.value!.scrollTop = view.value!.scrollHeight
  })
}
