/** Holds the first page's motion until its pictures are there, but never for long. The sound plays once. */
import { onMounted, onScopeDispose, ref, watch } from 'vue'
import { isIosApp } from '@/core/platform'
import { preloadIntroImages } from '../../content/media'
import { loadVersionInfo } from '../flow/privacyGate'
import { createIntroSound } from './introSound'

const START_DEADLINE_MS = 1500

export function useIntroStart(isShown: () => boolean) {
  const introStarted = ref(false)
  const mayStart = ref(false)
  let sound: ReturnType<typeof createIntroSound> | undefined
  let deadline: ReturnType<typeof setTimeout> | undefined

  onMounted(() => {
    // Tells whether the page may reach under the status bar.
    if (isIosApp()) void loadVersionInfo()
    if (isShown()) sound = createIntroSound()
    deadline = setTimeout(() => (mayStart.value = true), START_DEADLINE_MS)
    void preloadIntroImages().then(() => (mayStart.value = true))
  })

  function silence(): void {
    sound?.release()
    sound = undefined
  }

  watch([mayStart, isShown], ([isReady, shown], _before, onCleanup) => {
    if (!shown) return silence()
    if (!isReady || introStarted.value) return
    const frame = requestAnimationFrame(() => {
      introStarted.value = true
      sound ??= createIntroSound()
      sound.play()
    })
    onCleanup(() => cancelAnimationFrame(frame))
  })
  onScopeDispose(() => {
    clearTimeout(deadline)
    silence()
  })

  return introStarted
}
