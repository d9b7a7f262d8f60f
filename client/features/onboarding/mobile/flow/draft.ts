/** The phone flow's place and answers, kept over a reload. A stored field counts only when it is sound. */
import { fieldsOf } from '@shared/util/record'
import { isOnboardingField } from '../../content/fields'
import { distinctTarget, getOnboardingLanguages } from '../../content/languages'
import { useOnboardingDraft } from '../../handoff/useOnboardingDraft'
import { RESTORED_KEYWORDS_MAX } from '../../knowledge/generatedContent'
import { ONBOARDING_KEY } from '../../storageKeys'
import type { Choices } from './choices'
import { MOBILE_ONBOARDING_STEPS, type MobileStep } from './steps'
import type { MobileTrial } from './trial'

const TEXT_MAX_LENGTH = 2000

type Draft = Record<string, unknown>

const textOf = (value: unknown): string => (typeof value === 'string' ? value.slice(0, TEXT_MAX_LENGTH) : '')
const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : []

/** Earlier versions had a step `notes` at the end. */
const stepOf = (stored: unknown): MobileStep | undefined =>
  stored === 'notes' ? 'complete' : MOBILE_ONBOARDING_STEPS.find((step) => step === stored)

function restoreAnswers({ source, target, scenario, field, typedContext }: Choices, draft: Draft): void {
  const offered = (code: unknown) => getOnboardingLanguages().find((language) => language === code)
  source.value = offered(draft.source) ?? source.value
  target.value = distinctTarget(source.value, offered(draft.target) ?? target.value)
  if (draft.scenario === 'in-person' || draft.scenario === 'meetings') scenario.value = draft.scenario
  if (isOnboardingField(draft.field)) field.value = draft.field
  typedContext.value = textOf(draft.context)
}

function restoreKnowledge(choices: Choices, draft: Draft): void {
  const { generation, translationReturnStep, typedKeyword } = choices
  const { keywords, context, trialText } = generation
  const storedKeywords = textsOf(draft.keywords).slice(0, RESTORED_KEYWORDS_MAX)
  // Even an empty list would count as an edit, and win over the keywords that are yet to be generated.
  if (storedKeywords.length > 0) keywords.value = storedKeywords
  typedKeyword.value = textOf(draft.typedKeyword)
  context.value = textOf(draft.generatedContext)
  trialText.value = textOf(textsOf(draft.trialText).find((text) => text.trim()) ?? draft.trialText)
  const hasKnowledge = keywords.value.length > 0 || context.value !== ''
  const hasResult = Boolean(fieldsOf(draft.generation).result)
  const isReviewed =
    hasKnowledge && ['glossary', 'translation', 'complete'].includes(stepOf(draft.step) ?? '')
  // Without either, the keywords are only those that the person carries over to another generation.
  const isSettled = draft.step !== 'field' && !draft.pendingKnowledge && (hasResult || isReviewed)
  if (isSettled || hasResult) generation.restore(draft.generation, isSettled)

  const stored = draft.translationReturnStep
  translationReturnStep.value =
    stored !== 'field' && (stored === 'glossary' || hasKnowledge) ? 'glossary' : 'field'
}

/** Answers the function that removes the draft for good. */
export function useMobileDraft(choices: Choices, trial: MobileTrial, enabled: () => boolean): () => void {
  const { generation } = choices
  return useOnboardingDraft({
    key: ONBOARDING_KEY.MOBILE_DRAFT,
    enabled,
    chineseScript: choices.chineseScriptOverride,
    keywords: generation.keywords,
    context: generation.context,
    reviewedPairs: trial.client.reviewedPairs,
    snapshot: () => ({
      step: choices.step.value,
      scenario: choices.scenario.value,
      source: choices.source.value,
      target: choices.target.value,
      field: choices.field.value,
      context: choices.typedContext.value,
      keywords: generation.keywords.value,
      typedKeyword: choices.typedKeyword.value,
      generatedContext: generation.context.value,
      trialText: generation.trialText.value,
      trialVisited: trial.autoStart.trialVisited.value,
      translationReturnStep: choices.translationReturnStep.value,
      generation: { result: generation.result.value, failed: generation.state.value === 'error' },
    }),
    apply(draft: Draft) {
      // The answers first: each change of one empties the keywords.
      restoreAnswers(choices, draft)
      restoreKnowledge(choices, draft)
      trial.autoStart.trialVisited.value = draft.trialVisited === true || draft.step === 'translation'
      choices.step.value = stepOf(draft.step) ?? 'feature'
      // A reload must not open the microphone.
      trial.autoStart.cancelAutoStart()
    },
  })
}
