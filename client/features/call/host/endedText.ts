/**
 * What becomes of the text when a call has ended. Usually the record is opened. Where it can't be, the text stays on
 * the screen for the person whose call it was, and for nobody else.
 */
import { ref, shallowRef } from 'vue'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { withinTime } from '@shared/util/time'
import { isSameId, useAuthStore } from '@/core/account'
import { createKeptText } from '@/core/keptText'
import { t } from '@/locales'
import { ANSWER_LIMIT_MS } from '../api/callLinkApi'
import { logFailure } from '../api/failures'
import type { CallTranscriptLine } from '../runtime/lines'
import type { HostState } from './state'

export function createEndedText(host: HostState) {
  const { runtime, workspace } = host
  const auth = useAuthStore()
  const text = createKeptText()
  const recordToOpen = shallowRef<number | null>(null)
  /** Until it is known whether the text is the only copy. */
  const isFindingRecord = ref(false)

  const hasOwnText = (): boolean => runtime.lines.length > 0 && text.isOwn() && !auth.isSigningOut

  const textOf = ({ speaker, source, translation }: CallTranscriptLine): string =>
    [speaker === 'me' ? t('callLink.speakerMe') : host.guestName.value, source, translation]
      .filter((part) => part.trim() !== '')
      .join('\n')

  async function findRecord(isCurrent: IsCurrent): Promise<void> {
    const { lines, taskId } = runtime
    const call = hasOwnText() ? { taskId, text: () => lines.map(textOf).join('\n\n') } : null
    isFindingRecord.value = call !== null && text.accountId() !== null
    try {
      await withinTime(ANSWER_LIMIT_MS, text.end(call))
    } catch (error) {
      logFailure('The workspaces could not be loaded', error)
    }
    if (!isCurrent()) return
    if (!text.kept.value && isSameId(workspace.value, text.accountId())) recordToOpen.value = taskId
    isFindingRecord.value = false
  }

  host.during(['creating'], text.begin)
  host.during(['ended'], () => {
    const visit = createLatest()
    // The screen must not go on showing the other side as present, or a line as being spoken.
    runtime.terminalState ??= 'ended'
    runtime.started = false
    void findRecord(visit.hold())
    return () => {
      visit.cancel()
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
