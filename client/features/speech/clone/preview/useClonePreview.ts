/** A sentence in the new voice: synthesised, drawn and played. */
import { computed, onScopeDispose, ref, type Ref, shallowRef, watch } from 'vue'
import { createPreviewAudio, type PreviewAudio } from '@/audio/preview'
import { isUiForeground } from '@/core/platform'
import { t } from '@/locales'
import { ttsApi } from '@/realtime/speech'
import { createLatest } from '@shared/util/latest'
import { showPlainToast } from '../../controls/plainToast'
import { followPauses } from '../../controls/followPauses'
import { releaseAudio } from '../../controls/releaseAudio'
import { clonedVoiceId } from '../../synthesis/requestedVoice'
import { base64ToBlob } from '../audioData'
import { flatBars } from '../bars'
import { VOICE_CLONE_PREVIEW_SENTENCES } from '../texts/previewSentences'
import { textIn } from '../texts/textIn'
import { analyzeClonePreviewAudio, toMilliseconds } from './analysis'

const SPEED = 1.15
const LONGEST_CLIP_MS = 600_000
const FAILURE_NOTICE_MS = 2000

export interface ClonePreviewOptions {
  readingLanguage: Readonly<Ref<string>>
  previewLanguage: Readonly<Ref<string>>
  provider: Readonly<Ref<string>>
}

/**
 * Keeps one clip and at most one current player. `url` holds the clip for replays, `audio` the
 * player in use, and `synthesis` tells whether an answer still belongs to the latest request.
 * Whatever waits must check afterwards that it is still current before it touches the shared
 * state.
 */
export function useClonePreview({ readingLanguage, previewLanguage, provider }: ClonePreviewOptions) {
  const isLoading = ref(false)
  const isPlaying = ref(false)
  const elapsedMs = ref(0)
  const bars = shallowRef(flatBars())
  /** From the best source to the worst. */
  const lengths = ref({ decoded: 0, element: 0, reported: 0 })
  // The first length that isn't 0 wins: decoded 0, element 4200 and reported 4000 give 4200.
  const durationMs = computed(() => lengths.value.decoded || lengths.value.element || lengths.value.reported)
  const sentence = computed(() => textIn(VOICE_CLONE_PREVIEW_SENTENCES, previewLanguage.value))
  const synthesis = createLatest()
  let url = ''
  let audio: PreviewAudio | undefined

  function readPosition(): void {
    // Nothing is written in the background; the watch below catches up when the interface returns.
    if (audio && isUiForeground.value) elapsedMs.value = Math.round(audio.currentTime * 1000)
  }
  watch(isUiForeground, readPosition)

  function stopClonePreview(): void {
    releaseAudio(audio)
    audio = undefined
    isPlaying.value = false
    elapsedMs.value = 0
  }

  function open(): PreviewAudio {
    const opened = createPreviewAudio(url)
    opened.ontimeupdate = readPosition
    opened.onloadedmetadata = () => {
      const length = toMilliseconds(opened.duration)
      // Ten minutes or more is not believed, and the reported length is used instead. An infinite
      // length has already become 0.
      if (length < LONGEST_CLIP_MS) lengths.value.element = length
    }
    opened.onended = () => {
      // The position at the end serves as the length if the metadata gave none. It has to be read
      // before the player is released.
      lengths.value.element ||= Math.round(opened.currentTime * 1000)
      stopClonePreview()
      // Set after the stop, which zeroes it, so that a finished preview shows its full length.
      elapsedMs.value = durationMs.value
    }
    // A pause of a player that has been replaced must not stop its successor.
    followPauses(opened, (isPaused) => isPaused && audio === opened && stopClonePreview())
    return opened
  }

  /** False when it couldn't be played; being stopped first is no failure. */
  async function playClonePreview(): Promise<boolean> {
    if (!url) return false
    stopClonePreview()
    const own = (audio = open())
    // An error also stops the preview, after which `audio` differs from `own` just as when the
    // user stops it. This flag tells the two apart when play() rejects.
    let hasFailed = false
    own.onerror = () => {
      hasFailed = true
      stopClonePreview()
    }
    isPlaying.value = true
    try {
      await own.play()
      return true
    } catch (error) {
      if (audio !== own && !hasFailed) return true
      console.warn('[VoiceCloneFlow] clone preview playback failed:', error)
      if (audio === own) stopClonePreview()
      return false
    }
  }

  function setClip(clip?: Blob): void {
    // An object URL keeps its blob in memory until it is revoked.
    if (url) URL.revokeObjectURL(url)
    url = clip ? URL.createObjectURL(clip) : ''
  }

  /** Also drops the audio: after a failure, Play must not speak another sentence than the one shown. */
  function resetClonePreview(): void {
    // A request under way can't be called back, but its answer will be ignored.
    synthesis.cancel()
    stopClonePreview()
    setClip()
    isLoading.value = false
    lengths.value = { decoded: 0, element: 0, reported: 0 }
    bars.value = flatBars()
  }

  // Reads the languages and the provider at the moment of the call. The pair goes from the
  // language read to the one previewed, such as "zh-en".
  const request = () =>
    ttsApi.synthesize({
      text: sentence.value.text,
      transType: `${readingLanguage.value}-${previewLanguage.value}`,
      voiceId: clonedVoiceId(previewLanguage.value),
      speed: SPEED,
      platform: provider.value,
      voiceKind: 'clone',
      voiceSelectionSource: 'manual',
      voiceResolvedFrom: 'clone',
    })

  async function synthesizeClonePreview(): Promise<boolean> {
    // Must come before begin(), because the reset cancels the current synthesis and would
    // otherwise cancel this one.
    resetClonePreview()
    const isCurrent = synthesis.begin()
    isLoading.value = true
    try {
      const { audioDataBase64, duration } = await request()
      if (!isCurrent()) return false
      if (!audioDataBase64) throw new Error('The answer holds no audio')
      setClip(base64ToBlob(audioDataBase64, 'audio/mpeg'))
      const outline = await analyzeClonePreviewAudio(audioDataBase64)
      // Asked again after the second wait: a reset during the analysis has dropped the clip, and
      // its outline must not come back.
      if (!isCurrent()) return false
      bars.value = outline.bars
      lengths.value = { decoded: outline.lengthMs, element: 0, reported: toMilliseconds(duration) }
      // Awaited inside the try, so loading ends only once playback has started or failed. A failed
      // playback gives false without the notice below.
      return await playClonePreview()
    } catch (error) {
      console.warn('[VoiceCloneFlow] clone preview synthesis failed:', error)
      if (isCurrent()) showPlainToast(t('voiceClone.flow.clonePreviewFailed'), FAILURE_NOTICE_MS)
      return false
    } finally {
      // An outdated request must not end the loading state of the one that replaced it.
      if (isCurrent()) isLoading.value = false
    }
  }

  // Stops what plays, replays the clip at hand, or synthesises one if there is none. Only the
  // replay needs a notice here, as the synthesis shows its own.
  async function pressPlay(): Promise<void> {
    if (isLoading.value) return
    if (isPlaying.value) stopClonePreview()
    else if (!url) await synthesizeClonePreview()
    else if (!(await playClonePreview())) showPlainToast(t('common.loadFailed'))
  }

  onScopeDispose(resetClonePreview)

  return {
    sentence,
    isLoading,
    isPlaying,
    elapsedMs,
    durationMs,
    bars,
    pressPlay,
    synthesizeClonePreview,
    stopClonePreview,
    resetClonePreview,
  }
}
