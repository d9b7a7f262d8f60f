/** Whoever has gone to the end of a list stays there while rows turn out higher than they were taken to be. */
import { useEventListener, useResizeObserver } from '@vueuse/core'
import type { Ref } from 'vue'

type ElementRef = Readonly<Ref<HTMLElement | null>>

export function useKeptEnd(view: ElementRef, list: ElementRef): void {
  let isAtEnd = false

  function look(): void {
    const { scrollTop, clientHeight, scrollHeight } = view.value!
    isAtEnd = scrollTop > 0 && scrollTop + clientHeight >= scrollHeight - 1
  }
  useEventListener(view, 'scroll', look, { passive: true })
  useResizeObserver(list, () => {
    if (isAtEnd) view.value!.scrollTop = view.value!.scrollHeight
  })
}
