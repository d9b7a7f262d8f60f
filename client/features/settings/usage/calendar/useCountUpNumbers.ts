/*
 * Animates a pair of numbers towards a source that can change at any time. `countTo` notes the
 * numbers on show, lets `finish` stop the running count and jump to the target, then starts again
 * from the noted numbers in the same synchronous step. If motion isn't allowed, the jump is the
 * result. Hiding the page or asking for reduced motion ends a running count the same way, so the
 * display doesn't stick halfway.
 */
import { useDocumentVisibility, usePreferredReducedMotion } from '@vueuse/core'
import { computed, onScopeDispose, type Ref, ref, shallowRef, watch } from 'vue'
import { isHarnessMode } from '@/core/platform'

const COUNT_MS = 650

type Pair = readonly [number, number]

/** Counts from the numbers on show to new ones. */
export function useCountUpNumbers(source: Readonly<Ref<Pair | null>>) {
  const displayed = shallowRef<Pair | null>(null)
  const animating = ref(false)
  const visibility = useDocumentVisibility()
  const motion = usePreferredReducedMotion()
  const mayMove = computed(() => visibility.value === 'visible' && motion.value !== 'reduce')
  let frame = 0

  function finish(): void {
    cancelAnimationFrame(frame)
    animating.value = false
    displayed.value = source.value
  }

  function countTo(target: Pair | null): void {
    const from = displayed.value ?? [0, 0]
    finish()
    if (!target || !mayMove.value || isHarnessMode()) return
    if (from[0] === target[0] && from[1] === target[1]) return
    const startedAt = performance.now()
    const show = (progress: number): void => {
      if (progress >= 1) return finish()
      const eased = 1 - (1 - progress) ** 3
      // Quick at first, slow at the end: from 0 to 100 at half time, `eased` is 1 - 0.125 = 0.875,
      // which shows 87.
      const between = (at: 0 | 1): number => Math.floor(from[at] + (target[at] - from[at]) * eased)
      displayed.value = [between(0), between(1)]
      frame = requestAnimationFrame(() => show((performance.now() - startedAt) / COUNT_MS))
    }
    animating.value = true
    show(0)
  }

  watch(source, countTo, { immediate: true, flush: 'sync' })
  watch(mayMove, finish, { flush: 'sync' })
  onScopeDispose(finish)

  return { displayed, animating }
}
