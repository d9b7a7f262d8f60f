/** Turns the pending sentences of a queue into audio, as many ahead as buffer and provider allow. */
import { answerOr } from '@shared/util/time'
import {
  fetchTtsProviderAvailability,
  getTtsSynthesisLimit,
  getVoiceProvider,
  isCancelledSpeechRequest,
  isSpeechVoiceChange,
  isTtsLanguageEnabled,
  productTtsCatalogStatus,
  refreshProductTtsCatalog,
  ttsApi,
} from '@/realtime/speech'
import { type Clip, createClip } from '../player/clips'
import { type PlayerSettings, targetOf } from '../player/playerSettings'
import type { SpeechQueue, Synthesis } from '../player/speechQueue'
import type { PlayerNotices } from './playerNotices'
import {
  cloneProviderOf,
  isCloneRefusal,
  requestClonedVoice,
  type RequestedVoice,
  requestPresetVoice,
  revokeClone,
} from './requestedVoice'

export interface SynthesizerOptions {
  queue: SpeechQueue
  settings: PlayerSettings
  notices: PlayerNotices
  /** A sentence has become audio or has failed. */
  onSettled(hasFailed: boolean): void
  /** The voice has changed: everything unheard is to be synthesised again. */
  requeue(): void
}

/** The voices at hand serve too, so a sentence waits no longer for newer ones. */
const NEWER_VOICES_WITHIN_MS = 2000
/** Without any it would be spoken in another voice than the person's. */
const FIRST_VOICES_WITHIN_MS = 10_000

/** Without them the service falls back on its side. */
async function refreshVoices(): Promise<void> {
  const availability = fetchTtsProviderAvailability().catch((error: unknown) =>
    console.warn('[TTS] provider availability not refreshed:', error),
  )
  const voices = Promise.all([availability, refreshProductTtsCatalog()])
  const hasVoices = productTtsCatalogStatus.value === 'ready'
  await answerOr(hasVoices ? NEWER_VOICES_WITHIN_MS : FIRST_VOICES_WITHIN_MS, voices, undefined)
}

export function createSynthesizer({ queue, settings, notices, onSettled, requeue }: SynthesizerOptions) {
  const { options } = settings

  function presetVoice(target: string): RequestedVoice {
    if (options.platform) return requestPresetVoice(options)
    const choice = settings.resolveVoice(target, options)
    if (choice.voice && choice.voice !== options.voice) {
      const isNewVoice = isSpeechVoiceChange(options, choice)
      Object.assign(options, choice)
      if (isNewVoice) requeue()
    }
    return requestPresetVoice({ ...options, ...choice })
  }

  /** Null when the language can't be spoken. */
  function chooseVoice(target: string): RequestedVoice | null {
    const status = productTtsCatalogStatus.value
    if (status === 'notReady' || (status === 'ready' && !isTtsLanguageEnabled(target))) return null
    const voice = requestClonedVoice(target, options) ?? presetVoice(target)
    if (voice.voiceId || status !== 'ready') return voice
    options.enabled = false
    return null
  }

  function giveUpClone(): void {
    revokeClone(options)
    notices.showCloneRevoked()
  }

  async function request({ sentence, abort }: Synthesis, voice: RequestedVoice): Promise<Clip | null> {
    const { text, transType, sentenceKeys } = sentence
    const { signal } = abort
    try {
      const answer = await ttsApi.synthesize({ text, transType, ...voice }, { signal })
      const { audioDataBase64, duration } = answer
      if (signal.aborted || !audioDataBase64) return null
      if (answer.voiceCloneAvailable === false || answer.voiceCloneEnabled === false) giveUpClone()
      notices.noteFallback(answer)
      return createClip({ audioDataBase64, duration, text, transType, sentenceKeys })
    } catch (error) {
      if (signal.aborted || isCancelledSpeechRequest(error)) return null
      console.warn('[TTS] synthesis failed:', error)
      if (voice.voiceKind === 'clone' && isCloneRefusal(error)) giveUpClone()
      else notices.showUnavailable()
      return null
    }
  }

  async function synthesize(synthesis: Synthesis): Promise<void> {
    const { signal } = synthesis.abort
    await refreshVoices()
    const voice = signal.aborted ? null : chooseVoice(targetOf(options.langPair))
    // Choosing may have corrected the voice, and so queued this sentence anew.
    if (signal.aborted) return
    const clip = voice && (await request(synthesis, voice))
    const hasFailed = !clip && !signal.aborted
    if (clip) queue.completeSynthesis(synthesis, clip)
    else queue.failSynthesis(synthesis)
    onSettled(hasFailed)
  }

  function refill(): void {
    if (queue.backlog.value === 0) return
    const provider = cloneProviderOf(options) ?? options.platform ?? getVoiceProvider(options.voice)
    const next = () => queue.beginSynthesis(options.bufferSize, getTtsSynthesisLimit(provider))
    for (let synthesis = next(); synthesis; synthesis = next()) void synthesize(synthesis)
  }

  return { refill }
}
