/** The flow as it is stored between reloads, and back. A stored draft may hold anything. */
import type { Ref } from 'vue'
import { type Fields, fieldsOf } from '@shared/util/record'
import { distinctTarget, getOnboardingLanguages } from '../../content/languages'
import {
  RESTORED_KEYWORDS_MAX,
  RESTORED_TEXT_MAX_LENGTH,
  restoreOnboardingGeneration,
} from '../../knowledge/generatedContent'
import type { TrialSources } from '../../trial/types'
import type { GeneratedParts } from './generatedParts'
import { type DesktopSteps, isDesktopStep } from './stepMachine'

export interface DraftParts {
  steps: DesktopSteps
  generated: Pick<GeneratedParts, 'result' | 'trialText'>
  trial: { sources: TrialSources; configureSources(sources: TrialSources): void }
  autoStart: { trialVisited: Ref<boolean>; cancelAutoStart(): void }
}

/**
 * `original` and `failed` are stored beside the result, since `restoreOnboardingGeneration` takes
 * the three back together.
 */
export const snapshotDraft = ({ steps, generated, trial, autoStart }: DraftParts) => ({
  step: steps.step,
  scenario: steps.scenario,
  source: steps.source,
  target: steps.target,
  field: steps.field,
  context: steps.context,
  keywords: steps.keywords,
  typedKeyword: steps.typedKeyword,
  generatedContext: steps.generatedContext,
  trialText: generated.trialText,
  trialVisited: autoStart.trialVisited.value,
  translationReturnStep: steps.translationReturnStep,
  generation: { result: generated.result, original: steps.original, failed: steps.generationFailed },
  audioSources: trial.sources,
})

const textOf = (value: unknown): string =>
  typeof value === 'string' ? value.slice(0, RESTORED_TEXT_MAX_LENGTH) : ''
/**
 * Drops single entries of the wrong kind and keeps the others: `['a', 1]` becomes `['a']`.
 * Anything but an array gives an empty list.
 */
const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : []

/**
 * The source comes first, because the target is checked against it to keep the two distinct. A
 * language that isn't offered leaves the current one in place, and an unknown scenario changes
 * nothing.
 */
function restoreAnswers(draft: Fields, steps: DesktopSteps): void {
  const offered = (code: unknown) => getOnboardingLanguages().find((language) => language === code)
  steps.source = offered(draft.source) ?? steps.source
  steps.target = distinctTarget(steps.source, offered(draft.target) ?? steps.target)
  if (draft.scenario === 'in-person' || draft.scenario === 'meetings') steps.scenario = draft.scenario
  steps.field = textOf(draft.field)
  steps.context = textOf(draft.context)
}

/**
 * The texts are restored before the generation, which is rebuilt with them at hand. The result
 * goes in last.
 */
function restoreKnowledge(draft: Fields, { steps, generated }: DraftParts): void {
  steps.keywords = textsOf(draft.keywords).slice(0, RESTORED_KEYWORDS_MAX)
  steps.typedKeyword = textOf(draft.typedKeyword)
  steps.generatedContext = textOf(draft.generatedContext)
  // Older drafts hold a list of texts, of which the first that isn't blank is taken: `[' ',
  // 'Second.']` gives `Second.`. A plain string makes `textsOf` return an empty list, so the value
  // itself is used.
  generated.trialText = textOf(textsOf(draft.trialText).find((text) => text.trim()) ?? draft.trialText)
  const { original, result, failed } = restoreOnboardingGeneration(draft.generation, {
    keywords: steps.keywords,
    context: steps.generatedContext,
    trialText: generated.trialText,
  })
  steps.original = original
  steps.generationFailed = failed
  generated.result = result
}

export function restoreDraft(draft: Fields, parts: DraftParts): void {
  const { steps, trial, autoStart } = parts
  // A draft that was left on the trial step counts as visited even without the flag.
  if (draft.trialVisited === true || draft.step === 'translation') autoStart.trialVisited.value = true
  const { microphone, system, deviceId } = fieldsOf(draft.audioSources)
  // Both switches have to be there. With half a record or another kind of value, the trial keeps
  // the sources it has.
  if (typeof microphone === 'boolean' && typeof system === 'boolean') {
    trial.configureSources({ microphone, system, deviceId: textOf(deviceId) })
  }
  // In this order: setting an answer empties the knowledge that came from the one before.
  restoreAnswers(draft, steps)
  restoreKnowledge(draft, parts)
  // `computer` is what older drafts call a step that is now covered by `complete`. A value that is
  // no step leaves the flow where it is.
  const step = draft.step === 'computer' ? 'complete' : draft.step
  // Set after the knowledge, and the watchers still react: a draft stored on `generating` loses
  // its restored result here, as on any entry to that step.
  if (isDesktopStep(step)) steps.step = step
  // Drafts without a return step are judged by what they hold: keywords or a generated context
  // mean that the review was reached. A stored `field` overrules that.
  const wasReviewed =
    draft.translationReturnStep === 'glossary' || steps.keywords.length > 0 || steps.generatedContext !== ''
  steps.translationReturnStep = draft.translationReturnStep !== 'field' && wasReviewed ? 'glossary' : 'field'
  autoStart.cancelAutoStart()
}
