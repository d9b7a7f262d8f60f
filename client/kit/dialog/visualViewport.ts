/*
 * Keeps reactive bounds of the visible page while enabled, falling back to the window's inner size
 * where there is no visual viewport. Callers get them read-only, with refresh to ask for a new
 * reading.
 */
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, reactive, readonly, watch, type Ref } from 'vue'

/** Follows the part of the page that an on-screen keyboard leaves visible, at most once a frame. */
export function useVisualViewportBounds(enabled: Readonly<Ref<boolean>>) {
  const bounds = reactive({ top: 0, left: 0, width: 0, height: 0 })
  let frame = 0

  const read = (): void => {
    const visible = window.visualViewport
    bounds.top = visible?.offsetTop ?? 0
    bounds.left = visible?.offsetLeft ?? 0
    bounds.width = visible?.width ?? window.innerWidth
    bounds.height = visible?.height ?? window.innerHeight
  }
  const refresh = (): void => {
    // Dropping the waiting frame lets a burst of events end in a single read.
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(read)
  }
  const sources = (): EventTarget[] => (enabled.value ? [window, window.visualViewport ?? []].flat() : [])

  useEventListener(sources, ['resize', 'scroll'], refresh)
  // Reads at once, without waiting for an event; when disabled, the last bounds stay.
  watch(enabled, (isOn) => (isOn ? read() : cancelAnimationFrame(frame)), { immediate: true })
  onScopeDispose(() => cancelAnimationFrame(frame))
  return { bounds: readonly(bounds), refresh }
}
