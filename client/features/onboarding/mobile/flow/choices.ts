/** What a person chooses on the way, and the keywords and context that are made from it. */
import { computed, ref, watch } from 'vue'
import { providePanelChineseScriptOverride, resolveChineseScript } from '@/features/transcript'
import { getCurrentLocale } from '@/locales'
import type { OnboardingField } from '../../content/fields'
import { getOnboardingSampleSentences } from '../../content/sampleSentences'
import { resolveReadAloudText } from '../../knowledge/generatedContent'
import { useOnboardingKnowledgeGeneration } from '../../knowledge/useOnboardingKnowledgeGeneration'
import { generateOnboardingContent } from '../../service/session'
import type { MobileScenario, MobileStep, TrialReturnStep } from './steps'

export type Choices = ReturnType<typeof useChoices>

/**
 * Going from `generating` to `glossary` stays within this pair, so a request is cancelled only
 * when both are left.
 */
const needsGeneration = (step: MobileStep): boolean => step === 'generating' || step === 'glossary'

export function useChoices() {
  const step = ref<MobileStep>('feature')
  const translationReturnStep = ref<TrialReturnStep>('field')
  const scenario = ref<MobileScenario | ''>('')
  const source = ref('en')
  const target = ref('ja')
  const field = ref<OnboardingField | ''>('')
  // What the person wrote about themselves, which goes into the request as `background`. The
  // context made from it is `generation.context`.
  const typedContext = ref('')
  /** Not a keyword yet. */
  const typedKeyword = ref('')
  const chineseScriptOverride = providePanelChineseScriptOverride()
  const chineseScript = computed(() => resolveChineseScript(chineseScriptOverride.value, getCurrentLocale()))

  const sample = (): string =>
    getOnboardingSampleSentences(field.value, source.value, target.value).source[0] ?? ''
  // The getter is watched: changing a language, the field or the typed context drops what was
  // generated, whereas a change of script only converts it.
  const generation = useOnboardingKnowledgeGeneration(
    () => ({
      sourceLanguage: source.value,
      targetLanguage: target.value,
      chineseScript: chineseScript.value,
      field: field.value,
      background: typedContext.value,
    }),
    sample,
    generateOnboardingContent,
  )

  watch(
    step,
    (now, before) => {
      if (needsGeneration(before) && !needsGeneration(now)) generation.cancel()
      // Synchronous, so the return step is right as soon as `translation` is entered. Coming from
      // `generating` counts as `field`, since a wait is no place to go back to. From any other
      // step, such as back from `complete`, the earlier value stays.
      if (now !== 'translation') return
      if (before === 'glossary') translationReturnStep.value = 'glossary'
      else if (before === 'field' || before === 'generating') translationReturnStep.value = 'field'
    },
    { flush: 'sync' },
  )

  return {
    step,
    translationReturnStep,
    scenario,
    source,
    target,
    field,
    typedContext,
    typedKeyword,
    chineseScriptOverride,
    chineseScript,
    generation,
    readAloudText: computed(() => resolveReadAloudText(generation.trialText.value, sample())),
    // The list is copied, so later edits don't reach whoever received it.
    knowledge: () => ({ keywords: [...generation.keywords.value], context: generation.context.value }),
  }
}
