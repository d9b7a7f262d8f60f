/** Lets the user listen to the sample that was kept. */
import { ref, type Ref, watch } from 'vue'
import { createPreviewAudio, type PreviewAudio } from '@/audio/preview'
import { isUiForeground } from '@/core/platform'
import { followPauses } from '../../controls/followPauses'
import { releaseAudio } from '../../controls/releaseAudio'

/**
 * The caller keeps ownership of the URL and the length. Both are read at the moment they are
 * needed, so a new recording needs no new playback object.
 */
export interface SamplePlaybackOptions {
  audioUrl: Readonly<Ref<string>>
  /** As the recorder counted it: a streamed recording doesn't state its own length. */
  lengthMs: Readonly<Ref<number>>
  onFailed(): void
}

/**
 * One audio element serves a sample from its first play, through pauses, until a stop, a failure
 * or the end drops it. The next toggle then opens a fresh one from the current URL.
 */
export function createSamplePlayback({ audioUrl, lengthMs, onFailed }: SamplePlaybackOptions) {
  const isPlaying = ref(false)
  const playbackElapsedMs = ref(0)
  let audio: PreviewAudio | undefined

  function readPosition(): void {
    if (audio && isPlaying.value && isUiForeground.value) {
      playbackElapsedMs.value = Math.round(audio.currentTime * 1000)
    }
  }
  // Positions are not taken over while the UI is in the background, so a change of foreground
  // state reads the position at once instead of waiting for the next time update.
  watch(isUiForeground, readPosition)

  function stopPlayback(): void {
    releaseAudio(audio)
    audio = undefined
    isPlaying.value = false
    playbackElapsedMs.value = 0
  }

  function fail(error: unknown): void {
    console.warn('[VoiceCloneRecorder] play preview failed:', error)
    stopPlayback()
    onFailed()
  }

  function open(): PreviewAudio {
    const opened = createPreviewAudio(audioUrl.value)
    opened.ontimeupdate = readPosition
    opened.onerror = fail
    // The identity check keeps an element that was already released from changing the state of its
    // successor.
    followPauses(opened, (isPaused) => audio === opened && (isPlaying.value = !isPaused))
    opened.onended = () => {
      // Stopping sets the position to zero, so the full length has to be written after it.
      stopPlayback()
      playbackElapsedMs.value = lengthMs.value
    }
    return opened
  }

  async function togglePlayback(): Promise<boolean> {
    if (!audioUrl.value) return false
    // Kept across the await, to tell afterwards whether this element is still the current one.
    const own = (audio ??= open())
    isPlaying.value = !isPlaying.value
    try {
      if (isPlaying.value) await own.play()
      else own.pause()
      return true
    } catch (error) {
      // Pausing or stopping also rejects a start that is still under way.
      if (audio === own && isPlaying.value) fail(error)
      return false
    }
  }

  return {
    isPlaying,
    playbackElapsedMs,
    togglePlayback,
    stopPlayback,
    autoplayPreview(): Promise<boolean> {
      // Stopping first leaves the toggle only one way to go: a start from the beginning.
      stopPlayback()
      return togglePlayback()
    },
  }
}
