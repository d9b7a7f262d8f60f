import { useEventListener } from '@vueuse/core'
import { onScopeDispose, ref } from 'vue'
import { answerOr } from '@shared/util/time'
import { silence } from '@/kit/audioElement'
import { INTRO_SOUND_URL, preloadIntroImages } from '../../../content/media'

/** A medium that stalls without failing must not keep the page blank. */
const START_DEADLINE_MS = 1500

const whenSettled = (sound: HTMLAudioElement): Promise<unknown> =>
  new Promise((resolve) => {
    for (const event of ['canplay', 'error']) sound.addEventListener(event, resolve, { once: true })
  })

/** Holds the first page's motion until picture and sound can begin together. A key or a click shows it all at once. */
export function useIntro() {
  const isPlaying = ref(false)
  const isSkipped = ref(false)
  const sound = Object.assign(new Audio(INTRO_SOUND_URL), { preload: 'auto' })
  let isGone = false
  let frame = 0

  function start(): void {
    isPlaying.value = true
    sound.play().catch((error) => console.debug('[DesktopOnboarding] The intro stays silent:', error))
  }

  void answerOr(START_DEADLINE_MS, Promise.all([preloadIntroImages(), whenSettled(sound)]), null).then(() => {
    if (!isGone) frame = requestAnimationFrame(start)
  })
  useEventListener(window, ['keydown', 'pointerup'], () => (isSkipped.value = true))
  onScopeDispose(() => {
    isGone = true
    cancelAnimationFrame(frame)
    silence(sound)
  })

  return { isPlaying, isSkipped }
}
