/**
 * The ways out of a call, and what follows: the service hears of the end, and the record is opened. Until the service
 * knows, the call goes on there and no other can begin.
 */
import { computed, nextTick, shallowReactive, shallowRef, watch } from 'vue'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { isSameId, useAuthStore } from '@/core/account'
import { credentialIdentityKey } from '@/core/credentials'
import {
  createUnsentEnds,
  endsWithSignOut,
  type UnsentEnd,
  unsentEnd,
  useTextWithoutRecordStore,
} from '@/core/ending'
import { readTabText, writeTabMark } from '@/core/platform'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { useUserTimeCreditStore } from '@/realtime/usage'
import { callLinkApi } from '../api/callLinkApi'
import { businessCodeOf, isCallGone, logFailure } from '../api/failures'
import { UNSENT_ENDS_KEY } from '../mode/remembered'
import { toPlainText } from '../runtime/plainText'
import { CALL_PHASES, type CallLinkStage } from './phases'
import type { HostState } from './state'

const SOCKET_LINGERS_MS = 12_000
/**
 * The latest call, and the workspace in which it began and which has its record. A host who returns to the call,
 * maybe after a reload, may have left that workspace.
 */
const ORIGIN_KEY = 'rovuze_call_origin'

function createUnsentCallEnds({ workspace }: HostState) {
  const auth = useAuthStore()
  const identity = (): string | null => auth.token && credentialIdentityKey(auth.token)
  const delayed = shallowReactive(new Set<UnsentEnd>())
  const ends = createUnsentEnds({
    storageKey: UNSENT_ENDS_KEY,
    schema: unsentEnd,
    identity,
    delayed,
    tellService: ({ id }, request) => callLinkApi.endCurrentSession(String(id), request),
    isOver: (_end, refusal) => isCallGone(businessCodeOf(refusal)),
    onRefused: (_end, refusal) => logFailure('The call was not ended', refusal),
  })

  return {
    /** False when the service refuses. Never fails. */
    tellEnd: (callCode: string, accountId = workspace.value): Promise<boolean> =>
      ends.send({ id: callCode, accountId, identity: identity(), endedAt: Date.now() }),
    isEndDelayed: computed(() => delayed.size > 0),
    /** From here or from another window. */
    isBeingEnded: ends.has,
    /** The host has returned to the call. */
    takeBackEnd: ends.withdraw,
    sendEndsOf: ends.sendEndsOf,
  }
}

/** Usually there is a record, which is opened; else the text is kept. */
function followWithText(host: HostState) {
  const { runtime, workspace } = host
  const texts = useTextWithoutRecordStore()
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
  watch(() => runtime.taskId, texts.closeIfInRecord)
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

export function createEnding(host: HostState) {
  const { runtime, session, stage } = host
  const { tellEnd, ...unsentEnds } = createUnsentCallEnds(host)
  const { keepText, recordToOpen } = followWithText(host)

  // Whatever becomes of the line, from here on nobody hears the host. The transcript and the session stay.
  host.during(['ending', 'ended'], () => {
    runtime.playHangupSound()
    runtime.seal()
    runtime.retireSocket(SOCKET_LINGERS_MS)
  })
  // What the call has cost is known now.
  host.during(
    ['ended'],
    () => void useUserTimeCreditStore().getUserCreditStatistics({ auxiliaryRequest: true }),
  )
  host.during(['creating', ...CALL_PHASES], () => () => {
    host.actions.cancel()
    host.inviteVisible.value = false
    runtime.stopPlayback()
    runtime.releaseMicrophone()
  })

  function backToSetup(): void {
    // First: in the setup, a microphone that is no longer muted counts as one that the host asks for.
    runtime.dispose()
    runtime.reset()
    host.apply('leave')
    host.chineseScript.override.value = null
    host.activeModelCode.value = ''
    host.errorKey.value = ''
    session.value = null
  }

  /** Ends a call that has come to nothing, here and at the service. */
  function giveUp(): void {
    if (session.value) void tellEnd(session.value.callCode)
    runtime.disconnect()
    host.apply('over')
    // The host has not ended it, and so is told.
    runtime.connectionState = 'ended'
  }

  /** Leaves no call behind at the service. The socket hears it first: it still speaks for the call's owner. */
  function abandon(tellService: (callCode: string) => unknown = tellEnd): void {
    if (host.isInCall.value) runtime.send('stop')
    // Also of one that was hung up, since that may not have arrived.
    if (session.value && host.isAt('ending', ...CALL_PHASES)) tellService(session.value.callCode)
    host.callInTheWay.value = null
    if (!host.isBusy.value) return
    void keepText()
    backToSetup()
  }

  /** The call goes on with its owner in another window or on another device. */
  function letGo(): void {
    backToSetup()
    toast.info(t('callLink.movedElsewhere'))
  }

  async function endFrom(from: CallLinkStage): Promise<void> {
    const call = session.value
    if (!call || stage.value !== from || !host.isAt(...CALL_PHASES)) return
    if (host.isInCall.value) runtime.send('stop')
    host.apply('hangUp')
    const isDone = await tellEnd(call.callCode)
    // The refusal may have put the host out of the workspace, which ends the call here.
    if (!isDone) await nextTick()
    if (stage.value !== 'ending' || session.value !== call) return
    if (isDone && from !== 'waiting') return host.apply('over')
    backToSetup()
    if (!isDone) host.errorKey.value = 'callLink.errorGeneric'
  }

  watch(
    () => runtime.connectionState,
    (state) => {
      if (state !== 'ended' || !host.isAt(...CALL_PHASES)) return
      if (runtime.endReason === 'replaced') letGo()
      else host.apply('over')
    },
    { flush: 'sync' },
  )

  return { ...unsentEnds, tellEnd, recordToOpen, giveUp, abandon, letGo, backToSetup, endFrom }
}

export type Ending = ReturnType<typeof createEnding>
