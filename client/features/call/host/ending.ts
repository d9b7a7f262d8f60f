/** The ways out of a call. */
import { nextTick, watch } from 'vue'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { useUserTimeCreditStore } from '@/realtime/usage'
import type { EndedText } from './endedText'
import { CALL_PHASES, type CallLinkStage } from './phases'
import type { ServiceEnd } from './serviceEnd'
import type { HostState } from './state'

const SOCKET_LINGERS_MS = 12_000

export function createEnding(host: HostState, { tellEnd }: ServiceEnd, { keepText }: EndedText) {
  const { runtime, session, stage } = host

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

  return { giveUp, abandon, letGo, backToSetup, endFrom }
}

export type Ending = ReturnType<typeof createEnding>
