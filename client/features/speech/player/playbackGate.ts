/** Holds the next clip back while somebody is still talking. */
import { ref } from 'vue'
import { steadyTimers } from '@/core/timers'

/**
 * Starts open, so the first clip needs no quiet before it.
 */
export function createPlaybackGate(delaySeconds: () => number, onOpened: () => void) {
  const isOpen = ref(true)
  let cancelReopening = (): void => {}

  function open(): void {
    cancelReopening()
    if (isOpen.value) return
    isOpen.value = true
    onOpened()
  }

  function noteSpeech(): void {
    // Zero or less means no waiting, and opens a gate that an earlier delay had closed.
    if (delaySeconds() <= 0) return open()
    isOpen.value = false
    // The wait starts anew, so quiet counts from the latest speech.
    cancelReopening()
    cancelReopening = steadyTimers.after(delaySeconds() * 1000, open)
  }

  return { isOpen, open, noteSpeech }
}
