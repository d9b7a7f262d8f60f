/** Finds the call that a reload has left behind, or that runs elsewhere, before the host begins another. */
import { createLatest } from '@shared/util/latest'
import { askForSession } from './polling'
import type { ServiceEnd } from './serviceEnd'
import type { HostState } from './state'

export function createDiscovery(host: HostState, { isBeingEnded }: ServiceEnd): () => Promise<void> {
  const { callInTheWay, errorKey } = host
  const questions = createLatest()
  host.during(['setup', 'ended'], () => questions.cancel)

  return async function findCallInTheWay() {
    const isCurrent = questions.begin()
    const call = await askForSession()
    if (call === undefined || !isCurrent() || !host.isAt('setup', 'ended')) return
    const isInTheWay = call !== null && call.status !== 'ended' && !isBeingEnded(call.callCode)
    callInTheWay.value = isInTheWay ? call : null
    if (!isInTheWay && errorKey.value === 'callLink.errorActiveExists') errorKey.value = ''
  }
}
