/*
 * Builds the editor's state once and passes it down by provide and inject. The knowledge base
 * comes first, because keyword editing takes its read-only rules from it. `provideEditorState` has
 * to run in the setup of a component above those that call `useEditorState`; elsewhere `inject`
 * finds nothing.
 */
import { inject, type InjectionKey, provide } from 'vue'
import { type BoxHeights, useBoxHeights } from './useBoxHeights'
import { type KeywordEditing, useKeywordEditing } from './useKeywordEditing'
import { type KnowledgeBaseView, useKnowledgeBase } from './useKnowledgeBase'

export interface EditorForm {
  readonly embedded: boolean
  readonly mobile: boolean
}

/** Shared by the editor's sections. It outlives them: a closed dialog draws nothing. */
export interface EditorState {
  form: EditorForm
  base: KnowledgeBaseView
  keywords: KeywordEditing
  boxes: BoxHeights
}

const EDITOR: InjectionKey<EditorState> = Symbol('assistantEditor')
const LEAST_KEYWORDS_PX = { dialog: 80, embedded: 68, phone: 100 }

export function provideEditorState(form: EditorForm): EditorState {
  const base = useKnowledgeBase()
  // A function, not a number: the boxes watch it and follow when a reactive `form` changes.
  const boxes = useBoxHeights(() => {
    if (!form.embedded) return LEAST_KEYWORDS_PX.dialog
    return form.mobile ? LEAST_KEYWORDS_PX.phone : LEAST_KEYWORDS_PX.embedded
  })
  const state = { form, base, keywords: useKeywordEditing(base), boxes }
  provide(EDITOR, state)
  return state
}

export const useEditorState = (): EditorState => inject(EDITOR)!
