/** Draws a long list a little at a time, so that its first screen doesn't wait for the rest. */
import { useEventListener } from '@vueuse/core'
import { nextTick, onScopeDispose, ref, watch } from 'vue'

const SLICE_MS = 8
/** Whoever types comes first: the rest waits for a pause. */
const TYPING_PAUSE_MS = 300

export function useGradualCount(total: () => number) {
  const drawn = ref(Math.min(1, total()))
  let timer: ReturnType<typeof setTimeout> | undefined

  async function drawSlice(): Promise<void> {
    const end = performance.now() + SLICE_MS
    while (drawn.value < total() && performance.now() < end) {
      drawn.value += 1
      await nextTick()
    }
    drawIn(0)
  }
  function drawIn(delayMs: number): void {
    clearTimeout(timer)
    if (drawn.value < total()) timer = setTimeout(drawSlice, delayMs)
  }
  function drawAll(): Promise<void> {
    drawn.value = total()
    return nextTick()
  }

  watch(total, () => drawIn(0), { immediate: true })
  useEventListener(window, 'input', () => drawIn(TYPING_PAUSE_MS), { capture: true, passive: true })
  useEventListener(window, 'beforeprint', drawAll)
  onScopeDispose(() => clearTimeout(timer))

  return { drawn, drawAll }
}
