import type { PreviewAudio } from '@/audio/preview'

/** Silences a preview for good. Only loading it without a source makes it let go of its media. */
export function releaseAudio(audio: PreviewAudio | undefined): void {
  if (!audio) return
  audio.onended = audio.onerror = audio.ontimeupdate = audio.onloadedmetadata = null
  audio.pause()
  audio.removeAttribute('src')
  audio.load()
}
