/** Tells the service that a call is over. Until it knows, the call goes on there and no other can begin. */
import { onScopeDispose, ref, shallowRef } from 'vue'
import { createLatest } from '@shared/util/latest'
import { useAuthStore } from '@/core/account'
import { credentialIdentityKey } from '@/core/credentials'
import { describeFailure, type ServiceCallOptions } from '@/core/http'
import { steadyTimers } from '@/core/timers'
import { createUnsentEnds, type UnsentEnd, unsentEnd } from '@/core/unsentEnds'
import { callLinkApi } from '../api/callLinkApi'
import { businessCodeOf, isCallGone, logFailure } from '../api/failures'
import { untilAnswered } from '../api/patience'
import { UNSENT_ENDS_KEY } from '../mode/remembered'

export function createServiceEnd(accountId: () => UnsentEnd['accountId']) {
  const auth = useAuthStore()
  const identity = (): string | null => auth.token && credentialIdentityKey(auth.token)
  const ends = createLatest()
  const isEndDelayed = ref(false)
  /** Of the call that is being ended from here. */
  const sent = shallowRef<UnsentEnd | null>(null)
  const kept = createUnsentEnds({
    storageKey: UNSENT_ENDS_KEY,
    schema: unsentEnd,
    timers: steadyTimers,
    identity,
    sent,
    takeOver: (end) => void send(end, true, { accountContextSnapshot: end.accountId }),
  })

  function settle(): void {
    ends.cancel()
    sent.value = null
    isEndDelayed.value = false
  }

  async function send(end: UnsentEnd, isKept: boolean, signing?: ServiceCallOptions): Promise<boolean> {
    const isCurrent = ends.begin()
    sent.value = end
    const ask = (): Promise<unknown> => callLinkApi.endCurrentSession(String(end.id), signing)
    // The host may have returned to the call in another window.
    const isWanted = (): boolean => isCurrent() && (!isKept || kept.has(end.id))
    let isSignInRefused = false
    try {
      await untilAnswered(ask, () => (isEndDelayed.value = true), isWanted)
      return true
    } catch (error) {
      logFailure('The call was not ended', error)
      isSignInRefused = describeFailure(error).status === 401
      return isCallGone(businessCodeOf(error))
    } finally {
      if (isCurrent()) {
        settle()
        // Else it is sent when the person is back.
        if (!isSignInRefused) {
          kept.remove(end.id)
          void kept.look()
        }
      }
    }
  }

  /**
   * False when the service refuses. Never fails. `signing` is for a call whose owner is no longer the one
   * who is signed in here.
   */
  function tellEnd(callCode: string, signing?: ServiceCallOptions): Promise<boolean> {
    if (signing) {
      const known = sent.value?.id === callCode ? sent.value : null
      return send(known ?? { id: callCode, accountId: null, identity: null }, false, signing)
    }
    const end = { id: callCode, accountId: accountId(), identity: identity() }
    return send(end, kept.add(end))
  }

  onScopeDispose(ends.cancel)

  return {
    tellEnd,
    isEndDelayed,
    /** From here or from another window. */
    isBeingEnded: (callCode: string): boolean => callCode === sent.value?.id || kept.has(callCode),
    /** The host has returned to the call. */
    takeBackEnd(callCode: string): void {
      kept.remove(callCode)
      if (sent.value?.id === callCode) settle()
    },
    /** For an account that is about to be left. */
    tellEndAs: (signing?: ServiceCallOptions): unknown =>
      sent.value && tellEnd(String(sent.value.id), signing),
  }
}

export type ServiceEnd = ReturnType<typeof createServiceEnd>
