import { onMounted, type Ref, shallowRef, watchPostEffect } from 'vue'
import type { Position, PositionOptions } from './position'

const PRELOAD_AFTER_MS = 1000

const positioning = shallowRef<typeof import('./position')>()
let preloadTimer: ReturnType<typeof setTimeout> | undefined

/** Answers whether it has arrived. After a failure the next opening asks again. */
export async function loadPositioning(): Promise<boolean> {
  try {
    positioning.value ??= await import('./position')
    return true
  } catch (error) {
    console.warn('[FloatingBox] The positioning was not loaded:', error)
    return false
  }
}

/** Where a box stands; nothing until that is known. */
export function usePosition(
  box: Readonly<Ref<HTMLElement | null>>,
  anchor: () => Element | null | undefined,
  options: () => PositionOptions,
): Readonly<Ref<Position | undefined>> {
  const position = shallowRef<Position>()

  async function loadOrStandBelow(element: Element): Promise<void> {
    if ((await loadPositioning()) || !box.value) return
    const { left, bottom } = element.getBoundingClientRect()
    const furthest = window.innerWidth - box.value.offsetWidth - options().margin
    position.value = { left: Math.min(left, furthest), top: bottom + options().gap }
  }

  watchPostEffect((onCleanup) => {
    if (!box.value) {
      position.value = undefined
      return
    }
    const element = anchor()
    if (!element) return
    if (!positioning.value) return void loadOrStandBelow(element)
    onCleanup(positioning.value.followAnchor(element, box.value, options(), (to) => (position.value = to)))
  })
  onMounted(() => {
    if (!positioning.value) preloadTimer ??= setTimeout(loadPositioning, PRELOAD_AFTER_MS)
  })
  return position
}
