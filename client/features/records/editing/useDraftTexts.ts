/** What was typed into the drafts. Only that is kept, so a key press and an undo cost the same in any record. */
import { computed, shallowReactive } from 'vue'
import type { RecordContent } from '../detail/useRecordContent'
import { buildParagraphDrafts, type ParagraphDraft } from './drafts'

const UNDO_STEPS = 30

export interface ChangedDraft extends ParagraphDraft {
  text: string
}

export function useDraftTexts({
  transcript,
  convertText,
}: Pick<RecordContent, 'transcript' | 'convertText'>) {
  const drafts = computed(() => buildParagraphDrafts(transcript.value))
  const typed = shallowReactive(new Map<string, string>())
  const undoStack = shallowReactive<Map<string, string>[]>([])
  /** Fields whose first key press has been given its step on the stack. */
  const editedKeys = new Set<string>()

  const originalTextOf = ({ storedText, displayLang }: ParagraphDraft): string =>
    convertText(storedText, displayLang)
  const textOf = (draft: ParagraphDraft): string => typed.get(draft.key) ?? originalTextOf(draft)

  function type(draft: ParagraphDraft, text: string): void {
    if (text === textOf(draft)) return
    if (!editedKeys.has(draft.key)) {
      editedKeys.add(draft.key)
      if (undoStack.push(new Map(typed)) > UNDO_STEPS) undoStack.shift()
    }
    if (text === originalTextOf(draft)) typed.delete(draft.key)
    else typed.set(draft.key, text)
  }

  function restore(texts: ReadonlyMap<string, string>): void {
    editedKeys.clear()
    typed.clear()
    for (const [key, text] of texts) typed.set(key, text)
  }

  return {
    drafts,
    textOf,
    type,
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
    discard(): void {
      undoStack.length = 0
      restore(new Map())
    },
  }
}
