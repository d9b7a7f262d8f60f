import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { useAccountContextStore } from '@/core/account'
import { type Change, type Draft, openDraft } from '@/core/drafts'
import {
  ENTERPRISE_KEYWORDS_MAX_LENGTH,
  type KeywordEntry,
  mergeKeywordEntries,
  splitKeywords,
  useAiConfigStore,
} from '@/features/assistant'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { createLatest } from '@shared/util/latest'
import { enterpriseApi, type EnterpriseId } from '../enterpriseApi'
import { isAdministrator } from '../membership/membership'
import type { LoadState } from '../widgets/loadState'
import { keywordTags, storeTags } from './keywordList'
import { type EditedKnowledge, type Knowledge, mergeKnowledge, type MergedKnowledge } from './merging'

const NOTHING: Knowledge = { keywords: '', context: '' }

/** Why this can't be saved as it is. */
function refusal({ mine, newerContext }: MergedKnowledge): string | null {
  if (newerContext !== null) return t('drafts.changedMeanwhile')
  return mine.keywords.length > ENTERPRISE_KEYWORDS_MAX_LENGTH
    ? t('aiAssistant.keywordsMaxLength', { max: ENTERPRISE_KEYWORDS_MAX_LENGTH })
    : null
}

/** An organisation's keywords and context: as they are being edited, and as the service has them. */
export function useKnowledgeEditor(enterpriseId: () => EnterpriseId | null) {
  const account = useAccountContextStore()
  const assistant = useAiConfigStore()
  const state = ref<LoadState>('loading')
  const keywords = ref('')
  const context = ref('')
  /** Not a tag yet. */
  const typed = ref('')
  /** What the edits began from. */
  const seen = shallowRef(NOTHING)
  /** What somebody else has written since into a context that is being edited here too. */
  const newerContext = ref<string | null>(null)
  /** When the changes were made that an earlier visit left unsaved; null once they are settled. */
  const resumedFrom = ref<number | null>(null)
  const isSaving = ref(false)
  const latest = createLatest()
  let draft: Draft | undefined

  const tags = computed(() => keywordTags(keywords.value))
  /** An edit on top of a failed load would erase what is stored. */
  const mayEdit = computed(
    () => state.value === 'ready' && enterpriseId() !== null && isAdministrator(account.currentContext?.role),
  )
  const isChanged = computed(
    () => keywords.value !== seen.value.keywords || context.value !== seen.value.context,
  )

  const edited = (): EditedKnowledge => ({
    saw: seen.value,
    mine: { keywords: keywords.value, context: context.value },
  })

  function show({ saw, mine, newerContext: newer }: MergedKnowledge): void {
    keywords.value = mine.keywords
    context.value = mine.context
    newerContext.value = newer
    seen.value = saw
  }

  function showStored(config: Knowledge): void {
    show({ saw: config, mine: config, newerContext: null })
    typed.value = ''
    resumedFrom.value = null
  }

  function decideContext(choice: 'own' | 'newer'): void {
    if (newerContext.value === null) return
    if (choice === 'newer') context.value = newerContext.value
    seen.value = { ...seen.value, context: newerContext.value }
    newerContext.value = null
  }

  function keepDraft(): void {
    if (state.value !== 'ready') return
    const now = { keywords: keywords.value, context: context.value }
    const changes: Record<string, Change> = typed.value ? { typed: { from: '', to: typed.value } } : {}
    for (const field of ['keywords', 'context'] as const) {
      if (now[field] !== seen.value[field]) changes[field] = { from: seen.value[field], to: now[field] }
    }
    draft?.keep(changes)
  }

  function resume(newest: Knowledge): void {
    const earlier = isAdministrator(account.currentContext?.role) ? draft?.earlier : null
    if (!earlier) return
    const pick = (end: keyof Change): Knowledge => ({
      keywords: earlier.changes.keywords?.[end] ?? newest.keywords,
      context: earlier.changes.context?.[end] ?? newest.context,
    })
    show(mergeKnowledge({ saw: pick('from'), mine: pick('to') }, newest))
    typed.value = earlier.changes.typed?.to ?? ''
    if (isChanged.value || typed.value) resumedFrom.value = earlier.changedAt
    else draft?.clear()
  }

  async function load(): Promise<void> {
    const isCurrent = latest.begin()
    const id = enterpriseId()
    state.value = 'loading'
    showStored(NOTHING)
    isSaving.value = false
    draft = id === null ? undefined : openDraft(`knowledge:${id}`)
    if (id === null) return void (state.value = 'ready')
    try {
      const config = await enterpriseApi.getAiConfig(id)
      if (!isCurrent()) return
      showStored(config)
      resume(config)
      assistant.syncEnterpriseConfig(config, id)
      state.value = 'ready'
    } catch (error) {
      console.error('加载企业AI配置失败:', error)
      if (isCurrent()) state.value = 'error'
    }
  }

  /** Others may have saved since, and the service takes both fields whole. */
  async function send(id: EnterpriseId): Promise<void> {
    const [before, kept] = [edited(), draft]
    // Also once the page has been left: the fields still hold what was typed last.
    const isSameEdit = (): boolean => draft === kept
    const newest = await enterpriseApi.getAiConfig(id)
    const merged = mergeKnowledge(isSameEdit() ? edited() : before, newest)
    if (isSameEdit()) show(merged)
    const reason = refusal(merged)
    if (reason) return void toast.warning(reason)
    // The fields stay open meanwhile, and what is typed then has not been saved.
    await enterpriseApi.saveAiConfig(id, merged.mine)
    assistant.syncEnterpriseConfig(merged.mine, id)
    toast.success(t('knowledgeBase.saveSuccess'))
    if (!isSameEdit()) return kept?.clear()
    seen.value = merged.mine
    resumedFrom.value = null
    // Nothing watches the fields of a page that has been left.
    keepDraft()
  }

  async function save(): Promise<void> {
    const id = enterpriseId()
    if (!mayEdit.value || id === null) return void toast.warning(t('organization.noAdminPermission'))
    takeTyped()
    const isCurrent = latest.hold()
    isSaving.value = true
    try {
      await send(id)
    } catch (error) {
      console.error('保存企业AI配置失败:', error)
    } finally {
      if (isCurrent()) isSaving.value = false
    }
  }

  const discard = (): void => showStored({ ...seen.value, context: newerContext.value ?? seen.value.context })

  function setTags(list: readonly string[]): void {
    const stored = storeTags(list)
    for (const warning of stored.warnings) toast.warning(warning)
    keywords.value = stored.keywords
  }

  function takeTyped(pasted = ''): void {
    const added = splitKeywords(typed.value, pasted)
    if (added.length > 0) setTags([...tags.value, ...added])
    typed.value = ''
  }

  function addEntries(entries: readonly KeywordEntry[]): void {
    if (!mayEdit.value) return void toast.warning(t('organization.noAdminPermission'))
    const { value, duplicateCount } = mergeKeywordEntries(keywords.value, entries)
    keywords.value = value
    if (duplicateCount > 0) toast.success(t('structuredKeywords.duplicatesMerged'))
  }

  // At once: the page may be left before anything else runs.
  watch([keywords, context, typed, seen], keepDraft, { flush: 'sync' })
  watch(enterpriseId, load, { immediate: true })
  onScopeDispose(latest.cancel)

  return {
    state,
    keywords,
    context,
    typed,
    tags,
    mayEdit,
    isChanged,
    isSaving,
    newerContext,
    resumedFrom,
    load,
    save,
    discard,
    decideContext,
    takeTyped,
    addEntries,
    removeTag: (index: number): void => setTags(tags.value.filter((_tag, at) => at !== index)),
  }
}
