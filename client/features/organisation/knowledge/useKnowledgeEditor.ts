import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { type KeywordEntry, mergeKeywordEntries, useAiConfigStore } from '@/features/assistant'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { createLatest } from '@shared/util/latest'
import { enterpriseApi, type EnterpriseId } from '../enterpriseApi'
import { isAdministrator } from '../membership/membership'
import type { LoadState } from '../widgets/loadState'
import { KEYWORD_DELIMITERS, keywordTags, storeTags } from './keywordList'

interface Knowledge {
  keywords: string
  context: string
}

/** What was changed and not saved when its user went elsewhere, by user and organisation. */
const drafts = new Map<string, Partial<Knowledge>>()

/** An organisation's keywords and context: as they are being edited, and as the service has them. */
export function useKnowledgeEditor(enterpriseId: () => EnterpriseId | null) {
  const account = useAccountContextStore()
  const auth = useAuthStore()
  const assistant = useAiConfigStore()
  const state = ref<LoadState>('loading')
  const keywords = ref('')
  const context = ref('')
  /** Not a tag yet. */
  const typed = ref('')
  const saved = shallowRef<Knowledge>({ keywords: '', context: '' })
  const isSaving = ref(false)
  const latest = createLatest()

  const tags = computed(() => keywordTags(keywords.value))
  /** Saving writes both fields, so an edit on top of a failed load would erase what is stored. */
  const mayEdit = computed(
    () => state.value === 'ready' && enterpriseId() !== null && isAdministrator(account.currentContext?.role),
  )
  const isChanged = computed(
    () => keywords.value !== saved.value.keywords || context.value !== saved.value.context,
  )

  function show(config: Knowledge, draft?: Partial<Knowledge>): void {
    saved.value = config
    keywords.value = draft?.keywords ?? config.keywords
    context.value = draft?.context ?? config.context
    typed.value = ''
  }

  let draftKey = ''
  function keepDraft(): void {
    if (state.value !== 'ready') return
    // Field by field: what others save meanwhile in the other one stands.
    drafts.set(draftKey, {
      ...(keywords.value !== saved.value.keywords && { keywords: keywords.value }),
      ...(context.value !== saved.value.context && { context: context.value }),
    })
  }

  async function load(): Promise<void> {
    const isCurrent = latest.begin()
    const id = enterpriseId()
    keepDraft()
    draftKey = `${auth.user?.id}:${id}`
    show({ keywords: '', context: '' })
    isSaving.value = false
    state.value = id === null ? 'ready' : 'loading'
    if (id === null) return
    try {
      const config = await enterpriseApi.getAiConfig(id)
      if (!isCurrent()) return
      show(config, drafts.get(draftKey))
      assistant.syncEnterpriseConfig(config, id)
      state.value = 'ready'
    } catch (error) {
      console.error('加载企业AI配置失败:', error)
      if (isCurrent()) state.value = 'error'
    }
  }

  async function save(): Promise<void> {
    const id = enterpriseId()
    if (!mayEdit.value || id === null) return void toast.warning(t('organization.noAdminPermission'))
    takeTyped()
    const isCurrent = latest.hold()
    // The fields stay open meanwhile, and what is typed then has not been saved.
    const sent = { keywords: keywords.value, context: context.value }
    isSaving.value = true
    try {
      await enterpriseApi.saveAiConfig(id, sent)
      assistant.syncEnterpriseConfig(sent, id)
      toast.success(t('knowledgeBase.saveSuccess'))
      if (isCurrent()) saved.value = sent
    } catch (error) {
      console.error('保存企业AI配置失败:', error)
    } finally {
      if (isCurrent()) isSaving.value = false
    }
  }

  function setTags(list: readonly string[]): void {
    const stored = storeTags(list)
    for (const warning of new Set(stored.warnings)) toast.warning(warning)
    keywords.value = stored.keywords
  }

  function takeTyped(): void {
    if (typed.value.trim()) setTags([...tags.value, ...typed.value.split(KEYWORD_DELIMITERS)])
    typed.value = ''
  }

  function addEntries(entries: readonly KeywordEntry[]): void {
    if (!mayEdit.value) return void toast.warning(t('organization.noAdminPermission'))
    const { value, duplicateCount } = mergeKeywordEntries(keywords.value, entries)
    keywords.value = value
    if (duplicateCount > 0) toast.success(t('structuredKeywords.duplicatesMerged'))
  }

  // After the field has shown the comma: else it would keep the text that it never saw change.
  watch(typed, (text) => KEYWORD_DELIMITERS.test(text) && takeTyped(), { flush: 'post' })
  watch(enterpriseId, load, { immediate: true })
  onScopeDispose(() => {
    latest.cancel()
    keepDraft()
  })

  return {
    state,
    keywords,
    context,
    typed,
    tags,
    mayEdit,
    isChanged,
    isSaving,
    load,
    save,
    takeTyped,
    addEntries,
    removeTag: (index: number): void => setTags(tags.value.filter((_tag, at) => at !== index)),
  }
}
