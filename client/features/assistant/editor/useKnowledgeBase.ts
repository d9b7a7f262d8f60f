/*
 * Derives from the account, the settings and the running task which knowledge base is shown and
 * whether it can be changed. The organisation's keywords are always read-only here, and the
 * personal ones are while a task runs on a model that supports the assistant. `choose` switches
 * between them.
 */
import { computed } from 'vue'
import { createLatest } from '@shared/util/latest'
import { useAccountContextStore } from '@/core/account'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { modelSupportsAiAssistant } from '@/realtime/catalogue'
import { useTransRecordStore } from '@/realtime/task'
import type { KnowledgeBase } from '../config/enterpriseKnowledge'
import { useAiConfigStore } from '../config/store'

/** Whose knowledge the editor shows, and whether it may be changed now. */
export function useKnowledgeBase() {
  const account = useAccountContextStore()
  const config = useAiConfigStore()
  const task = useTransRecordStore()
  const choices = createLatest()

  const isEnterprise = computed(
    () => account.isEnterpriseContext && config.selectedKnowledgeBase === 'enterprise',
  )
  const isLocked = computed(
    () => task.taskStatus === 'running' && modelSupportsAiAssistant(task.selectedModel),
  )
  const isReadOnly = computed(() => isEnterprise.value || isLocked.value)

  /** For a press on something that can't be changed: says why. */
  function explainReadOnly(): void {
    if (!isReadOnly.value) return
    // When both reasons hold, the organisation's is given: it would remain after the task has
    // ended.
    const reason = isEnterprise.value ? 'editInOrganizationAdmin' : 'cannotModifyDuringTranslation'
    toast.warning({ message: t(`aiAssistant.${reason}`), grouping: true })
  }

  async function choose(base: KnowledgeBase): Promise<void> {
    console.info('[AIAssistantModal] Knowledge base chosen:', base)
    // A later choice makes this one stale. If the organisation's settings arrive after the user
    // has chosen again, the newer choice stays.
    const isCurrent = choices.begin()
    if (base === 'enterprise') await config.fetchEnterpriseAiConfig()
    if (isCurrent()) config.setKnowledgeBaseType(base)
  }

  return { isEnterprise, isLocked, isReadOnly, explainReadOnly, choose }
}

export type KnowledgeBaseView = ReturnType<typeof useKnowledgeBase>
