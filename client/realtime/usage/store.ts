import { defineStore } from 'pinia'
import { watch } from 'vue'
import { getCreditStatistics } from '@shared/service/usage'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { callService, loadOnReturn, type RequestOptions } from '@/core/http'
import { meetingPort } from '@/core/meeting'
import { createAccountUsage } from './accountUsage'

export const userTimeCreditApi = {
  getUserCreditStatistics: (options?: RequestOptions) => callService(getCreditStatistics, {}, options),
}

export const useUserTimeCreditStore = defineStore('userTimeCredit', () => {
  const auth = useAuthStore()
  const account = useAccountContextStore()
  const getUserId = () => auth.user?.id ?? null
  const getWorkspace = () => (account.isEnterpriseContext ? account.currentEnterpriseAccountId : null)
  const usage = createAccountUsage({
    getUserId,
    getWorkspace,
    fetchStatistics: userTimeCreditApi.getUserCreditStatistics,
  })
  watch(
    getUserId,
    (userId) => {
      if (userId === null) usage.resetState()
    },
    { flush: 'sync' },
  )
  // Each workspace has time of its own, and an answer for another one is dropped.
  watch([() => auth.identityKey, getWorkspace], ([user]) => user && void usage.getUserCreditStatistics())
  // Whoever shows the figures would else wait for them until the next task has ended.
  loadOnReturn(
    // A meeting reads them each minute, and tells of a lost line itself.
    () => usage.loadFailed.value && !meetingPort.isInMeeting(),
    // Auxiliary, since a refusal must not cost a running meeting its sign-in or workspace.
    () => usage.getUserCreditStatistics({ auxiliaryRequest: true }),
  )
  return usage
})
