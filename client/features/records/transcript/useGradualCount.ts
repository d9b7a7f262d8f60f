/** Draws a long list a little at a time, so that its first screen doesn't wait for the rest. */
import { useEventListener } from '@vueuse/core'
import { getCurrentInstance, nextTick, onScopeDispose, ref, watch } from 'vue'
import { whenIdle } from '@/kit/whenIdle'

const SLICE_MS = 8
/** Whoever types comes first: the rest waits for a pause. */
const TYPING_PAUSE_MS = 300
/** Between frames, or a slice would delay the one that shows the first screen. */
const BETWEEN_FRAMES = { atLatestMs: 100, withoutIdleMs: 16 }

export function useGradualCount(total: () => number) {
  const owner = getCurrentInstance()!
  const drawn = ref(Math.min(1, total()))
  let callOff = (): void => {}

  async function drawSlice(): Promise<void> {
    const end = performance.now() + SLICE_MS
    while (drawn.value < total() && performance.now() < end) {
      drawn.value += 1
      await nextTick()
    }
    drawOn()
  }
  function drawOn(): void {
    callOff()
    if (drawn.value < total()) callOff = whenIdle(drawSlice, BETWEEN_FRAMES)
  }
  function pause(): void {
    callOff()
    const timer = setTimeout(drawOn, TYPING_PAUSE_MS)
    callOff = () => clearTimeout(timer)
  }
  function drawAll(): Promise<void> {
    drawn.value = total()
    // Firefox prints the page before Vue's own update.
    owner.update()
    return nextTick()
  }

  watch(total, drawOn, { immediate: true })
  useEventListener(window, 'input', () => drawn.value < total() && pause(), { capture: true, passive: true })
  useEventListener(window, 'beforeprint', drawAll)
  onScopeDispose(() => callOff())

  return { drawn, drawAll }
}
