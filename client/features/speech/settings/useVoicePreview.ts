/** Plays the preview of one voice at a time. */
import { onScopeDispose, ref, shallowRef, watchEffect } from 'vue'
import { createPreviewAudio, type PreviewAudio } from '@/audio/preview'
import { isUiForeground } from '@/core/platform'
import { t } from '@/locales'
import { showPlainToast } from '../controls/plainToast'
import { followPauses } from '../controls/followPauses'
import { releaseAudio } from '../controls/releaseAudio'

const START_TIMEOUT_MS = 10_000

export function useVoicePreview(logTag: string) {
  // Shallow, so only replacing the whole object notifies readers: changing isLoading in place
  // would go unnoticed. The audio element also stays unproxied, which the identity check in toggle
  // relies on.
  const current = shallowRef<{ key: string; audio: PreviewAudio; isLoading: boolean }>()
  /** From 0 to 100. */
  const progress = ref(0)
  let timeout: ReturnType<typeof setTimeout> | undefined

  function stop(): void {
    clearTimeout(timeout)
    releaseAudio(current.value?.audio)
    current.value = undefined
    progress.value = 0
  }

  function fail(): void {
    stop()
    showPlainToast(t('common.loadFailed'))
  }

  async function toggle(key: string, url: string): Promise<void> {
    // Must be read before stop() clears the current preview. A second press on the same voice
    // therefore only stops it.
    const wasOn = current.value?.key === key
    stop()
    if (wasOn) return
    const audio = createPreviewAudio(url)
    // Compares the audio element, not the key, because the same voice may have been stopped and
    // started again with a new element.
    const isCurrent = (): boolean => current.value?.audio === audio
    audio.preload = 'auto'
    audio.onended = stop
    audio.onerror = fail
    followPauses(audio, (isPaused) => isPaused && isCurrent() && stop())
    current.value = { key, audio, isLoading: true }
    // The limit covers starting only: it is cleared once playback begins, and also by stop().
    timeout = setTimeout(fail, START_TIMEOUT_MS)
    try {
      await audio.play()
      if (!isCurrent()) return
      clearTimeout(timeout)
      current.value = { key, audio, isLoading: false }
    } catch (error) {
      // A preview that was stopped or replaced while starting may still reject; that is no failure
      // to report.
      if (!isCurrent()) return
      console.warn(`${logTag} Voice preview playback failed:`, error)
      fail()
    }
  }

  // The frame loop runs only while a preview is audible and the interface is in the foreground.
  // Any change of these cancels the pending frame before the effect runs again.
  watchEffect((onCleanup) => {
    if (!current.value || current.value.isLoading || !isUiForeground.value) return
    const { audio } = current.value
    let frame = requestAnimationFrame(function follow() {
      // While the duration is unknown the quotient is NaN, which becomes 0. At 3 of 12 seconds the
      // result is 25.
      progress.value = Math.min(100, (audio.currentTime / audio.duration) * 100 || 0)
      frame = requestAnimationFrame(follow)
    })
    onCleanup(() => cancelAnimationFrame(frame))
  })
  onScopeDispose(stop)

  return { current, progress, toggle, stop }
}
