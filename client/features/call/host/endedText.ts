/**
 * What becomes of the text when a call has ended. Usually the record is opened. Where it can't be, the text stays on
 * the screen for the person whose call it was, and for nobody else.
 */
import { nextTick, shallowRef, watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import { withinTime } from '@shared/util/time'
import { type EnterpriseAccountId, isSameId, useAccountContextStore, useAuthStore } from '@/core/account'
import { ANSWER_LIMIT_MS } from '../api/callLinkApi'
import { logFailure } from '../api/failures'
import type { HostState } from './state'

export function createEndedText(host: HostState) {
  const { runtime, workspace } = host
  const auth = useAuthStore()
  const account = useAccountContextStore()
  /** Where and for whom the call began: that may be different by its end. */
  const owner = shallowRef<string | null>(null)
  let accountId: EnterpriseAccountId | null = null
  const textKeptFor = shallowRef<'sign-in' | 'no-record' | null>(null)
  const recordToOpen = shallowRef<number | null>(null)

  /** Also while that person's session has expired. */
  const hasOwnText = (): boolean =>
    runtime.lines.length > 0 && owner.value !== null && owner.value === auth.ownerKey && !auth.isSigningOut

  async function isOutOfReach(): Promise<boolean> {
    if (accountId === null) return false
    try {
      const { contexts } = await withinTime(ANSWER_LIMIT_MS, account.fetchAccountContexts())
      return !contexts.some((one) => isSameId(one.enterpriseAccountId, accountId))
    } catch (error) {
      logFailure('The workspaces could not be loaded', error)
      return false
    }
  }

  async function findRecord(isCurrent: () => boolean): Promise<void> {
    // A workspace that another window chose during the call takes over now.
    await nextTick()
    const isLost = await isOutOfReach()
    if (!isCurrent() || textKeptFor.value) return
    if (isLost && hasOwnText()) textKeptFor.value = 'no-record'
    else if (isSameId(workspace.value, accountId)) recordToOpen.value = runtime.taskId
  }

  host.during(['creating'], () => {
    owner.value = auth.ownerKey
    accountId = workspace.value
  })
  host.during(['ended'], () => {
    const visit = createLatest()
    // The screen must not go on showing the other side as present, or a line as being spoken.
    runtime.terminalState ??= 'ended'
    runtime.started = false
    const stopWatching = watch(
      () => auth.isAuthenticated,
      (isSignedIn) => {
        if (!isSignedIn && hasOwnText()) textKeptFor.value = 'sign-in'
      },
      { immediate: true, flush: 'sync' },
    )
    void findRecord(visit.hold())
    return () => {
      visit.cancel()
      stopWatching()
      textKeptFor.value = null
      recordToOpen.value = null
    }
  })

  return { textKeptFor, recordToOpen, hasOwnText }
}

export type EndedText = ReturnType<typeof createEndedText>
