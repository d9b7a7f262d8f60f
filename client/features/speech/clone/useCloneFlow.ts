/** The way from no cloned voice to one: intro, record, learning, ready. */
import { computed, onScopeDispose, ref } from 'vue'
import { refusedMicrophoneKey, useAudioStreamStore } from '@/audio'
import { useAuthStore } from '@/core/account'
import { useUserConfigStore } from '@/core/deviceSettings'
import { getCurrentRegion } from '@/core/region'
import { t } from '@/locales'
import {
  normalizeVoiceCloneConfig,
  supportsVoiceCloneProvider,
  voiceCloneApi,
  voiceCloneErrorMessage,
} from '@/realtime/speech'
import { useTransRecordStore } from '@/realtime/task'
import { createLatest } from '@shared/util/latest'
import { sleep } from '@shared/util/time'
import { showPlainToast } from '../controls/plainToast'
import { defaultPreviewLanguage, defaultReadingLanguage, listReadingLanguages } from './languages'
import { useClonePreview } from './preview/useClonePreview'
import { useVoiceCloneRecorder } from './recorder/useVoiceCloneRecorder'
import { normalizeVoiceCloneSampleWav } from './sampleWav'

export const VOICE_CLONE_FLOW_STEPS = ['intro', 'record', 'learning', 'ready'] as const
export type VoiceCloneFlowStep = (typeof VOICE_CLONE_FLOW_STEPS)[number]

/**
 * Compared with the recorder's milliseconds, so 10,000 ms is the first length accepted.
 */
export const VOICE_CLONE_MIN_SECONDS = 10
/**
 * Also the longest recording: divided by 1,000, it is the recorder's limit of 60 seconds.
 */
export const VOICE_CLONE_STRIP_SPAN_MS = 60_000
/**
 * Keeps the learning step on screen long enough to be read when the upload is quick.
 */
const VOICE_CLONE_MIN_LEARNING_MS = 3000
const TOO_SHORT_NOTICE_MS = 1600
const START_FAILED_NOTICE_MS = 1800
const UPLOAD_FAILED_NOTICE_MS = 2000

/**
 * Holds the dialog's step and joins the recorder, the upload and the preview. A sample goes from
 * the recorder through `submitSample` to `learnFrom`, which moves on to ready or back to record.
 * Two questions are kept apart after each wait: whether the same account is signed in, and whether
 * the dialog still wants the result.
 */
export function useCloneFlow() {
  const task = useTransRecordStore()
  const auth = useAuthStore()
  const audio = useAudioStreamStore()
  const userConfig = useUserConfigStore()

  const step = ref<VoiceCloneFlowStep>('intro')
  const readingLanguage = ref(defaultReadingLanguage())
  const previewLanguage = ref(defaultPreviewLanguage(readingLanguage.value))
  const provider = computed(() => normalizeVoiceCloneConfig(userConfig.config.global.voiceClone).provider)
  const readingLanguages = computed(listReadingLanguages)
  const recorder = useVoiceCloneRecorder(VOICE_CLONE_STRIP_SPAN_MS / 1000)
  const preview = useClonePreview({ readingLanguage, previewLanguage, provider })
  const isUploading = ref(false)
  // Cancelling only makes the running upload's `isCurrent` false; the request itself is not
  // aborted.
  const upload = createLatest()

  // Follows the running clock during a recording and the sample's own duration afterwards.
  const isLongEnough = computed(() => recorder.durationMs.value >= VOICE_CLONE_MIN_SECONDS * 1000)
  // Other errors, such as an unsupported device, fall through to the idle hint.
  const hint = computed(() => {
    if (recorder.error.value === 'input_unavailable') return t('voiceClone.errors.noAudio')
    if (recorder.error.value === 'permission_denied')
      return t(refusedMicrophoneKey(recorder.startFailure.value))
    return t('voiceClone.flow.idleHint')
  })
  // The region is part of the identity, so switching it counts as a change of account even when
  // the user id stays the same.
  const currentAccount = (): string => `${auth.user?.id}@${getCurrentRegion()}`

  function reset(): void {
    upload.cancel()
    preview.resetClonePreview()
    recorder.discardRecording()
    step.value = 'intro'
    // Restored before the preview language, which is derived from it.
    readingLanguage.value = defaultReadingLanguage()
    previewLanguage.value = defaultPreviewLanguage(readingLanguage.value)
  }

  /** The sample stays. An upload goes on, but no longer moves the dialog. */
  function returnToRecording(): void {
    upload.cancel()
    preview.resetClonePreview()
    step.value = 'record'
  }

  async function startRecording(): Promise<void> {
    // Prefers the microphone that is in use right now; otherwise the remembered one is taken.
    const deviceId = audio.getAudioState.microphoneEnabled
      ? audio.currentMicrophoneId
      : userConfig.getCachedMicrophoneDeviceId()
    const hasStarted = await recorder.startRecording(deviceId)
    // A start that was discarded also answers false, but leaves no error and so gets no notice.
    if (!hasStarted && recorder.error.value) showPlainToast(hint.value, START_FAILED_NOTICE_MS)
  }

  // When it is too short the recording simply goes on, and the user can press again later.
  async function finishRecording(): Promise<void> {
    if (isLongEnough.value) await recorder.stopRecording()
    else showPlainToast(t('voiceClone.flow.audioTooShort'), TOO_SHORT_NOTICE_MS)
  }

  async function listen(): Promise<void> {
    const isFine = await (recorder.isPlaying.value ? recorder.togglePlayback() : recorder.autoplayPreview())
    // An interrupted start also answers false, so the error decides whether there is something to
    // tell.
    if (!isFine && recorder.error.value === 'playback_failed') showPlainToast(t('common.loadFailed'))
  }

  function previewIn(language: string): void {
    previewLanguage.value = language
    void preview.synthesizeClonePreview()
  }

  async function learnFrom(sample: Blob): Promise<void> {
    // Taken before the first await, so that it names the person who submitted the sample.
    const account = currentAccount()
    const isCurrent = upload.begin()
    // Started before the upload so that the two run side by side: after an upload of 2 seconds one
    // more is waited, after one of 5 seconds none.
    const shownLongEnough = sleep(VOICE_CLONE_MIN_LEARNING_MS)
    try {
      const wav = await normalizeVoiceCloneSampleWav(sample)
      // One person's voice must never become the clone of whoever signed in meanwhile.
      if (account !== currentAccount()) return
      const status = await voiceCloneApi.create(wav)
      if (account !== currentAccount()) return
      // Done before asking `isCurrent`, because the account has its clone even if the dialog was
      // closed meanwhile.
      task.markVoiceCloneReadyLocally(status)
      // Sends an answer without a clone down the same path as a failed request.
      if (!status.hasClone) throw new Error(t('voiceClone.errors.createFailed'))
      await shownLongEnough
      if (!isCurrent()) return
      step.value = 'ready'
      previewIn(defaultPreviewLanguage(readingLanguage.value))
    } catch (error) {
      if (account !== currentAccount()) return
      // The failure leaves open what the service now holds, so the status is asked for again, even
      // when the dialog has moved on. It is not awaited, and its own failure is only logged.
      task
        .refreshVoiceCloneStatus()
        .catch((failure: unknown) => console.warn('[VoiceCloneFlow] status not refreshed:', failure))
      if (!isCurrent()) return
      console.warn('[VoiceCloneFlow] create voice clone failed:', error)
      // The recorder still has the sample, so the user can submit it again without recording anew.
      step.value = 'record'
      showPlainToast(voiceCloneErrorMessage(error), UPLOAD_FAILED_NOTICE_MS)
    }
  }

  async function submitSample(): Promise<void> {
    if (isUploading.value) return
    if (!isLongEnough.value) return showPlainToast(t('voiceClone.flow.minDurationError'), TOO_SHORT_NOTICE_MS)
    // Set before the first await, so that a second press is turned away at once.
    isUploading.value = true
    // Ends a recording that is still running. For a sample already recorded it does nothing, and
    // the answer is not needed, since the blob below shows whether there is a sample.
    await recorder.stopRecording()
    const sample = recorder.recordedBlob.value
    if (sample) {
      recorder.stopPlayback()
      step.value = 'learning'
      await learnFrom(sample)
    }
    // `learnFrom` turns a failed upload into a notice instead of rejecting, so the flag is cleared
    // after that too.
    isUploading.value = false
  }

  onScopeDispose(upload.cancel)

  return {
    step,
    recorder,
    preview,
    hint,
    readingLanguage,
    readingLanguages,
    previewLanguage,
    previewLanguages: computed(() =>
      readingLanguages.value.filter((code) => supportsVoiceCloneProvider(code, provider.value)),
    ),
    canSubmit: computed(() => isLongEnough.value && !isUploading.value),
    reset,
    returnToRecording,
    returnToIntro(): void {
      recorder.discardRecording()
      step.value = 'intro'
    },
    startRecording,
    finishRecording,
    listen,
    submitSample,
    previewIn,
    // Leaves the preview language alone; that is derived anew when the clone is ready.
    chooseReadingLanguage: (language: string): void => void (readingLanguage.value = language),
  }
}

export type CloneFlow = ReturnType<typeof useCloneFlow>
