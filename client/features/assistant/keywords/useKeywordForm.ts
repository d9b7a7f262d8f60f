/*
 * Holds the fields of one keyword form and derives from them, or from an imported file, the
 * entries to add, the length the list would reach and whether adding is allowed. The result of a
 * file goes before typed text. All of this is computed, so `fill` only sets the fields and drops
 * the file to start anew.
 */
import { computed, ref } from 'vue'
import { t } from '@/locales'
import type { KeywordEntry } from '../api/aiConfigApi'
import {
  keywordContainsComma,
  keywordKey,
  mergeKeywordEntries,
  type ParsedKeyword,
  parseStructuredKeyword,
} from './keywords'
import { useCsvImport } from './useCsvImport'

export type EntryMode = 'hotWord' | 'wordTarget'

export interface KeywordFormOptions {
  current(): readonly KeywordEntry[]
  editEntry(): KeywordEntry | undefined
  maxLength(): number
}

/** One typed keyword or a file of them, and what they would do to the caller's list. */
export function useKeywordForm({ current, editEntry, maxLength }: KeywordFormOptions) {
  const mode = ref<EntryMode>('hotWord')
  const hotWord = ref('')
  const targetWord = ref('')
  const csv = useCsvImport()

  const isPair = computed(() => mode.value === 'wordTarget')
  // Text left in the target field is kept but ignored while the mode is a single hot word.
  const target = computed(() => (isPair.value ? targetWord.value : ''))

  const typed = computed<ParsedKeyword>(() => {
    const edited = editEntry()
    // A stored hot word may hold signs that would be read differently when typed.
    if (edited?.hotWord === hotWord.value && (edited.targetWord ?? '') === target.value) {
      return { entry: { ...edited } }
    }
    // Only the single field is split at an equals sign; in pair mode both fields are taken whole.
    if (!isPair.value) return parseStructuredKeyword(hotWord.value)
    return { entry: { hotWord: hotWord.value.trim(), targetWord: target.value.trim() } }
  })

  const entries = computed(
    () => csv.imported.value?.result?.entries ?? (typed.value.entry ? [typed.value.entry] : []),
  )
  const others = computed(() => {
    const edited = editEntry()
    // The edited entry is left out by its key, so its old text isn't counted beside the new one.
    return current().filter((entry) => !edited || keywordKey(entry.hotWord) !== keywordKey(edited.hotWord))
  })
  // Measured on the merged text, commas included: `Ibis` and `Kestrel` give `Ibis,Kestrel`, which
  // is 12. A hot word repeated without a target adds nothing.
  const lengthAfter = computed(() => mergeKeywordEntries(others.value, entries.value).value.length)
  const isOverLimit = computed(() => lengthAfter.value > maxLength())

  /** Why what was typed can't be added. */
  const problems = computed(() =>
    [
      typed.value.error && t(`aiAssistant.${typed.value.error}`),
      keywordContainsComma(hotWord.value + target.value) && t('structuredKeywords.fieldPunctuationWarning'),
      isOverLimit.value && t('aiAssistant.keywordsMaxLength', { max: maxLength() }),
    ].flatMap((problem) => problem || []),
  )

  const canAdd = computed(() => {
    // With a file chosen, problems of the typed text don't matter.
    if (csv.imported.value) return csv.imported.value.state === 'ready' && !isOverLimit.value
    const isComplete = hotWord.value.trim() !== '' && (!isPair.value || target.value.trim() !== '')
    return isComplete && problems.value.length === 0
  })

  function fill(entry?: KeywordEntry): void {
    mode.value = entry?.targetWord ? 'wordTarget' : 'hotWord'
    hotWord.value = entry?.hotWord ?? ''
    targetWord.value = entry?.targetWord ?? ''
    csv.forget()
  }

  return { mode, hotWord, targetWord, csv, entries, lengthAfter, problems, canAdd, fill }
}
