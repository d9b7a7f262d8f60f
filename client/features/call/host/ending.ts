/** The ways out of a call. */
import { watch } from 'vue'
import type { ServiceCallOptions } from '@/core/http'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { callLinkApi } from '../api/callLinkApi'
import { logFailure } from '../api/failures'
import type { CallLinkStage, HostState } from './state'

const SOCKET_LINGERS_MS = 12_000

/** For a call that is over here, whatever the service says to it. */
export function endSessionQuietly(callCode: string, signing?: ServiceCallOptions): void {
  callLinkApi
    .endCurrentSession(callCode, signing)
    .catch((error: unknown) => logFailure('The session was not ended', error))
}

export function createEnding(host: HostState) {
  const { runtime, stage, session, busyAction } = host

  function stopEverything(next: 'ended' | 'setup'): void {
    host.actions.cancel()
    stage.value = next
    busyAction.value = false
    host.inviteVisible.value = false
    runtime.stopPlayback()
    runtime.releaseMicrophone()
  }

  /** The transcript and the session stay. */
  function end(): void {
    runtime.playHangupSound()
    runtime.seal()
    runtime.retireSocket(SOCKET_LINGERS_MS)
    stopEverything('ended')
  }

  function backToSetup(): void {
    // First: in the setup, a microphone that is no longer muted counts as one that the host asks for.
    runtime.dispose()
    runtime.reset()
    stopEverything('setup')
    host.chineseScript.override.value = null
    host.activeModelCode.value = ''
    session.value = null
  }

  /** Ends a call that has come to nothing, here and at the service. */
  function giveUp(): void {
    if (session.value) endSessionQuietly(session.value.callCode)
    runtime.disconnect()
    end()
  }

  /** Leaves no ended call behind. The socket hears it first: it still speaks for the call's owner. */
  function abandon(signing?: ServiceCallOptions): void {
    if (!host.isBusy.value) return
    if (host.isInCall.value) runtime.send('stop')
    if (session.value && !host.isAt('setup', 'ended')) endSessionQuietly(session.value.callCode, signing)
    backToSetup()
  }

  /** While the service has not confirmed the end, the call goes on and the screen says so. */
  async function endFrom(from: CallLinkStage): Promise<void> {
    if (!session.value || stage.value !== from || host.isAt('setup', 'ended') || busyAction.value) return
    const isCurrent = host.actions.hold()
    busyAction.value = true
    if (host.isInCall.value) runtime.send('stop')
    try {
      await callLinkApi.endCurrentSession(session.value.callCode)
      if (isCurrent()) (from === 'waiting' ? backToSetup : end)()
    } catch (error) {
      logFailure('The call was not ended', error)
      if (!isCurrent()) return
      busyAction.value = false
      toast.warning(t('callLink.errorGeneric'))
    }
  }

  watch(
    () => runtime.connectionState,
    (state) => state === 'ended' && host.isBusy.value && end(),
    { flush: 'sync' },
  )

  return { end, giveUp, abandon, backToSetup, endFrom }
}

export type Ending = ReturnType<typeof createEnding>
