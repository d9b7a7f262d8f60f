import { watch } from 'vue'
import { useRouter } from 'vue-router'
import { useKeptTextStore } from '@/core/keptText'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import type { SentenceRecord } from '@/realtime/results'
import { useTransRecordStore } from '@/realtime/task'
import { AFTER_TASK } from './useEndedTask'

/** Each sentence above its translations. */
const textOf = ({ source, target, targets }: SentenceRecord): string =>
  [source, ...(targets ? Object.values(targets) : [target])].flatMap((side) => side?.text || []).join('\n')

/** Keeps what was said in a task whose record can't be had. */
export function useTaskText(): void {
  const router = useRouter()
  const task = useTransRecordStore()
  const texts = useKeptTextStore()
  let origin = texts.originOfMeeting()

  async function keepText(): Promise<void> {
    const { currentTaskId, sentenceList } = task
    if (sentenceList.length === 0) return
    const isKept = await texts.keep(origin, currentTaskId, () => sentenceList.map(textOf).join('\n\n'))
    const { name, query } = router.currentRoute.value
    // Calls off the way to the record, or comes back from there.
    if (isKept && (name === RouteName.HOME || query.from === AFTER_TASK))
      void router.replace({ name: RouteName.HOME, params: { region: getCurrentRegion() } })
  }

  // At once: the task forgets its text right after it has ended.
  watch(
    () => task.taskStatus,
    (status, before) => {
      if (before === 'idle') origin = texts.originOfMeeting()
      if (status === 'idle') void keepText()
    },
    { flush: 'sync' },
  )
}
