/**
 * What becomes of the text when a call has ended. Usually the record is opened. Where it can't be, the text stays on
 * the screen for the person whose call it was, and for nobody else.
 */
import { ref, shallowRef, watch } from 'vue'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { withinTime } from '@shared/util/time'
import { isSameId, useAuthStore } from '@/core/account'
import { endsWithSignOut } from '@/core/endMeetings'
import { createKeptText } from '@/core/keptText'
import { readTabText, writeTabMark } from '@/core/platform'
import { ANSWER_LIMIT_MS } from '../api/callLinkApi'
import { logFailure } from '../api/failures'
import { toPlainText } from '../runtime/plainText'
import { markOver } from '../runtime/state'
import { CALL_PHASES, ENDED_PHASES } from './phases'
import type { HostState } from './state'

/**
 * The latest call, and the workspace in which it began and which has its record. A host who returns to the call,
 * maybe after a reload, may have left that workspace.
 */
const ORIGIN_KEY = 'rovuze_call_origin'

export function createEndedText(host: HostState) {
  const { runtime, workspace } = host
  const auth = useAuthStore()
  const text = createKeptText()
  const recordToOpen = shallowRef<number | null>(null)
  /** Until it is known whether the text is the only copy. */
  const isFindingRecord = ref(false)

  const hasOwnText = (): boolean => runtime.lines.length > 0 && text.isOwn() && !auth.isSigningOut

  async function findRecord(isCurrent: IsCurrent): Promise<void> {
    const { lines, taskId } = runtime
    const isLeaving = endsWithSignOut()
    const call = hasOwnText() ? { taskId, text: () => toPlainText(lines, host.guestName.value) } : null
    isFindingRecord.value = call !== null && text.accountId() !== null
    try {
      await withinTime(ANSWER_LIMIT_MS, text.end(call))
    } catch (error) {
      logFailure('The workspaces could not be loaded', error)
    }
    if (!isCurrent()) return
    if (!isLeaving && !text.kept.value && isSameId(workspace.value, text.accountId()))
      recordToOpen.value = taskId
    isFindingRecord.value = false
  }

  host.during(CALL_PHASES, () => {
    const callCode = host.session.value?.callCode ?? ''
    const [knownCode, accountId] = readTabText(ORIGIN_KEY)?.split('/') ?? []
    if (knownCode === callCode) return text.begin(accountId || null)
    text.begin()
    writeTabMark(ORIGIN_KEY, `${callCode}/${text.accountId() ?? ''}`)
  })
  host.during(ENDED_PHASES, () => {
    const visit = createLatest()
    markOver(runtime)
    // The search for the record may be the first to show that the session has expired.
    const stopWatching = watch(
      () => auth.isAuthenticated,
      (isSignedIn) => isSignedIn || text.waitForSignIn(),
      { flush: 'sync' },
    )
    void findRecord(visit.hold())
    return () => {
      visit.cancel()
      stopWatching()
      text.forget()
      isFindingRecord.value = false
      recordToOpen.value = null
    }
  })

  return {
    kept: text.kept,
    isOnlyCopy: text.isOnlyCopy,
    mayForget: text.mayForget,
    recordToOpen,
    isFindingRecord,
    hasOwnText,
  }
}

export type EndedText = ReturnType<typeof createEndedText>
