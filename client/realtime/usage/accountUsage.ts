/**
 * How much interpretation time the signed-in user has used in the current workspace. Several screens
 * ask at nearly the same moment, and user or workspace may change meanwhile: the newest request wins,
 * and everybody who waits gets its outcome.
 */
import { ref, shallowRef } from 'vue'
import type { CreditStatistics } from '@shared/service/usage'
import type { RequestOptions } from '@/core/http'

type Id = string | number

export type { CreditStatistics }

export interface AccountUsageOptions {
  /** The signed-in user, or null. */
  getUserId(): Id | null
  /** The organisation account that the client acts in, or null for the personal workspace. */
  getWorkspace(): Id | null
  fetchStatistics(options: RequestOptions): Promise<CreditStatistics>
}

const INITIAL: CreditStatistics = { totalUsedTime: 0 }

export function createAccountUsage({ getUserId, getWorkspace, fetchStatistics }: AccountUsageOptions) {
  const creditStatistics = shallowRef(INITIAL)
  /** A record for the current user and workspace has been applied. */
  const isInitialized = ref(false)
  const isLoading = ref(false)
  const loadFailed = ref(false)
  let newest: Promise<boolean> = Promise.resolve(false)
  /** Number of the newest request. */
  let latest = 0
  let resets = 0
  let appliedIdentity: string | null = null

  async function load(request: number, options: RequestOptions): Promise<boolean> {
    const workspace = getWorkspace()
    const userId = getUserId()
    const identity = `${userId}:${workspace}`
    const isNewest = (): boolean => request === latest
    loadFailed.value = false
    if (identity !== appliedIdentity) isInitialized.value = false
    isLoading.value = true
    try {
      const answer = await fetchStatistics({ ...options, accountContextSnapshot: workspace })
      const isSameUser = userId === null || userId === getUserId()
      if (!isNewest() || !isSameUser || workspace !== getWorkspace()) return false
      creditStatistics.value = answer
      appliedIdentity = identity
      isInitialized.value = true
      return true
    } catch (error) {
      if (isNewest()) loadFailed.value = true
      console.error('[UserTimeCredit] statistics could not be loaded', error)
      return false
    } finally {
      if (isNewest()) isLoading.value = false
    }
  }

  /** Never fails. True when a record was applied and nobody signed out meanwhile. */
  async function getUserCreditStatistics(options: RequestOptions = {}): Promise<boolean> {
    const resetsBefore = resets
    latest++
    newest = load(latest, options)
    let awaited: Promise<boolean>
    let outcome: boolean
    do {
      awaited = newest
      outcome = await awaited
    } while (awaited !== newest)
    return outcome && resets === resetsBefore
  }

  function resetState(): void {
    latest++
    resets++
    newest = Promise.resolve(false)
    appliedIdentity = null
    isInitialized.value = false
    isLoading.value = false
    loadFailed.value = false
    creditStatistics.value = INITIAL
  }

  return { creditStatistics, isInitialized, isLoading, loadFailed, getUserCreditStatistics, resetState }
}
