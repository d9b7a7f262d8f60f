/** Stops an audio element and lets go of its sound. */
export function silence(element: HTMLAudioElement): void {
  element.pause()
  element.removeAttribute('src')
  element.load()
}

export const clampVolume = (volume: number): number => Math.min(1, Math.max(0, volume))
