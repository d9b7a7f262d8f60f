import { computed, ref, shallowReactive, shallowRef, watch } from 'vue'
import { useAuthStore } from '@/core/account'
import { type Draft, openDraft } from '@/core/drafts'
import type { FieldTag } from '@/kit/fields'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import type { KeywordEntry } from '../api/aiConfigApi'
import { useAiConfigStore } from '../config/store'
import {
  formatKeywordEntry,
  keywordKey,
  keywordTag,
  mergeKeywordEntries,
  parseStructuredKeyword,
  PERSONAL_KEYWORDS_MAX_LENGTH,
} from '../keywords/keywords'
import { explainKeywordFaults, splitKeywords } from '../keywords/keywordLists'
import type { KnowledgeBaseView } from './useKnowledgeBase'

export type SourceFilter = 'all' | 'manual' | 'auto'

export interface KeywordTag extends FieldTag {
  key: string
  /** Absent for an organisation's keyword. */
  entry?: KeywordEntry
}

function toTag(piece: string, entry?: KeywordEntry): KeywordTag {
  const parsed = parseStructuredKeyword(piece).entry
  const text = parsed ? formatKeywordEntry(parsed) : piece.trim()
  return { ...keywordTag(text), key: entry?.hotWord ?? text, hasStar: entry?.source === 'auto', entry }
}

/** The service's own refusal has been shown by the HTTP client. */
async function succeeds(change: Promise<unknown>): Promise<boolean> {
  try {
    await change
    return true
  } catch (error) {
    console.warn('[AIAssistantModal] A change of the keywords was not saved:', error)
    return false
  }
}

/** The keywords as tags, and the ways to change them. A tag appears only once the service has it. */
export function useKeywordEditing({ isEnterprise, isReadOnly, explainReadOnly }: KnowledgeBaseView) {
  const auth = useAuthStore()
  const config = useAiConfigStore()
  const filter = ref<SourceFilter>('all')
  /** Typed, and no tag yet. */
  const draft = ref('')
  /** On their way to the service. */
  const sending = shallowReactive(new Set<string>())
  /** Both, for the next visit. */
  let kept: Draft | undefined
  const removing = shallowReactive(new Set<string>())
  const isDialogOpen = ref(false)
  const hasDialogFailed = ref(false)
  const editedEntry = shallowRef<KeywordEntry>()

  const isAutoView = computed(() => !isEnterprise.value && filter.value === 'auto')
  const personalTags = computed(() =>
    config.keywordEntries.map((entry) => toTag(formatKeywordEntry(entry), entry)),
  )
  const tags = computed(() => {
    const shown = isEnterprise.value
      ? config.enterpriseKeywords.split(',').map((piece) => toTag(piece))
      : personalTags.value.filter(
          ({ key, hasStar }) =>
            !removing.has(keywordKey(key)) && (filter.value === 'all' || hasStar === isAutoView.value),
        )
    return [...new Map(shown.filter(({ text }) => text).map((tag) => [tag.key, tag])).values()]
  })

  async function add(entries: KeywordEntry[]): Promise<boolean> {
    const { duplicateCount } = mergeKeywordEntries(config.keywordEntries, entries)
    const isSaved = await succeeds(config.addKeywords(entries))
    if (isSaved && duplicateCount > 0) toast.info(t('structuredKeywords.duplicatesMerged'))
    return isSaved
  }

  /** Makes tags of what was typed and pasted, all of them or none. What the service didn't take comes back. */
  async function commitDraft(pasted = ''): Promise<void> {
    if (isReadOnly.value || isAutoView.value) return
    const pieces = splitKeywords(draft.value, pasted)
    const [fault] = explainKeywordFaults(pieces)
    if (!fault || !pasted) draft.value = ''
    if (fault) return void toast.warning(fault)
    const entries = pieces.flatMap((piece) => parseStructuredKeyword(piece).entry ?? [])
    if (entries.length === 0) return
    if (mergeKeywordEntries(config.keywordEntries, entries).value.length > PERSONAL_KEYWORDS_MAX_LENGTH) {
      return void toast.warning(t('aiAssistant.keywordsMaxLength', { max: PERSONAL_KEYWORDS_MAX_LENGTH }))
    }
    const owner = auth.identityKey
    const text = pieces.join(',')
    sending.add(text)
    const isSaved = await add(entries)
    if (owner !== auth.identityKey) return
    if (!isSaved) draft.value = [text, draft.value].filter(Boolean).join(',')
    sending.delete(text)
  }

  async function remove(entry?: KeywordEntry): Promise<void> {
    const key = keywordKey(entry?.hotWord ?? '')
    if (!entry || isReadOnly.value || removing.has(key)) return
    removing.add(key)
    await succeeds(config.removeKeyword(entry.hotWord))
    removing.delete(key)
  }

  /** Without an entry, for adding: then the press may itself have sent what was typed, and the dialog waits for it. */
  function openDialog(entry?: KeywordEntry): void {
    if (isReadOnly.value) return explainReadOnly()
    if (entry && config.keywordsSaving) return
    editedEntry.value = entry
    hasDialogFailed.value = false
    isDialogOpen.value = true
  }

  async function saveDialog(entries: KeywordEntry[]): Promise<void> {
    if (isReadOnly.value) return explainReadOnly()
    const [edited, first] = [editedEntry.value, entries[0]]
    hasDialogFailed.value = false
    const isSaved = await (edited && first
      ? succeeds(config.editKeyword(edited.hotWord, first))
      : add(entries))
    hasDialogFailed.value = !isSaved
    if (isSaved) isDialogOpen.value = false
  }

  /** For whoever is signed in now. What others typed stays in their own draft. */
  function resume(): void {
    kept = undefined
    sending.clear()
    isDialogOpen.value = false
    const own = openDraft('assistant-keywords')
    draft.value = own.earlier?.changes.typed?.to ?? ''
    kept = own
  }
  watch(() => auth.identityKey, resume, { flush: 'sync', immediate: true })
  // At once: the page may be left before anything else runs.
  watch(
    () => [...sending, draft.value].filter(Boolean).join(','),
    (to) => kept?.keep(to ? { typed: { from: '', to } } : {}),
    { flush: 'sync' },
  )

  return {
    filter,
    isAutoView,
    tags,
    draft,
    commitDraft,
    remove,
    setLearning: (isOn: boolean) => succeeds(config.setKeywordLearning(isOn)),
    isDialogOpen,
    hasDialogFailed,
    editedEntry,
    openDialog,
    saveDialog,
  }
}

export type KeywordEditing = ReturnType<typeof useKeywordEditing>
