/** What browsers want of an audio element that speaks by itself. */
import { useEventListener } from '@vueuse/core'
import { isIosApp } from '@/core/platform'

/** A WAV without samples: an element that loads it lets go of what it played. */
export const SILENT_WAV_DATA_URL =
  'data:audio/wav;base64,UklGRiQAAABXQVZFZm10IBAAAAABAAEAQB8AAEAfAAABAAgAZGF0YQAAAAA='

/**
 * Chromium holds back what plays in a hidden tab, as behind a video meeting, until the page has played something.
 * The element that is to speak can't do it: it may load long after the press on Start, and a press loads it anew.
 */
export function playSilenceOnPress(isWanted: () => boolean): void {
  const stop = useEventListener(
    document,
    'click',
    () => {
      if (isIosApp() || !isWanted()) return
      stop()
      new Audio(SILENT_WAV_DATA_URL)
        .play()
        .catch((error: unknown) => console.warn('[audio] no silence:', error))
    },
    { capture: true },
  )
}

/** Safari lets an element start without a press only once a press has loaded or played that very element. */
export function unlockOnPress(element: HTMLAudioElement): void {
  const unlock = (): void => {
    // A clip that was paused halfway would begin anew.
    if (!element.paused || element.currentTime > 0) return
    element.load()
    stop()
  }
  const stop = useEventListener(document, 'click', unlock, { capture: true })
}

export const clampVolume = (volume: number): number => Math.min(1, Math.max(0, volume))

/** On an iPhone only its buttons change the volume, so silence has to be asked for by name. */
export function setVolume(element: HTMLAudioElement, volume: number): void {
  Object.assign(element, { volume, muted: volume === 0 })
}

/** Without loading anew, the element would keep its sound, and a media key would play on. */
export function silence(element: Pick<HTMLAudioElement, 'pause' | 'removeAttribute' | 'load'>): void {
  element.pause()
  element.removeAttribute('src')
  element.load()
}
