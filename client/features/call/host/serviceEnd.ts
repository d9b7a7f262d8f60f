/** Tells the service that a call is over. Until it knows, the call goes on there and no other can begin. */
import { computed, shallowReactive } from 'vue'
import { useAuthStore } from '@/core/account'
import { credentialIdentityKey } from '@/core/credentials'
import { createUnsentEnds, type UnsentEnd, unsentEnd } from '@/core/ending/unsentEnds'
import { callLinkApi } from '../api/callLinkApi'
import { businessCodeOf, isCallGone, logFailure } from '../api/failures'
import { UNSENT_ENDS_KEY } from '../mode/remembered'

export function createServiceEnd(workspace: () => UnsentEnd['accountId']) {
  const auth = useAuthStore()
  const identity = (): string | null => auth.token && credentialIdentityKey(auth.token)
  const delayed = shallowReactive(new Set<UnsentEnd>())
  const ends = createUnsentEnds({
    storageKey: UNSENT_ENDS_KEY,
    schema: unsentEnd,
    identity,
    delayed,
    tellService: ({ id, accountId }, signal) =>
      callLinkApi.endCurrentSession(String(id), { accountContextSnapshot: accountId, signal }),
    isOver: (_end, refusal) => isCallGone(businessCodeOf(refusal)),
    onRefused: (_end, refusal) => logFailure('The call was not ended', refusal),
  })

  return {
    /** False when the service refuses. Never fails. */
    tellEnd: (callCode: string, accountId = workspace()): Promise<boolean> =>
      ends.send({ id: callCode, accountId, identity: identity(), endedAt: Date.now() }),
    isEndDelayed: computed(() => delayed.size > 0),
    /** From here or from another window. */
    isBeingEnded: ends.has,
    /** The host has returned to the call. */
    takeBackEnd: ends.withdraw,
  }
}

export type ServiceEnd = ReturnType<typeof createServiceEnd>
