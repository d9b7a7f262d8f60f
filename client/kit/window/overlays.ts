import { computed, onScopeDispose, ref, watch, type Ref } from 'vue'

const count = ref(0)

/** Something covers the page: rails, gestures and page close actions stand still. */
export const hasOpenOverlay = computed(() => count.value > 0)

/** Counts the caller as one open overlay while `open` is true. */
export function useOverlayCounter(open: Readonly<Ref<boolean>>): void {
  let counted = false
  const follow = (isOpen: boolean): void => {
    if (isOpen === counted) return
    counted = isOpen
    count.value += isOpen ? 1 : -1
  }
  watch(open, follow, { immediate: true, flush: 'sync' })
  onScopeDispose(() => follow(false))
}
