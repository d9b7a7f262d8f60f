/** Finds the call that a reload has left behind, or that runs elsewhere, before the host begins another. */
import { createLatest } from '@shared/util/latest'
import { useAuthStore } from '@/core/account'
import { askForSession } from './polling'
import type { Ending } from './ending'
import type { HostState } from './state'

export function createDiscovery(host: HostState, { isBeingEnded }: Ending): () => Promise<void> {
  const { callInTheWay, errorKey } = host
  const auth = useAuthStore()
  const questions = createLatest()
  host.during(['setup', 'ended'], () => questions.cancel)

  return async function findCallInTheWay() {
    const isCurrent = questions.begin()
    // The refusal would say once more that the session has expired, which stands beside the text already.
    if (!auth.isAuthenticated) return
    const before = callInTheWay.value
    const call = await askForSession()
    if (call === undefined || !isCurrent() || !host.isAt('setup', 'ended')) return
    // The host has ended it meanwhile, and the answer may be older than that.
    if (callInTheWay.value !== before) return
    const isInTheWay = call !== null && call.status !== 'ended' && !isBeingEnded(call.callCode)
    callInTheWay.value = isInTheWay ? call : null
    if (!isInTheWay && errorKey.value === 'callLink.errorActiveExists') errorKey.value = ''
  }
}
