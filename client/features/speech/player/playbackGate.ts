/** Holds the next clip back while somebody is still talking. */
import { ref } from 'vue'

export function createPlaybackGate(delaySeconds: () => number, onOpened: () => void) {
  const isOpen = ref(true)
  let reopenTimer: ReturnType<typeof setTimeout> | undefined

  function open(): void {
    clearTimeout(reopenTimer)
    if (isOpen.value) return
    isOpen.value = true
    onOpened()
  }

  function noteSpeech(): void {
    if (delaySeconds() <= 0) return open()
    isOpen.value = false
    clearTimeout(reopenTimer)
    reopenTimer = setTimeout(open, delaySeconds() * 1000)
  }

  return { isOpen, open, noteSpeech }
}
