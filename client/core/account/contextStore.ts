/*
 * Keeps the chosen workspace, the list of workspaces and the values derived from them. A user's
 * switch runs through `switchTo`, which may refuse, and then `select`; a load runs through
 * `fetchAccountContexts` into `adopt`, which weighs the held choice against the new list. `reset`
 * returns to the personal space and raises `account`, by which loads still under way are turned
 * away. The persistence options save four of the refs.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { meetingPort } from '../meeting'
import { createAccountErrors } from './accountErrors'
import { isSameId, restoreWorkspace, selectContext } from './workspace'
import type { AccountContext, AccountContextsResponse, ContextType, EnterpriseAccountId } from './types'
import { UserApi } from './userApi'

export interface SwitchOptions {
  /** Doesn't ask the blocker. */
  force?: boolean
}

type LoadOptions = Parameters<typeof UserApi.getAccountContexts>[0]

/**
 * The workspace that the client acts in: the personal space or an organisation. The choice is local to
 * this profile; the service learns it from each request.
 */
export const useAccountContextStore = defineStore(
  'accountContext',
  () => {
    const currentContextType = ref<ContextType>('personal')
    const currentEnterpriseAccountId = ref<EnterpriseAccountId | null>(null)
    const contexts = ref<AccountContext[]>([])
    const hasEnterpriseAccount = ref(false)
    /** This window still needs its workspace. What another one chooses meanwhile applies here afterwards. */
    const isKept = ref(false)

    const isEnterpriseContext = computed(() => currentContextType.value === 'enterprise')
    // Goes by the `current` mark in the list and not by the held id, so the list has to be
    // rewritten with each choice.
    const currentContext = computed(() => contexts.value.find(({ current }) => current) ?? null)
    const personalContext = computed(
      () => contexts.value.find(({ contextType }) => contextType === 'personal') ?? null,
    )
    const enterpriseContexts = computed(() =>
      contexts.value.filter(({ contextType }) => contextType === 'enterprise'),
    )
    const currentEnterpriseAccount = computed(() => {
      const id = isEnterpriseContext.value ? currentEnterpriseAccountId.value : null
      return enterpriseContexts.value.find((context) => isSameId(context.enterpriseAccountId, id)) ?? null
    })

    let refuses: () => boolean = () => false
    /** Raised with every new account, so that answers for the one before change nothing. */
    let account = 0
    let lastRequest = 0
    let lastAdopted = 0

    // A null id stands for the personal space. Type, id and list are set together, as the computed
    // values read all three.
    function select(id: EnterpriseAccountId | null, list: AccountContext[] = contexts.value): void {
      currentContextType.value = id === null ? 'personal' : 'enterprise'
      currentEnterpriseAccountId.value = id
      contexts.value = selectContext(list, id)
    }

    function switchTo(id: EnterpriseAccountId | null, { force }: SwitchOptions): boolean {
      const held = isEnterpriseContext.value ? currentEnterpriseAccountId.value : null
      // The blocker comes last because it tells the user why it refuses: it must not speak up when
      // the workspace stays the same or the switch is forced.
      if (!isSameId(id, held) && !force && refuses()) return false
      select(id)
      return true
    }

    /** The workspace held here stays for as long as the service lists it. */
    function adopt(answer: AccountContextsResponse): void {
      const list = answer.contexts
      const held = isEnterpriseContext.value ? currentEnterpriseAccountId.value : null
      const isListed =
        held !== null && list.some(({ enterpriseAccountId }) => isSameId(enterpriseAccountId, held))
      hasEnterpriseAccount.value = answer.hasEnterpriseAccount === true
      // With 7 held and 7 in the list, 7 stays even if the service names another workspace. The
      // personal space stays likewise. Only a held organisation that is gone from the list gives
      // way to the service's choice.
      if (held === null || isListed) return select(held, list)
      currentContextType.value = answer.currentContextType
      currentEnterpriseAccountId.value = answer.currentEnterpriseAccountId ?? null
      contexts.value = list
    }

    async function loadContexts(options?: LoadOptions): Promise<AccountContextsResponse> {
      try {
        const answer = await UserApi.getAccountContexts(options)
        // Thrown inside the `try`, so a malformed answer is logged and rejected like a failed
        // call, and the list held so far survives.
        if (!Array.isArray(answer?.contexts)) throw new Error('account_contexts_missing')
        return answer
      } catch (error) {
        console.error('[AccountContext] the workspaces could not be loaded', error)
        throw error
      }
    }

    async function fetchAccountContexts(options?: LoadOptions): Promise<AccountContextsResponse> {
      const askedFor = account
      lastRequest += 1
      const request = lastRequest
      const answer = await loadContexts(options)
      // Compared after the wait, since `reset` may have run meanwhile. Rejecting also keeps the
      // caller from using another account's list.
      if (askedFor !== account) throw new Error('identity_changed')
      // Answers may overtake each other. If request 2 is adopted first, request 1 fails the test 1
      // > 2 and only its caller sees it. A failed request 2 leaves `lastAdopted` alone, so request
      // 1 still counts.
      if (request > lastAdopted) {
        lastAdopted = request
        adopt(answer)
      }
      return answer
    }

    function reset(): void {
      account += 1
      hasEnterpriseAccount.value = false
      select(null, [])
    }

    return {
      currentContextType,
      currentEnterpriseAccountId,
      contexts,
      hasEnterpriseAccount,
      isKept,
      isEnterpriseContext,
      currentContext,
      personalContext,
      enterpriseContexts,
      currentEnterpriseAccount,
      fetchAccountContexts,
      switchToPersonal: (options: SwitchOptions = {}): boolean => switchTo(null, options),
      switchToEnterprise: (id: EnterpriseAccountId, options: SwitchOptions = {}): boolean =>
        switchTo(id, options),
      /** Installs the one predicate that may refuse a switch; it tells the user why. */
      registerSwitchBlocker: (predicate: () => boolean): void => {
        // A later registration replaces the earlier one; until the first, no switch is refused.
        refuses = predicate
      },
      reset,
      ...createAccountErrors({ leaveOrganisation: () => select(null), reload: fetchAccountContexts }),
    }
  },
  {
    persist: {
      pick: ['currentContextType', 'currentEnterpriseAccountId', 'contexts', 'hasEnterpriseAccount'],
      restore: restoreWorkspace,
      isHeld: ({ isKept }) => isKept || meetingPort.isInMeeting(),
      choices: ['switchToPersonal', 'switchToEnterprise'],
    },
  },
)
