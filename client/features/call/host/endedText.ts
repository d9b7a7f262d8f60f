/** What becomes of the text when a call has ended. Usually there is a record, which is opened; else the text is kept. */
import { shallowRef } from 'vue'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { isSameId } from '@/core/account'
import { endsWithSignOut } from '@/core/endMeetings'
import { useKeptTextStore } from '@/core/keptText'
import { readTabText, writeTabMark } from '@/core/platform'
import { toPlainText } from '../runtime/plainText'
import { CALL_PHASES } from './phases'
import type { HostState } from './state'

/**
 * The latest call, and the workspace in which it began and which has its record. A host who returns to the call,
 * maybe after a reload, may have left that workspace.
 */
const ORIGIN_KEY = 'rovuze_call_origin'

export function createEndedText(host: HostState) {
  const { runtime, workspace } = host
  const texts = useKeptTextStore()
  const recordToOpen = shallowRef<number | null>(null)
  let origin = texts.originOfMeeting()

  /** Answers whether that was needed. */
  async function keepText(): Promise<boolean> {
    const { lines, taskId } = runtime
    const guestName = host.guestName.value
    return lines.length > 0 && texts.keep(origin, taskId, () => toPlainText(lines, guestName))
  }

  async function findRecord(isCurrent: IsCurrent): Promise<void> {
    const { taskId } = runtime
    const isLeaving = endsWithSignOut()
    const isKept = await keepText()
    if (!isCurrent() || isKept || isLeaving || !isSameId(workspace.value, origin.accountId)) return
    recordToOpen.value = taskId
  }

  host.during(CALL_PHASES, () => {
    const callCode = host.session.value?.callCode ?? ''
    const [knownCode, accountId] = readTabText(ORIGIN_KEY)?.split('/') ?? []
    origin = texts.originOfMeeting()
    if (knownCode === callCode) origin.accountId = accountId || null
    else writeTabMark(ORIGIN_KEY, `${callCode}/${origin.accountId ?? ''}`)
  })
  host.during(['ended'], () => {
    const visit = createLatest()
    void findRecord(visit.hold())
    return () => {
      visit.cancel()
      recordToOpen.value = null
    }
  })

  return { keepText, recordToOpen }
}

export type EndedText = ReturnType<typeof createEndedText>
