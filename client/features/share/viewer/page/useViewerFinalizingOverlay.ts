/*
 * Runs one 30-second period while a share is finalizing and derives two flags from it: the overlay
 * before the period ends, the notice after. Both are false when nothing is being finalized.
 */
import { useTimeoutFn } from '@vueuse/core'
import { computed, type Ref, ref, watch } from 'vue'

export const FINALIZING_OVERLAY_TIMEOUT_MS = 30_000

export interface FinalizingOverlayOptions {
  finalizing: Readonly<Ref<boolean>>
  onTimedOut(): void
}

/** Blocks the page while the record is being made, and lets the viewer go when that takes long. */
export function useViewerFinalizingOverlay({ finalizing, onTimedOut }: FinalizingOverlayOptions) {
  const isTimedOut = ref(false)
  const period = useTimeoutFn(
    () => {
      isTimedOut.value = true
      onTimedOut()
    },
    FINALIZING_OVERLAY_TIMEOUT_MS,
    { immediate: false },
  )

  function restart(): void {
    isTimedOut.value = false
    if (finalizing.value) period.start()
    else period.stop()
  }
  // Immediate, because a viewer may arrive when finalizing has already begun. A later change
  // clears the timeout and starts or stops the period.
  watch(finalizing, restart, { immediate: true })

  return {
    showFinalizingOverlay: computed(() => finalizing.value && !isTimedOut.value),
    showFinalizingTimeoutNotice: computed(() => finalizing.value && isTimedOut.value),
    restartAfterUserRefresh: restart,
  }
}
