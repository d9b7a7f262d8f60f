/** What was typed into the drafts. Only that is kept, so a key press and an undo cost the same in any record. */
import { computed, shallowReactive } from 'vue'
import type { Change, Changes } from '@/core/drafts'
import type { RecordContent } from '../detail/useRecordContent'
import type { DisplayParagraph } from '../detail/paragraphs'
import { buildParagraphDrafts, draftKey, type DraftSide, type ParagraphDraft } from './drafts'

/**
 * Keeps typed corrections apart from the record: a map from field to change, with snapshots of
 * that map for undo. A text is looked up in the map first and falls back to the converted text of
 * the record. Typing takes a snapshot before the first change of a field, and undoing, taking over
 * a draft and discarding all replace the whole map through the same function. What is to be saved
 * is the drafts that have an entry in the map.
 */
const UNDO_STEPS = 30

export interface ChangedDraft extends ParagraphDraft {
  text: string
}

export function useDraftTexts({
  transcript,
  convertText,
}: Pick<RecordContent, 'transcript' | 'convertText'>) {
  const drafts = computed(() => buildParagraphDrafts(transcript.value))
  // By draft key. `from` is the stored text that the correction started from, not the text typed
  // before, and `to` is what the field says now.
  const typed = shallowReactive(new Map<string, Change>())
  const undoStack = shallowReactive<Map<string, Change>[]>([])
  /** Fields whose first key press has been given its step on the stack. */
  const editedKeys = new Set<string>()

  const originalTextOf = ({ storedText, displayLang }: ParagraphDraft): string =>
    convertText(storedText, displayLang)
  const textOf = (draft: ParagraphDraft): string => typed.get(draft.key)?.to ?? originalTextOf(draft)

  /** Somebody has changed the text since the correction of it began. */
  function isDisputed(draft: ParagraphDraft): boolean {
    const change = typed.get(draft.key)
    // Started from "a", typed "c", and the record now says "b": disputed. Had "b" been typed, both
    // sides would agree and there would be nothing to settle.
    return change !== undefined && change.from !== draft.storedText && change.to !== originalTextOf(draft)
  }

  function corrected(paragraph: DisplayParagraph): DisplayParagraph {
    const textFor = (side: DraftSide, of = paragraph): string | undefined => typed.get(draftKey(of, side))?.to
    const translations = [...(paragraph.translations ?? [])].map(
      ([language, one]) =>
        [language, { ...one, targetText: textFor('translation', one) ?? one.targetText }] as const,
    )
    return {
      ...paragraph,
      sourceText: textFor('source') ?? paragraph.sourceText,
      targetText: textFor('target') ?? paragraph.targetText,
      translations: paragraph.translations && new Map(translations),
    }
  }

  function addUndoStep(): void {
    // `push` returns the new length, so the 31st snapshot drops the oldest. The map is copied
    // because `typed` goes on changing in place.
    if (undoStack.push(new Map(typed)) > UNDO_STEPS) undoStack.shift()
  }

  function type(draft: ParagraphDraft, text: string): void {
    if (text === textOf(draft)) return
    // One step per field, not per key press. Typing in A, then B, then A again makes two steps,
    // and the first undo takes back B together with the later typing in A.
    if (!editedKeys.has(draft.key)) {
      editedKeys.add(draft.key)
      addUndoStep()
    }
    // The first `from` is kept through all later key presses. Taking the present stored text each
    // time would hide a change made elsewhere from `isDisputed`.
    const from = typed.get(draft.key)?.from ?? draft.storedText
    if (text === originalTextOf(draft)) typed.delete(draft.key)
    else typed.set(draft.key, { from, to: text })
  }

  function restore(texts: ReadonlyMap<string, Change>): void {
    // The next key press in any field must get a step again, or it could not be undone by itself.
    editedKeys.clear()
    typed.clear()
    for (const [key, change] of texts) typed.set(key, change)
  }

  return {
    drafts,
    typed,
    originalTextOf,
    textOf,
    isDisputed,
    corrected,
    type,
    // Moves `from` up to the present stored text, which settles the dispute and keeps the person's
    // wording.
    keepOwn: (draft: ParagraphDraft): void =>
      void typed.set(draft.key, { from: draft.storedText, to: textOf(draft) }),
    hasChanges: computed(() => typed.size > 0),
    canUndo: computed(() => undoStack.length > 0),
    changedDrafts: (): ChangedDraft[] =>
      [...drafts.value.values()]
        .filter(({ key }) => typed.has(key))
        .map((one) => ({ ...one, text: textOf(one) })),
    undo(): void {
      const earlier = undoStack.pop()
      if (earlier) restore(earlier)
    },
    /** Those that still say something else than the record. */
    openTexts: (changes: Changes): Map<string, Change> =>
      new Map(
        Object.entries(changes).filter(([key, { to }]) => {
          const draft = drafts.value.get(key)
          return draft && to !== draft.storedText && to !== originalTextOf(draft)
        }),
      ),
    /** An undo takes them away again. */
    takeOver(texts: ReadonlyMap<string, Change>): void {
      // With no texts to take over there is no step, so undo is not offered for nothing.
      if (texts.size > 0) addUndoStep()
      restore(texts)
    },
    discard(): void {
      undoStack.length = 0
      restore(new Map())
    },
  }
}
