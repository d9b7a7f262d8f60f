/** Asks the user aloud to read the sample. However little the device can play, `ready` comes. */
import { onScopeDispose, ref, watch } from 'vue'
import { answerOr } from '@shared/util/time'
import { silence } from '@/kit/audioElement'
import { loadLocale } from '@/locales'
import { getGuideNarrationUrl } from '../content/media'
import { getReadAloudPrompt, READ_ALOUD_LOCALES } from '../content/readAloudPrompts'
import type { NarrationPlayer } from './playGuideNarration'

const SOUND_TIMEOUT_MS = 20_000
const VOICES_TIMEOUT_MS = 1000
const CANTONESE_TAG = 'zh-HK'
/**
 * Voice tags for languages whose code or locale is not the tag to look for. A language without an
 * entry uses its locale, or else its own code.
 */
const VOICE_TAGS: Partial<Record<string, string>> = { yue: CANTONESE_TAG, no: 'nb-NO', tl: 'fil-PH' }

/** Starts something, and returns how to stop it. It says by `settle` whether it was heard. */
type Step = (settle: (succeeded: boolean) => void) => () => void

/** False when the step fails or outlasts its time. However it ends, it is stopped. */
function runStep(step: Step, limitMs: number, signal: AbortSignal): Promise<boolean> {
  // A signal that is already aborted sends no further event, so the step would otherwise start and
  // run to its limit.
  if (signal.aborted) return Promise.resolve(false)
  let release: (() => void) | undefined
  let timer: ReturnType<typeof setTimeout>
  return new Promise<boolean>((resolve) => {
    // Timeout, abort and the step itself race to resolve; the first decides and later calls do
    // nothing.
    timer = setTimeout(resolve, limitMs, false)
    signal.addEventListener('abort', () => resolve(false))
    // A step may settle before it returns, as `voicesListed` does when voices are there. The
    // `finally` part still runs later, when `release` has been set.
    release = step(resolve)
  }).finally(() => {
    clearTimeout(timer)
    release?.()
  })
}

const inElement =
  (url: string): Step =>
  (settle) => {
    const element = new Audio(url)
    element.addEventListener('ended', () => settle(true))
    element.addEventListener('error', () => settle(false))
    // A blocked autoplay rejects this promise without an error event on the element, so both have
    // to be heard.
    element.play().catch(() => settle(false))
    return () => silence(element)
  }

/**
 * The given player goes first. A plain element takes over at once when there is no player or it
 * returns nothing, or later when the player calls `useElement`. Stopping therefore has to reach
 * both.
 */
const narration =
  (url: string, player?: NarrationPlayer): Step =>
  (settle) => {
    let stopElement: (() => void) | undefined
    const useElement = (): void => void (stopElement = inElement(url)(settle))
    const stopPlayer = player?.(url, () => settle(true), useElement)
    if (!stopPlayer) useElement()
    return () => {
      stopPlayer?.()
      stopElement?.()
    }
  }

/**
 * Browsers may fill the voice list only after the first request for it. The caller ignores the
 * result: after a timeout it takes the list as it then is.
 */
const voicesListed: Step = (settle) => {
  const listed = (): void => settle(true)
  if (speechSynthesis.getVoices().length > 0) listed()
  speechSynthesis.addEventListener('voiceschanged', listed)
  return () => speechSynthesis.removeEventListener('voiceschanged', listed)
}

/** Cantonese and Mandarin share a language subtag, but neither voice can stand in for the other. */
export function findVoice<Voice extends { lang: string }>(
  voices: readonly Voice[],
  tag: string,
): Voice | undefined {
  const isTag = (lang: string, other: string): boolean => lang.toLowerCase() === other.toLowerCase()
  const primary = (lang: string): string => lang.split(/[-_]/)[0] ?? ''
  const exact = voices.find(({ lang }) => isTag(lang, tag))
  // For Cantonese only the exact tag will do, so without such a voice nothing is spoken.
  if (exact || tag === CANTONESE_TAG) return exact
  // Any region of the same language will do otherwise: "en-US" accepts "en_GB", since both begin
  // with "en". For "zh-CN" a "zh-HK" voice is passed over, but "zh-TW" is taken.
  return voices.find(({ lang }) => isTag(primary(lang), primary(tag)) && !isTag(lang, CANTONESE_TAG))
}

const utterance =
  (text: string, lang: string, voice: SpeechSynthesisVoice): Step =>
  (settle) => {
    const spoken = Object.assign(new SpeechSynthesisUtterance(text), { lang, voice, rate: 1 })
    spoken.addEventListener('end', () => settle(true))
    spoken.addEventListener('error', () => settle(false))
    speechSynthesis.speak(spoken)
    return () => speechSynthesis.cancel()
  }

async function sayPrompt(
  language: string,
  player: NarrationPlayer | undefined,
  signal: AbortSignal,
): Promise<void> {
  const locale = READ_ALOUD_LOCALES[language]
  const url = locale && getGuideNarrationUrl(locale)
  // A narration that was heard to its end finishes the work; a failure or timeout goes on to the
  // device's voices.
  if (url && (await runStep(narration(url, player), SOUND_TIMEOUT_MS, signal))) return
  if (signal.aborted || typeof speechSynthesis === 'undefined') return
  const texts = locale && answerOr(VOICES_TIMEOUT_MS, loadLocale(locale), undefined)
  // Texts and voices are awaited side by side under the same limit, so the waits do not add up.
  await Promise.all([texts, runStep(voicesListed, VOICES_TIMEOUT_MS, signal)])
  const tag = VOICE_TAGS[language] ?? locale ?? language
  const voice = findVoice(speechSynthesis.getVoices(), tag)
  const prompt = getReadAloudPrompt(language)
  if (voice && prompt) await runStep(utterance(prompt, tag, voice), SOUND_TIMEOUT_MS, signal)
}

export interface ReadAloudOptions {
  active: () => boolean
  language: () => string
  player?: NarrationPlayer
}

export function useReadAloudSample({ active, language, player }: ReadAloudOptions) {
  const speaking = ref(false)
  const ready = ref(false)
  let attempt: AbortController | undefined

  function stop(): void {
    attempt?.abort()
    speaking.value = ready.value = false
  }

  async function start(): Promise<void> {
    stop()
    // Each run keeps its own signal, because `attempt` may already belong to a later run when this
    // one wakes up.
    const { signal } = (attempt = new AbortController())
    const code = language()
    speaking.value = Boolean(READ_ALOUD_LOCALES[code] ?? getReadAloudPrompt(code))
    if (speaking.value) {
      // A failure is only logged, so the code below still reaches `ready`.
      await sayPrompt(code, player, signal).catch((error: unknown) =>
        console.warn('[Onboarding] No prompt:', error),
      )
    }
    // A run that was stopped or replaced must leave the refs alone, as they now describe another
    // run.
    if (signal.aborted || !active()) return
    speaking.value = false
    ready.value = true
  }

  // With sync flush the old prompt is stopped in the same moment that the language or activity
  // changes, not at the next tick. A new language while active starts over.
  watch([active, language], ([isActive]) => (isActive ? start() : stop()), { immediate: true, flush: 'sync' })
  onScopeDispose(stop)

  return { speaking, ready, start, stop }
}
