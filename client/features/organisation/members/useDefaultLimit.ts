/*
 * Loads an enterprise's usual monthly limit at once and again whenever the enterprise changes.
 * Only the latest request may set `hours`. After a failure other than a refusal, `mayComeLater`
 * lets loadOnReturn() try again; a refusal is final until the next load.
 */
import { onScopeDispose, ref, watch } from 'vue'
import { USAGE_LIMIT_HOURS } from '@shared/service/organisation'
import { createLatest } from '@shared/util/latest'
import { loadOnReturn, outcomeOf } from '@/core/http'
import { enterpriseApi, type EnterpriseId } from '../enterpriseApi'

export const fetchDefaultLimit = async (): Promise<number> =>
  (await enterpriseApi.getUsageLimit())?.memberMonthlyUsageLimit ?? USAGE_LIMIT_HOURS.usual

/** The hours that a member without a limit of their own may use; null while they aren't known. */
export function useDefaultLimit(enterpriseId: () => EnterpriseId | null) {
  const hours = ref<number | null>(null)
  const mayComeLater = ref(false)
  const latest = createLatest()

  async function load(): Promise<void> {
    // Before the check for null, so that an answer for the previous enterprise is dropped even
    // when there is no new one.
    const isCurrent = latest.begin()
    mayComeLater.value = false
    if (enterpriseId() === null) return
    try {
      const answer = await fetchDefaultLimit()
      if (isCurrent()) hours.value = answer
    } catch (error) {
      if (!isCurrent()) return
      console.error('Failed to fetch usage limit:', error)
      hours.value = null
      mayComeLater.value = outcomeOf(error) !== 'refused'
    }
  }

  watch(
    enterpriseId,
    () => {
      hours.value = null
      void load()
    },
    { immediate: true },
  )
  loadOnReturn(() => mayComeLater.value, load)
  onScopeDispose(latest.cancel)
  return { hours, load }
}
