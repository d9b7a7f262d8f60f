/*
 * Keeps the window's inner size in refs that follow its resize events, and derives the breakpoints
 * from them.
 */
import { useEventListener } from '@vueuse/core'
import { computed, ref } from 'vue'

/**
 * The limits themselves are outside: 640 is not mobile, 639 is, and that counts as medium too.
 */
const MEDIUM_WIDTH = 1000
const MOBILE_WIDTH = 640
const COMPACT_HEIGHT = 450

/** The window's size and the three breakpoints of the whole client. */
export function useWindowSize() {
  const width = ref(window.innerWidth)
  const height = ref(window.innerHeight)
  const read = (): void => {
    width.value = window.innerWidth
    height.value = window.innerHeight
  }
  useEventListener(window, 'resize', read)
  return {
    width,
    height,
    isMediumWidth: computed(() => width.value < MEDIUM_WIDTH),
    isMobileWidth: computed(() => width.value < MOBILE_WIDTH),
    isCompactHeight: computed(() => height.value < COMPACT_HEIGHT),
  }
}
