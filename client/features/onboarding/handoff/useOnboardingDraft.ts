/** Lets a flow go on after a reload where the user left it. */
import * as v from 'valibot'
import { onBeforeMount, type Ref, watch } from 'vue'
import { type Fields, fieldsOf, isRecord } from '@shared/util/record'
import { readStored, removeLocalText, writeLocalMark } from '@/core/platform'
import { type ChineseScript, isTraditionalChineseAlias } from '../content/languages'
import { RESTORED_KEYWORDS_MAX, RESTORED_TEXT_MAX_LENGTH } from '../knowledge/generatedContent'

/** Edits of the user that are put back once the knowledge has been generated again. */
export interface OnboardingDraftPendingKnowledge {
  keywords?: string[]
  generatedContext?: string
}

export interface DraftOptions {
  key: string
  enabled: () => boolean
  snapshot: () => object
  /** Checks every field itself. */
  apply: (draft: Fields) => void
  chineseScript?: Ref<ChineseScript | null>
  /** Of the step in which they are reviewed. */
  keywords?: Ref<string[]>
  context?: Ref<string>
  /** The trial's. */
  reviewedPairs: Ref<Fields>
}

export function sanitizePendingKnowledge({
  keywords,
  generatedContext,
}: Fields): OnboardingDraftPendingKnowledge {
  return {
    ...(Array.isArray(keywords) && {
      keywords: keywords.filter((entry) => typeof entry === 'string').slice(0, RESTORED_KEYWORDS_MAX),
    }),
    ...(typeof generatedContext === 'string' && {
      generatedContext: generatedContext.slice(0, RESTORED_TEXT_MAX_LENGTH),
    }),
  }
}

/** What of a draft's knowledge differs from what was generated. */
export function pendingKnowledgeFromDraft(draft: Fields): OnboardingDraftPendingKnowledge {
  const { original, result } = fieldsOf(draft.generation)
  const generated = (part: string): unknown =>
    fieldsOf(original)[part] ?? fieldsOf(fieldsOf(result)[part]).value
  const pending = sanitizePendingKnowledge(draft)
  if (JSON.stringify(pending.keywords) === JSON.stringify(generated('keywords') ?? []))
    delete pending.keywords
  if (pending.generatedContext === (generated('context') ?? '')) delete pending.generatedContext
  return pending
}

interface ReadDraft {
  draft: Fields
  script: ChineseScript | null
  pending?: OnboardingDraftPendingKnowledge
}

/** Older drafts name Traditional Chinese as a language of its own. */
function readDraft(stored: Fields): ReadDraft {
  const hasAlias = [stored.source, stored.target].some(isTraditionalChineseAlias)
  const [source, target] = [stored.source, stored.target].map((code) =>
    isTraditionalChineseAlias(code) ? 'zh' : code,
  )
  const implied = hasAlias ? 'traditional' : null
  const script =
    stored.chineseScript === 'traditional' || stored.chineseScript === 'simplified'
      ? stored.chineseScript
      : implied
  if (hasAlias && source === target) {
    const { scenario, field, context, audioSources } = stored
    const pending = pendingKnowledgeFromDraft(stored)
    const kept = { scenario, field, context, audioSources, ...pending, pendingKnowledge: pending }
    return { script, pending, draft: { step: 'languages', source, ...kept } }
  }
  return {
    script,
    pending: isRecord(stored.pendingKnowledge)
      ? sanitizePendingKnowledge(stored.pendingKnowledge)
      : undefined,
    // A generation never resumes by itself.
    draft: { ...stored, source, target, step: stored.step === 'generating' ? 'field' : stored.step },
  }
}

/** Restores as the flow is mounted and saves every change after that. The result ends this and removes the draft. */
export function useOnboardingDraft(options: DraftOptions): () => void {
  const { key, enabled, snapshot, chineseScript, keywords, context, reviewedPairs } = options
  let isSaving = false
  let pending: OnboardingDraftPendingKnowledge | undefined

  function restore(): void {
    const stored = readStored(key, v.custom<Fields>(isRecord))
    if (!stored) return
    const read = readDraft(stored)
    pending = read.pending
    if (chineseScript) chineseScript.value = read.script
    // Before the flow enters the trial, which takes all others as reviewed with the present pair.
    reviewedPairs.value = fieldsOf(stored.reviewedPairs)
    options.apply(read.draft)
  }

  function save(): void {
    if (!isSaving || !enabled()) return
    const { step } = fieldsOf(snapshot())
    if (pending && step === 'glossary' && keywords && context) {
      const edits = pending
      pending = undefined
      if (edits.keywords) keywords.value = [...edits.keywords]
      if (edits.generatedContext !== undefined) context.value = edits.generatedContext
    }
    if (step === 'translation' || step === 'complete') pending = undefined
    const draft = {
      ...snapshot(),
      chineseScript: chineseScript?.value ?? null,
      reviewedPairs: reviewedPairs.value,
      pendingKnowledge: pending,
    }
    writeLocalMark(key, JSON.stringify(draft))
  }

  // So that the first step that is shown is the right one.
  onBeforeMount(() => {
    try {
      if (enabled()) restore()
    } catch (error) {
      console.warn('[Onboarding] The draft was not restored:', error)
    }
    isSaving = true
  })
  watch([snapshot, () => chineseScript?.value, reviewedPairs], save, { deep: true, flush: 'sync' })

  return () => {
    isSaving = false
    removeLocalText(key)
  }
}
