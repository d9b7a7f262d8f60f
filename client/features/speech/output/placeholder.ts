/** What the audio element holds between clips. */
import type { Ref } from 'vue'
import { createLatest } from '@shared/util/latest'
import { SILENT_WAV_DATA_URL } from '@/kit/audioElement'

/**
 * An iPhone only lets an element start by itself that never stopped, so there the silence loops. Elsewhere
 * a loop without samples would spin the processor; the silence is only loaded, to let go of the last clip.
 */
export function createPlaceholder(element: HTMLAudioElement, volume: Readonly<Ref<number>>, loops: boolean) {
  const latest = createLatest()

  function leave(): void {
    latest.cancel()
    Object.assign(element, { loop: false, muted: false, volume: volume.value })
  }

  function enter(): void {
    const isCurrent = latest.begin()
    element.pause()
    Object.assign(element, { srcObject: null, preload: 'auto', src: SILENT_WAV_DATA_URL })
    if (!loops) return
    Object.assign(element, { loop: true, muted: true, volume: 0 })
    element.play().catch((error: unknown) => {
      if (!isCurrent()) return
      console.warn('[TTS] the silent placeholder was refused:', error)
      leave()
    })
  }

  return { enter, leave }
}
