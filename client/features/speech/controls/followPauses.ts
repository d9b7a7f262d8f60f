import type { PreviewAudio } from '@/audio/preview'

/** A headset's button, the media panel or a phone call pauses a preview too, and may start it again. */
export function followPauses(audio: PreviewAudio, onChange: (isPaused: boolean) => void): void {
  for (const event of ['pause', 'play']) {
    audio.addEventListener(event, ({ target }) => {
      const { paused, ended } = target as HTMLAudioElement
      // A clip that ends is called paused first.
      if (!ended) onChange(paused)
    })
  }
}
