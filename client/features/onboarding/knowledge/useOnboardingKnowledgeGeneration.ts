/*
 * Holds the editable keywords, context and trial text beside the last result they came from, and
 * takes one request at a time through the states. Edits are found by comparison: what differs from
 * the last result counts as the user's. A change of language, field or background resets
 * everything generated, an edit during loading cancels the request, and a change of script only
 * converts. Callers await `generate` and go on only when it answers true.
 */
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { OnboardingContentResult } from '@shared/service/onboarding'
import { fieldHasKeywords } from '../content/fields'
import type { OnboardingGenerationInput, ReceivedContent } from '../service/session'
import {
  fallbackContent,
  mergeRetriedGeneration,
  restoreOnboardingGeneration,
  validateOnboardingContent,
} from './generatedContent'
import {
  adoptGeneratedKeywords,
  BACKGROUND_MAX_LENGTH,
  convertOnboardingKeywordScript,
  exceedsKnowledgeLimits,
  isSameList,
  ownKeywords,
} from './keywords'

/**
 * Only `idle` lets an unforced `generate` ask. `ready` also covers a skipped generation, which has
 * no result, and `error` can still have one to show.
 */
export type OnboardingGenerationState = 'idle' | 'loading' | 'ready' | 'error'
export type ContentGenerator = (
  input: OnboardingGenerationInput,
  signal: AbortSignal,
) => Promise<ReceivedContent>

/** Generated keywords and context, and the user's edits of them. An edit always wins over an answer. */
export function useOnboardingKnowledgeGeneration(
  input: () => OnboardingGenerationInput,
  trialTextFallback: () => string,
  generator: ContentGenerator,
) {
  const keywords = ref<string[]>([])
  const context = ref('')
  const trialText = ref('')
  const state = ref<OnboardingGenerationState>('idle')
  const result = shallowRef<OnboardingContentResult | null>(null)
  const tooLong = computed(
    () =>
      input().background.length > BACKGROUND_MAX_LENGTH ||
      exceedsKnowledgeLimits(keywords.value, context.value),
  )

  // Without a result this is empty, so whatever keywords are there count as edited.
  const generatedKeywords = (): readonly string[] => result.value?.keywords.value ?? []
  const isListEdited = (): boolean => !isSameList(keywords.value, generatedKeywords())
  const isContextEdited = (): boolean => context.value !== (result.value?.context.value ?? '')
  let isOwnChange = false
  let isDisposed = false
  let request: AbortController | null = null

  function show(values: { keywords?: readonly string[]; context?: string }): void {
    // This works only because the edit watcher is synchronous: it runs during the assignments
    // below, while the flag is still set.
    isOwnChange = true
    // A copy, since the list can be edited in place and the result must stay as it was for the
    // comparison.
    if (values.keywords) keywords.value = [...values.keywords]
    if (values.context !== undefined) context.value = values.context
    isOwnChange = false
  }

  function cancel(): void {
    request?.abort()
    request = null
    if (state.value === 'loading') state.value = 'idle'
  }

  /** What was generated belongs to the input that it came from; what the user wrote stays. */
  function reset(): void {
    cancel()
    // Both parts compare with the last result, so this must come before it is cleared.
    show({
      keywords: ownKeywords(keywords.value, generatedKeywords()),
      ...(!isContextEdited() && { context: '' }),
    })
    trialText.value = ''
    result.value = null
    state.value = 'idle'
  }

  function noteEdit(): void {
    if (isOwnChange || state.value !== 'loading') return
    cancel()
    // `cancel` has just set `idle`. With `ready`, the next unforced `generate` goes on with the
    // edited content instead of asking again.
    state.value = 'ready'
  }

  function adopt(next: OnboardingContentResult, isRetry = false): void {
    show({
      keywords: adoptGeneratedKeywords(keywords.value, generatedKeywords(), next.keywords.value, isRetry),
    })
    if (!isContextEdited()) show({ context: next.context.value })
    trialText.value = next.trialText.value
    // Last, because the checks above need the earlier result to tell edits from generated content.
    result.value = next
  }

  /** True when the flow may go on to the review, whether or not anything could be generated. */
  async function generate(force = false): Promise<boolean> {
    // False while loading, so that a second caller doesn't move on; the first one does when its
    // answer comes.
    if (isDisposed || tooLong.value || state.value === 'loading') return false
    if (!force && state.value !== 'idle') return true
    const asked = { ...input() }
    if (!fieldHasKeywords(asked.field) && !asked.background.trim()) {
      adopt(fallbackContent(asked, trialTextFallback()))
      state.value = 'ready'
      return true
    }
    const { signal } = (request = new AbortController())
    state.value = 'loading'
    try {
      const received = await generator(asked, signal)
      // Whoever aborted has already set the state, so nothing may be written here.
      if (signal.aborted) return false
      // A change of a watched input would have aborted the request, so the input is read afresh
      // only for the rest, such as the script.
      const checked = validateOnboardingContent(received, input(), trialTextFallback())
      adopt(force ? mergeRetriedGeneration(result.value, checked) : checked, force)
      state.value = 'ready'
    } catch (error) {
      if (signal.aborted) return false
      console.warn('[Onboarding] Nothing was generated:', error)
      if (!result.value) adopt(fallbackContent(asked, trialTextFallback(), 'unavailable'))
      state.value = 'error'
    }
    return true
  }

  /** The flow has put the draft's keywords, context and trial text in place before. */
  function restore(draft: unknown, settle = true): void {
    cancel()
    const shown = { keywords: keywords.value, context: context.value, trialText: trialText.value }
    const restored = restoreOnboardingGeneration(draft, shown)
    result.value = restored.result
    const settled = restored.failed ? 'error' : 'ready'
    // When unsettled, the restored result still serves to tell edits apart, but `idle` lets the
    // next `generate` ask again.
    state.value = settle ? settled : 'idle'
  }

  function followScript(converted: string[] | null): void {
    const current = result.value
    // Replacing the result below sets off the watcher once more; an unchanged list ends it here.
    if (!converted || !current || isSameList(converted, current.keywords.value)) return
    if (isSameList(keywords.value, current.keywords.value)) show({ keywords: converted })
    result.value = { ...current, keywords: { ...current.keywords, value: converted } }
  }

  // A reset must run at the assignment itself. Code that sets the answers and then puts back
  // stored keywords would otherwise have the result and trial text cleared afterwards.
  const sync = { flush: 'sync' } as const
  const subject = (['sourceLanguage', 'targetLanguage', 'field', 'background'] as const).map(
    (name) => () => input()[name],
  )
  watch(subject, reset, sync)
  watch([keywords, context], noteEdit, { ...sync, deep: true })
  // Watching the converted list rather than the script also catches the converters' late arrival.
  watch(() => {
    const generated = result.value?.keywords
    return generated?.source === 'ai' ? convertOnboardingKeywordScript(generated.value, input()) : null
  }, followScript)
  onScopeDispose(() => {
    // An unfinished caller may still call `generate` later; from here on it answers false.
    isDisposed = true
    cancel()
  })

  return {
    keywords,
    context,
    trialText,
    state,
    result,
    tooLong,
    generate,
    cancel,
    restore,
    hasEdits: (): boolean => isListEdited() || isContextEdited(),
    skip(): void {
      reset()
      state.value = 'ready'
    },
    resetKeywords: (): void => show({ keywords: generatedKeywords() }),
    resetContext: (): void => show({ context: result.value?.context.value ?? '' }),
  }
}
