/** The session that the trial works in, with what was said and how much time is left. */
import { computed, ref, shallowRef } from 'vue'
import type { OnboardingSession, TrialEvent, TrialSentences } from '@shared/service/onboarding'
import type { TrialParagraph } from './types'

const TRIAL_MS = 180_000

type ResultEvent = Extract<TrialEvent, { event: 'asr' | 'translation' }>

export function createTrialTranscript() {
  const session = shallowRef<OnboardingSession | null>(null)
  /** An object lists whole-number keys first and in rising order, which is the order of speaking. */
  const sentences = shallowRef<TrialSentences>({})
  const remainingMs = ref(TRIAL_MS)

  const paragraphs = computed(() =>
    Object.values(sentences.value).map((sentence): TrialParagraph => ({
      source: sentence.sourceText ?? '',
      target: sentence.targetText ?? '',
      sourceLang: sentence.sourceLang,
      targetLang: sentence.targetLang,
      sourceFinal: sentence.sourceFinal !== false,
      targetFinal: sentence.targetFinal !== false,
    })),
  )

  return {
    session,
    sentences,
    remainingMs,
    paragraphs,
    adopt(next: OnboardingSession): void {
      session.value = next
      sentences.value = next.content.sentences ?? {}
      remainingMs.value = next.remainingMs
    },
    take({ event, data: { sentenceId, result } }: ResultEvent): void {
      const { text, lang, sentenceEnd } = result
      const side =
        event === 'asr'
          ? { sourceText: text, sourceLang: lang, sourceFinal: sentenceEnd }
          : { targetText: text, targetLang: lang, targetFinal: sentenceEnd }
      sentences.value = { ...sentences.value, [sentenceId]: { ...sentences.value[sentenceId], ...side } }
    },
    forget(): void {
      session.value = null
      sentences.value = {}
    },
    /** Another pair gets a session of its own, with all its time. */
    resetBudget: (): void => void (remainingMs.value = TRIAL_MS),
  }
}

export type TrialTranscript = ReturnType<typeof createTrialTranscript>
