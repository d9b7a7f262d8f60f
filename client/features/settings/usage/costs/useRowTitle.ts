/*
 * Gives a usage row its title as a computed text. A record that brings title fields is answered
 * from them alone. For another one, an observer set up on mount waits until the row comes near the
 * visible part of its scroll area, then looks the title up by task id, through an injected getter
 * in the personal workspace if there is one, else from the service. The result lands in
 * `lookedUp`, which the computed title reads.
 */
import { computed, inject, onMounted, onScopeDispose, type Ref, ref } from 'vue'
import type { UsageRecord } from '@shared/service/usage'
import { transTaskApi } from '@/features/records'
import { t } from '@/locales'
import { titleOf } from '../data/titleCache'
import { useUsageAccount } from '../data/useUsageAccount'
import { USAGE_TITLES_KEY } from '../data/useUsageDataPrefetch'
import { scrollAreaOf } from './scrollArea'

const LOOK_AHEAD = '100px'

/**
 * One field is enough, even if it is empty: the record has then spoken, and no request is made.
 */
const bringsTitle = ({ taskName, taskUseCustomName }: UsageRecord): boolean =>
  taskName !== undefined || taskUseCustomName !== undefined

/** Empty for a task without a title. One that the record doesn't bring is asked for once, near the view. */
export function useRowTitle(record: () => UsageRecord, row: Readonly<Ref<HTMLElement | null>>) {
  const account = useUsageAccount()
  const getCached = account.isPersonal.value ? inject(USAGE_TITLES_KEY, undefined) : undefined
  const options = account.options()
  const lookedUp = ref('')
  let observer: IntersectionObserver | undefined

  async function lookUp(taskId: number): Promise<void> {
    // Disconnects before asking, so that scrolling the row in and out doesn't ask again, not even
    // after a failure.
    observer?.disconnect()
    try {
      const title = getCached
        ? getCached(taskId)
        : transTaskApi.getTaskTitleStatus(taskId, options).then(titleOf)
      lookedUp.value = (await title) ?? ''
    } catch (error) {
      console.debug('A usage record keeps its time as its title:', error)
    }
  }

  onMounted(() => {
    const { taskDeleted, transTaskId } = record()
    if (bringsTitle(record()) || taskDeleted || !transTaskId || !row.value) return
    observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && lookUp(Number(transTaskId)),
      { root: scrollAreaOf(row.value), rootMargin: LOOK_AHEAD },
    )
    observer.observe(row.value)
  })
  onScopeDispose(() => observer?.disconnect())

  return computed(() => {
    const { taskDeleted, taskName, taskUseCustomName } = record()
    if (taskDeleted) return t('settingsUsage.deletedMeeting')
    // A name counts just when it is marked as custom; otherwise the title is empty.
    return bringsTitle(record()) ? (taskUseCustomName && taskName) || '' : lookedUp.value
  })
}
