/** From the ring to the confirmed start. */
import { watch } from 'vue'
import { GUEST_NOT_READY_REASON } from '@shared/service/callSocket'
import { createLatest } from '@shared/util/latest'
import { createCallRingTimeout } from '../runtime/ringTimeout'
import type { ConnectHost } from './connection'
import type { Ending } from './ending'
import type { HostState } from './state'

const START_LIMIT_MS = 15_000

export function createAnswering(host: HostState, connect: ConnectHost, ending: Ending): () => Promise<void> {
  const { runtime } = host
  const answers = createLatest()
  const ring = createCallRingTimeout(ending.giveUp)

  function failStart(): void {
    host.starts.failed += 1
    runtime.disconnect()
    host.apply('failed')
  }

  // Matters only while starting. A guest who is not ready makes the start fail; any other reason
  // abandons the call.
  function onServiceError(reason: string | null): void {
    if (reason === null || !host.isAt('starting')) return
    // Cleared so that the same reason, coming again, is a change the watcher notices.
    runtime.errorReason = null
    if (reason === GUEST_NOT_READY_REASON) return failStart()
    ending.abandon()
    host.errorKey.value = 'callLink.errorGeneric'
  }

  host.during(['incoming'], () => {
    runtime.setWaitingSound(true)
    ring.start()
    return () => {
      runtime.setWaitingSound(false)
      ring.stop()
    }
  })
  // An open socket is not yet a start. The limit also covers a service that stays silent after
  // that, and leaving this state cancels the attempt, so a late connection finds itself outdated.
  host.during(['starting'], () => {
    const timer = setTimeout(failStart, START_LIMIT_MS)
    return () => {
      clearTimeout(timer)
      answers.cancel()
    }
  })
  watch(
    () => runtime.started,
    (isStarted) => isStarted && host.apply('started'),
    { flush: 'sync' },
  )
  watch(() => runtime.errorReason, onServiceError, { flush: 'sync' })

  return async function answer() {
    if (ring.check() || !host.isAt('incoming')) return
    host.apply('answer')
    const isCurrent = answers.begin()
    // False also comes back from an outdated attempt, which must not fail the state that followed
    // it.
    if (!(await connect(isCurrent)) && isCurrent()) failStart()
  }
}
