import { nextTick, watch } from 'vue'
import { useRouter } from 'vue-router'
import { isSameId, useAccountContextStore } from '@/core/account'
import { useUserConfigStore } from '@/core/config'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import { type TaskId, useTransRecordStore } from '@/realtime/task'

/** The record's page keeps this mark for as long as the visit lasts. */
export const AFTER_TASK = 'translation-end'

/** After a task: back to the workspace that it ran in, and on to its record, unless the next task begins. */
export function useEndedTask() {
  const account = useAccountContextStore()
  const task = useTransRecordStore()
  const userConfig = useUserConfigStore()
  const router = useRouter()
  const params = () => ({ region: getCurrentRegion() })
  const isTaskOn = (): boolean => task.taskStatus !== 'idle'

  /**
   * Start can be pressed until the record's page has been fetched, and takes a moment to show in the status. A
   * task that runs is on the screen, so it calls off the way to the record, or comes back from there.
   */
  function giveWayToNextTask(): void {
    const stopWatching = watch(
      isTaskOn,
      (isOn) => isOn && void router.replace({ name: RouteName.HOME, params: params() }),
      { flush: 'sync' },
    )
    const stopListening = router.afterEach((to) => {
      if (to.query.from === AFTER_TASK) return
      stopWatching()
      stopListening()
    })
  }

  return async function followTask(taskId: TaskId, accountId: TaskId | null): Promise<void> {
    if (accountId === null) account.switchToPersonal()
    else account.switchToEnterprise(accountId)
    if (!userConfig.config.global.autoOpenRecordsAfterTask || !router.hasRoute(RouteName.TRANS_TASK)) return
    // A workspace that another window chose during the task takes over now, and has no such record.
    await nextTick()
    if (!isSameId(account.currentEnterpriseAccountId, accountId) || isTaskOn()) return
    giveWayToNextTask()
    await router.push({
      name: RouteName.TRANS_TASK,
      params: params(),
      query: { id: taskId, tab: 'summary', from: AFTER_TASK },
    })
  }
}
