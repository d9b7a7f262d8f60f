/** The current organisation's keywords and context, and what this device has chosen about them. */
import { computed, ref, watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import { useAccountContextStore } from '@/core/account'
import { readLocalText, writeLocalMark } from '@/core/platform'
import { aiConfigApi } from '../api/aiConfigApi'

export type KnowledgeBase = 'personal' | 'enterprise'

export interface EnterpriseAiConfig {
  keywords?: string
  context?: string
}

const BASE_KEY = 'selectedKnowledgeBase'
const ENABLED_KEY = 'enterpriseKnowledgeBaseEnabled'

/**
 * A failed write only costs the memory of the choice. The callers have already set their ref, so
 * it still holds until it is reset.
 */
function remember(key: string, value: string): void {
  if (!writeLocalMark(key, value)) console.warn(`[AiConfig] ${key} could not be stored`)
}

/** `user` names the signed-in account. */
export function createEnterpriseKnowledge(user: () => string | null) {
  const account = useAccountContextStore()
  const selectedKnowledgeBase = ref<KnowledgeBase>('personal')
  const enterpriseEnabled = ref(false)
  const enterpriseKeywords = ref('')
  const enterpriseContext = ref('')
  const enterpriseConfigLoading = ref(false)
  const enterpriseConfigLoaded = ref(false)
  // Set while a stored 'enterprise' waits for the account's workspaces to arrive. An explicit
  // choice or a reset clears it.
  const isChoiceToRestore = ref(false)
  // Counts resets so that the last watcher also runs when the switch stays on but the
  // organisation's data has been dropped.
  const resets = ref(0)
  const fetches = createLatest()
  // The request under way, shared by callers who ask meanwhile, so that they don't send a second
  // one.
  let fetching: Promise<void> | undefined

  const organisation = computed(() => {
    const { enterpriseId, enterpriseAccountId: accountId } = account.currentEnterpriseAccount ?? {}
    if (user() === null || !enterpriseId || !accountId) return undefined
    // User 'u' with account 10 in enterprise 1 gives 'u:10:1', so a change of any of the three
    // counts as another organisation.
    return { enterpriseId, accountId, key: [user(), accountId, enterpriseId].join(':') }
  })
  // The computed above builds a new object each time it runs. A watcher on this string reacts only
  // when the identity really differs.
  const organisationKey = (): string => organisation.value?.key ?? ''

  /** Whatever is being fetched comes too late after this. */
  function settle(config: EnterpriseAiConfig | undefined): void {
    fetches.cancel()
    fetching = undefined
    enterpriseConfigLoading.value = false
    enterpriseKeywords.value = config?.keywords ?? ''
    enterpriseContext.value = config?.context ?? ''
    enterpriseConfigLoaded.value = config !== undefined
  }

  async function load(enterpriseId: string | number, accountId: string | number): Promise<void> {
    const isCurrent = fetches.begin()
    enterpriseConfigLoading.value = true
    // A failure becomes undefined here, so the shared promise doesn't reject and callers may leave
    // it unawaited.
    const config = await aiConfigApi
      .getEnterpriseAiConfig(enterpriseId, accountId)
      .catch((error: unknown) => {
        console.warn("[AiConfig] The organisation's knowledge base was not loaded and can be retried:", error)
        return undefined
      })
    // Whoever cancelled this fetch has already cleared the loading flag, or a newer fetch has set
    // it again. Both must be left alone.
    if (!isCurrent()) return
    const known = { keywords: enterpriseKeywords.value, context: enterpriseContext.value }
    // A failed refresh puts the known texts back. A failed first load settles on undefined, which
    // leaves the loaded flag false and lets the next fetch try again.
    settle(config ?? (enterpriseConfigLoaded.value ? known : undefined))
  }

  /** Administrators change it at any time. Without an answer, what is known stays. */
  function refreshEnterpriseAiConfig(): Promise<void> {
    if (!organisation.value) return Promise.resolve()
    // The assignment happens before load() can settle, because load() awaits first. So settle()
    // clears this promise and is not overwritten by it.
    fetching ??= load(organisation.value.enterpriseId, organisation.value.accountId)
    return fetching
  }

  const fetchEnterpriseAiConfig = (): Promise<void> =>
    enterpriseConfigLoaded.value ? Promise.resolve() : refreshEnterpriseAiConfig()

  function syncEnterpriseConfig(config: EnterpriseAiConfig, enterpriseId: string | number): void {
    // Ids may come as numbers or strings, so 1 and '1' match. An update for an organisation that
    // is no longer current is dropped.
    if (organisation.value && String(organisation.value.enterpriseId) === String(enterpriseId)) settle(config)
  }

  function resetEnterpriseConfig(): void {
    settle(undefined)
    resets.value += 1
  }

  function setKnowledgeBaseType(base: KnowledgeBase): void {
    isChoiceToRestore.value = false
    selectedKnowledgeBase.value = base
    remember(BASE_KEY, base)
  }

  function setEnterpriseEnabled(isOn: boolean): void {
    enterpriseEnabled.value = isOn
    remember(ENABLED_KEY, String(isOn))
  }

  function restoreKnowledgeBasePreference(): void {
    const enabled = readLocalText(ENABLED_KEY)
    // Without a stored value the switch keeps its present state.
    if (enabled !== null) enterpriseEnabled.value = enabled === 'true'
    const base = readLocalText(BASE_KEY)
    if (base === 'personal') selectedKnowledgeBase.value = base
    isChoiceToRestore.value = base === 'enterprise'
  }

  function reset(): void {
    // The refs are set directly and not through the setters, so the stored preferences survive for
    // the next sign-in.
    isChoiceToRestore.value = false
    selectedKnowledgeBase.value = 'personal'
    enterpriseEnabled.value = false
    resetEnterpriseConfig()
  }

  // Right after a sign-in nobody knows yet whether the user has an organisation.
  watch(
    () => isChoiceToRestore.value && account.contexts.length > 0,
    (isDue) => {
      if (!isDue) return
      // Without an organisation this also overwrites the stored 'enterprise' with 'personal'.
      setKnowledgeBaseType(account.hasEnterpriseAccount ? 'enterprise' : 'personal')
      void fetchEnterpriseAiConfig()
    },
  )
  // Synchronous, so that nothing can read the former organisation's texts together with the new
  // identity.
  watch(organisationKey, resetEnterpriseConfig, { flush: 'sync' })
  // Turning the switch on and resetting within the same tick lead to one run.
  watch([enterpriseEnabled, resets], ([isOn]) => isOn && void fetchEnterpriseAiConfig())

  return {
    reset,
    exposed: {
      selectedKnowledgeBase,
      enterpriseEnabled,
      enterpriseKeywords,
      enterpriseContext,
      enterpriseConfigLoading,
      enterpriseConfigLoaded,
      fetchEnterpriseAiConfig,
      refreshEnterpriseAiConfig,
      syncEnterpriseConfig,
      resetEnterpriseConfig,
      setKnowledgeBaseType,
      setEnterpriseEnabled,
      restoreKnowledgeBasePreference,
    },
  }
}
