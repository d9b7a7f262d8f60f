/*
 * Takes four handlers off a preview before silencing it, so that stopping cannot call them.
 */
import type { PreviewAudio } from '@/audio/preview'
import { silence } from '@/kit/audioElement'

/** Silences a preview for good. */
export function releaseAudio(audio: PreviewAudio | undefined): void {
  if (!audio) return
  audio.onended = audio.onerror = audio.ontimeupdate = audio.onloadedmetadata = null
  silence(audio)
}
