/** What browsers want of an audio element that speaks by itself. */
import { useEventListener } from '@vueuse/core'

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
