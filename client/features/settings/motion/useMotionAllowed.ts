/*
 * Tells whether animations may run: not while the system asks for reduced motion, nor in harness
 * mode; a changed system setting takes effect at once.
 */
import { useMediaQuery } from '@vueuse/core'
import { computed, type ComputedRef } from 'vue'
import { isHarnessMode } from '@/core/platform'

/** For what slides from one place to another. */
export const SLIDE_EASING = 'cubic-bezier(0.22, 1, 0.36, 1)'

export function useMotionAllowed(): ComputedRef<boolean> {
  const isReduced = useMediaQuery('(prefers-reduced-motion: reduce)')
  return computed(() => !isReduced.value && !isHarnessMode())
}
