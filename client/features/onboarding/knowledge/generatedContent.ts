/** Generated keywords, context and read-aloud text: their checks, their stand-ins, and their form in a draft. */
import * as v from 'valibot'
import {
  CONTENT_SOURCES,
  type OnboardingContentField,
  type OnboardingContentResult,
} from '@shared/service/onboarding'
import { fieldsOf } from '@shared/util/record'
import { fieldHasKeywords } from '../content/fields'
import type { OnboardingGenerationInput, ReceivedContent } from '../service/session'
import {
  CONTEXT_MAX_LENGTH,
  convertOnboardingKeywordScript,
  type OnboardingKnowledge,
  sanitizeOnboardingKeywordList,
} from './keywords'

const TRIAL_TEXT_MAX_LENGTH = 2000
/** More than fit into the editor's 2000 characters, so that a reload cuts no list that a person made. */
export const RESTORED_KEYWORDS_MAX = 700
export const RESTORED_TEXT_MAX_LENGTH = 2000
const RESTORED_ENTRY_MAX_LENGTH = 10_000

/**
 * Describes what is written. On reading, restoreOnboardingGeneration takes the draft as unknown
 * and checks it anew.
 */
export interface OnboardingGenerationDraft {
  result?: OnboardingContentResult | null
  /** As first shown. */
  original?: OnboardingKnowledge
  failed?: boolean
}

/**
 * Blank text gives the source 'empty', other text 'fallback'. Without an error the key is left out
 * altogether, and mergeRetriedGeneration then treats the part as settled.
 */
function standIn(text: string, error?: string): OnboardingContentField<string> {
  const value = text.trim()
  return { value, source: value ? 'fallback' : 'empty', ...(error && { error }) }
}

const noKeywords = (error?: string): OnboardingContentResult['keywords'] => ({
  value: [],
  source: 'empty',
  ...(error && { error }),
})

/** What stands in where nothing was generated: the user's own words and a built-in sentence. */
export const fallbackContent = (
  { background }: OnboardingGenerationInput,
  trialText: string,
  error?: string,
): OnboardingContentResult => ({
  keywords: noKeywords(error),
  context: standIn(background, error),
  trialText: standIn(trialText, error),
})

function checkKeywords({ keywords }: ReceivedContent, input: OnboardingGenerationInput) {
  // A field without keywords gets an empty list with no error, so a retry leaves it alone.
  if (!fieldHasKeywords(input.field)) return noKeywords()
  if (!keywords || keywords.source === 'empty') return noKeywords('invalid')
  const clean = sanitizeOnboardingKeywordList(keywords.value)
  const value = keywords.source === 'ai' ? convertOnboardingKeywordScript(clean, input) : clean
  // A list can lose all its entries in the cleaning: ['a=b=c'] has three sides, is dropped, and
  // the part becomes an empty list marked 'invalid'.
  return value.length > 0 ? { ...keywords, value } : noKeywords('invalid')
}

function checkContext({ context }: ReceivedContent, { field, background }: OnboardingGenerationInput) {
  if (!fieldHasKeywords(field) && !background.trim()) return standIn('')
  // A context that calls itself 'empty' must have no text: with 'abc', 3 exceeds the limit 0 and
  // the background takes its place. For other sources 800 characters pass and 801 don't.
  const limit = context?.source === 'empty' ? 0 : CONTEXT_MAX_LENGTH
  return context && context.value.length <= limit ? context : standIn(background, 'invalid')
}

function checkTrialText({ trialText }: ReceivedContent, fallback: string) {
  const value = trialText?.value.trim() ?? ''
  const isSound = trialText && trialText.source !== 'empty' && value && value.length <= TRIAL_TEXT_MAX_LENGTH
  return isSound ? { ...trialText, value } : standIn(fallback, 'invalid')
}

/** A part that is missing or breaks a limit is replaced by its stand-in, marked `invalid`. */
export const validateOnboardingContent = (
  received: ReceivedContent,
  input: OnboardingGenerationInput,
  trialTextFallback: string,
): OnboardingContentResult => ({
  keywords: checkKeywords(received, input),
  context: checkContext(received, input),
  trialText: checkTrialText(received, trialTextFallback),
})

/** A retry replaces only the parts that had failed, and never a list by an empty one. */
export function mergeRetriedGeneration(
  previous: OnboardingContentResult | null | undefined,
  next: OnboardingContentResult,
): OnboardingContentResult {
  if (!previous) return next
  // The error decides, not the content: a part that is empty without an error stays, and a failed
  // one takes the new part even if that failed too.
  const pick = <Part extends keyof OnboardingContentResult>(part: Part) =>
    previous[part].error ? next[part] : previous[part]
  const keywords = pick('keywords')
  // Say ['a'] was restored with the error 'unavailable' and the retry brings [] with 'invalid':
  // the result keeps ['a'] but carries 'invalid', so a further retry may still replace it.
  const wouldLoseList = keywords.value.length === 0 && previous.keywords.value.length > 0
  return {
    keywords: wouldLoseList
      ? { ...previous.keywords, error: keywords.error ?? previous.keywords.error }
      : keywords,
    context: pick('context'),
    trialText: pick('trialText'),
  }
}

const textUpTo = (length: number) => v.pipe(v.string(), v.maxLength(length))
const storedPart = <Value extends v.GenericSchema>(value: Value) =>
  v.object({ value, source: v.picklist(CONTENT_SOURCES), error: v.optional(v.string()) })
/**
 * Checked as a whole: one text of 2001 characters in the context fails the parse, and the stored
 * keywords and trial text are given up with it.
 */
const storedResult = v.object({
  keywords: storedPart(
    v.pipe(v.array(textUpTo(RESTORED_ENTRY_MAX_LENGTH)), v.maxLength(RESTORED_KEYWORDS_MAX)),
  ),
  context: storedPart(textUpTo(RESTORED_TEXT_MAX_LENGTH)),
  trialText: storedPart(textUpTo(RESTORED_TEXT_MAX_LENGTH)),
})
/**
 * Has no limits of its own, since an original that is too long is cut on restoring, not rejected:
 * of 701 keywords the first 700 stay.
 */
const storedOriginal = v.object({ keywords: v.array(v.string()), context: v.string() })

/** Rebuilds the generation from a draft, however damaged; what is on screen fills the gaps. */
export function restoreOnboardingGeneration(
  draft: unknown,
  current: OnboardingKnowledge & { trialText: string },
): { original: OnboardingKnowledge; failed: boolean; result: OnboardingContentResult } {
  const stored = fieldsOf(draft)
  const failed = stored.failed === true
  const parsed = v.safeParse(storedResult, stored.result)
  const accepted = parsed.success ? parsed.output : null
  // The stored original comes first, then the accepted result, then what is on screen. The keyword
  // list is copied in each case, so a later change to one list doesn't reach the other.
  const original = v.is(storedOriginal, stored.original)
    ? {
        keywords: stored.original.keywords.slice(0, RESTORED_KEYWORDS_MAX),
        context: stored.original.context.slice(0, RESTORED_TEXT_MAX_LENGTH),
      }
    : {
        keywords: [...(accepted?.keywords.value ?? current.keywords)],
        context: accepted?.context.value ?? current.context,
      }
  // The error is set only for a generation that had failed, which lets a retry replace these
  // parts. Otherwise they count as final.
  const rebuilt = <Value>(value: Value): OnboardingContentField<Value> => ({
    value,
    source: 'fallback',
    ...(failed && { error: 'unavailable' }),
  })
  const result = accepted ?? {
    keywords: rebuilt([...original.keywords]),
    context: rebuilt(original.context),
    trialText: rebuilt(current.trialText),
  }
  return { original, failed, result }
}

/**
 * A generated text of blanks also gives way to the fallback, which `??` in place of `||` would not
 * do. With neither text the result is an empty string.
 */
export const resolveReadAloudText = (
  generated: string | null | undefined,
  fallback: string | undefined,
): string => generated?.trim() || (fallback?.trim() ?? '')
