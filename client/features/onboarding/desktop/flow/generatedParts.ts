/** What the service last generated, part by part: retries and changes of script build on it. */
import { computed, reactive, type Ref, ref, shallowRef, watch } from 'vue'
import type { OnboardingContentResult } from '@shared/service/onboarding'
import { loadChineseScripts } from '@/features/transcript'
import type { ChineseScript } from '../../content/languages'
import { getOnboardingSampleSentences } from '../../content/sampleSentences'
import { mergeRetriedGeneration, validateOnboardingContent } from '../../knowledge/generatedContent'
import {
  convertOnboardingKeywordScript,
  isSameList,
  type OnboardingKnowledge,
} from '../../knowledge/keywords'
import { generateOnboardingContent, type OnboardingGenerationInput } from '../../service/session'
import type { DesktopSteps, GenerationRequest } from './stepMachine'

export const GENERATED_PARTS = ['keywords', 'context', 'trialText'] as const

/**
 * The watchers run within the assignment that triggers them. `restoreDraft` relies on this: it
 * sets the answers and then the result, and a watcher that ran later would wipe the result just
 * restored.
 */
const SYNC = { flush: 'sync' } as const

const isChinesePair = ({ source, target }: GenerationRequest): boolean => source === 'zh' || target === 'zh'

export function createGeneratedParts(script: Readonly<Ref<ChineseScript>>) {
  const result = shallowRef<OnboardingContentResult | null>(null)
  const trialText = ref('')

  // Reads the script at the time of the call, so a conversion uses the new one while a running
  // generation keeps the input it began with.
  const inputOf = ({ source, target, field, context }: GenerationRequest): OnboardingGenerationInput => ({
    sourceLanguage: source,
    targetLanguage: target,
    field,
    background: context,
    chineseScript: script.value,
  })

  /** A first generation has no result to merge with; the answers can't change without aborting it. */
  async function generate(request: GenerationRequest, signal: AbortSignal): Promise<OnboardingKnowledge> {
    const input = inputOf(request)
    const received = await generateOnboardingContent(input, signal)
    // Loaded for the script in `input`, not the current one, so that validation works with what
    // was asked for.
    if (isChinesePair(request)) await loadChineseScripts(input.chineseScript ?? undefined)
    // The request or the loading may have finished after an abort. Nothing has been stored up to
    // here, so an aborted generation leaves the last result untouched.
    signal.throwIfAborted()
    const [sample = ''] = getOnboardingSampleSentences(request.field, request.source, request.target).source
    // `result` is read only now, after the waits, and what a retry brings is merged into it.
    const merged = mergeRetriedGeneration(result.value, validateOnboardingContent(received, input, sample))
    result.value = merged
    trialText.value = merged.trialText.value
    return { keywords: merged.keywords.value, context: merged.context.value }
  }

  // Needs the scripts to be loaded, as it converts without waiting. Keywords that didn't come from
  // the service are left alone.
  function convertKeywords(steps: DesktopSteps): void {
    const current = result.value
    if (current?.keywords.source !== 'ai') return
    const keywords = convertOnboardingKeywordScript(current.keywords.value, inputOf(steps))
    result.value = { ...current, keywords: { ...current.keywords, value: keywords } }
    // Compared with the old `original`, so this has to come before the next assignment. With
    // `latency = 延迟` in both, the list is replaced by `latency = 延遲`; a list edited to `lag = 延迟`
    // stays, and only `original` moves on.
    if (isSameList(steps.keywords, steps.original.keywords)) steps.keywords = [...keywords]
    steps.original = { ...steps.original, keywords: [...keywords] }
  }

  /** Drops or converts the result when the answers that it came from change. */
  function follow(steps: DesktopSteps): void {
    watch(
      () => steps.step,
      (step, previous) => {
        // Clears the result on entering the generation, and on going straight from it to the
        // trial. The way from there to the review keeps it.
        if (step === 'generating' || (previous === 'generating' && step === 'translation'))
          result.value = null
      },
      SYNC,
    )
    watch(
      [() => steps.source, () => steps.target, () => steps.field, () => steps.context],
      () => {
        trialText.value = ''
        result.value = null
      },
      SYNC,
    )
    watch(
      script,
      async (wanted) => {
        // Checked before loading, so that the scripts aren't fetched when there is nothing to
        // convert.
        if (!result.value || !isChinesePair(steps)) return
        await loadChineseScripts(wanted)
        // The script may have changed again during the loading; only the run for the current one
        // converts.
        if (wanted === script.value) convertKeywords(steps)
      },
      SYNC,
    )
  }

  // `reactive` unwraps the refs, so others read and assign `generated.trialText` and
  // `generated.result` without `.value`.
  return reactive({
    result,
    trialText,
    failedParts: computed(() => GENERATED_PARTS.filter((part) => result.value?.[part].error)),
    generate,
    follow,
  })
}

export type GeneratedParts = ReturnType<typeof createGeneratedParts>
