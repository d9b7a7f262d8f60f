/** The first steps of a new organisation, and the service's record of which are done. */
import type { EnterpriseAccountId } from '@/core/account'
import { callService } from '@/core/http'
import type { EnterpriseSetupTask } from '@/kit'
import { acknowledgeSetupTask, getSetupProgress } from '@shared/service/organisation'
import type { OrganizationTab } from '../page/tabs'

/**
 * The order counts: finished steps are listed in it whatever order the service answers in, and the
 * length tells when all are done.
 */
export const SETUP_TASKS: readonly EnterpriseSetupTask[] = [
  'inviteAndSubscribe',
  'switchWorkspace',
  'setupKnowledgeBase',
  'firstTask',
  'viewUsage',
]

/** Where a step is done, if in a tab. */
export const SETUP_TASK_TABS: Partial<Record<EnterpriseSetupTask, OrganizationTab>> = {
  inviteAndSubscribe: 'members',
  setupKnowledgeBase: 'knowledgeBase',
  viewUsage: 'costTable',
}

/**
 * Filtering the known steps, not the answer, drops unknown names and duplicates: ['viewUsage',
 * 'new', 'firstTask'] becomes ['firstTask', 'viewUsage'].
 */
function knownTasks({ completedTasks }: { completedTasks?: unknown[] }): EnterpriseSetupTask[] {
  // An empty list is a valid answer, but a missing one rejects the call, so it is not read as
  // "nothing done yet".
  if (!completedTasks) throw new Error('Invalid enterprise setup progress')
  return SETUP_TASKS.filter((task) => completedTasks.includes(task))
}

const quietlyIn = (accountId: EnterpriseAccountId) => ({
  accountContextSnapshot: accountId,
  auxiliaryRequest: true,
  showError: false,
})

export const enterpriseSetupProgressApi = {
  get: (accountId: EnterpriseAccountId, signal: AbortSignal) =>
    callService(getSetupProgress, {}, { ...quietlyIn(accountId), signal }).then(knownTasks),
  // Takes no abort signal, unlike the read: a report already sent runs on after a change of
  // account.
  acknowledge: (accountId: EnterpriseAccountId, task: EnterpriseSetupTask) =>
    callService(acknowledgeSetupTask, { path: { task } }, quietlyIn(accountId)).then(knownTasks),
}
