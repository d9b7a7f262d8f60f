/** What follows on the screen when a task has ended: its record, or its text where that can't be had. */
import { nextTick, type Ref, ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { isSameId, useAccountContextStore } from '@/core/account'
import { useUserConfigStore } from '@/core/deviceSettings'
import { useTextWithoutRecordStore } from '@/core/ending'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import { toast } from '@/kit/toast'
import { nameInText, t } from '@/locales'
import type { SentenceRecord } from '@/realtime/results'
import { type TaskId, useTransRecordStore } from '@/realtime/task'
import { logFailure } from './logFailure'

/** The record's page keeps this mark for as long as the visit lasts. */
const AFTER_TASK = 'translation-end'

type TaskStep = (taskId: TaskId, accountId: TaskId | null) => Promise<void>

/** Back to the workspace that a task ran in, and on to its record, unless the next task begins. */
export function useWayToRecord() {
  const account = useAccountContextStore()
  const task = useTransRecordStore()
  const router = useRouter()
  const params = () => ({ region: getCurrentRegion() })
  const isTaskOn = (): boolean => task.taskStatus !== 'idle'
  const isAtRecord = (): boolean => router.currentRoute.value.query.from === AFTER_TASK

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
    const stopListening = router.afterEach(() => {
      // The page may hold edits, and stay.
      if (isAtRecord()) return
      stopWatching()
      stopListening()
      account.isKept = false
    })
  }

  /** Empty for an organisation that the person may not enter any more. */
  async function findName(accountId: TaskId | null): Promise<string> {
    if (accountId === null) return t('settingsAccount.personalWorkspace')
    await account.fetchAccountContexts().catch(logFailure('loading the workspaces'))
    const found = account.enterpriseContexts.find((one) => isSameId(one.enterpriseAccountId, accountId))
    return found?.enterpriseName ?? ''
  }

  /** Answers whether that is where the person is now. */
  async function enterWorkspace(accountId: TaskId | null): Promise<boolean> {
    // The next task may begin at once.
    await nextTick()
    if (isTaskOn()) return false
    if (isSameId(account.currentEnterpriseAccountId, accountId)) return true
    // Every window follows, and later meetings: so first it is certain that there is something to see.
    const name = await findName(accountId)
    if (!name || isTaskOn()) return false
    const isThere = accountId === null ? account.switchToPersonal() : account.switchToEnterprise(accountId)
    if (!isThere) return false
    toast.info(t('transRecord.recordElsewhere', { name: nameInText(name) }))
    return true
  }

  async function openRecord(taskId: TaskId, accountId: TaskId | null): Promise<void> {
    if (!(await enterWorkspace(accountId)) || !router.hasRoute(RouteName.TRANS_TASK)) return
    giveWayToNextTask()
    await router.push({
      name: RouteName.TRANS_TASK,
      params: params(),
      query: { id: taskId, tab: 'summary', from: AFTER_TASK },
    })
  }

  return { enterWorkspace, openRecord, isAtRecord }
}

/** What follows when the person has ended a task. */
export function useRecordAfterTask(): TaskStep {
  const { enterWorkspace, openRecord, isAtRecord } = useWayToRecord()
  const account = useAccountContextStore()
  const userConfig = useUserConfigStore()
  return async function followTask(taskId, accountId) {
    // The record lies where the task ran, whatever another window has chosen since.
    account.isKept = true
    try {
      if (userConfig.config.global.autoOpenRecordsAfterTask) await openRecord(taskId, accountId)
      else await enterWorkspace(accountId)
    } finally {
      account.isKept = isAtRecord()
    }
  }
}

/** Each sentence above its translations. */
const textOf = ({ source, target, targets }: SentenceRecord): string =>
  [source, ...(targets ? Object.values(targets) : [target])].flatMap((side) => side?.text || []).join('\n')

/**
 * Keeps what was said in a task whose record can't be had. Answers whether the record of the last task can be had,
 * which the service may have to be asked about.
 */
export function keepTextWithoutRecord(): Readonly<Ref<boolean>> {
  const router = useRouter()
  const task = useTransRecordStore()
  const texts = useTextWithoutRecordStore()
  const hasRecord = ref(false)
  let origin = texts.originOfMeeting()

  async function keepText(): Promise<void> {
    const { currentTaskId, sentenceList } = task
    const isKept =
      sentenceList.length > 0 &&
      (await texts.keep(origin, currentTaskId, () => sentenceList.map(textOf).join('\n\n')))
    hasRecord.value = !isKept
    const { name, query } = router.currentRoute.value
    // Calls off the way to the record, or comes back from there.
    if (isKept && (name === RouteName.HOME || query.from === AFTER_TASK))
      void router.replace({ name: RouteName.HOME, params: { region: getCurrentRegion() } })
  }

  // At once: the task forgets its text right after it has ended.
  watch(
    () => task.taskStatus,
    (status, before) => {
      if (before === 'idle') {
        origin = texts.originOfMeeting()
        hasRecord.value = false
        texts.closeIfInRecord(task.currentTaskId)
      }
      if (status === 'idle') void keepText()
    },
    { flush: 'sync' },
  )
  return hasRecord
}
