/** Asks for the share's status: rarely while the socket tells it, often while only asking can. */
import { computed, onScopeDispose, type Ref, ref, watch } from 'vue'
import { steadyTimers } from '@/core/timers'
import { pollInterval } from './rules'
import type { ViewerState } from './state'

export interface PollingOptions {
  state: ViewerState
  isConnected: Readonly<Ref<boolean>>
  /** The service no longer accepts the sign-in. */
  isRefused: Readonly<Ref<boolean>>
  /** The service has answered a question of that time, so it can be reached. */
  onAnswer(askedAt: number): void
}

export function createPolling({ state, isConnected, isRefused, onAnswer }: PollingOptions) {
  const isFinalizingFast = ref(true)
  let callOff = (): void => {}

  const interval = computed(() => {
    if (!state.visit.value || state.invalidShare.value || isRefused.value) return null
    return pollInterval({
      status: state.status.value,
      isEntered: state.viewerEntered.value,
      isConnected: isConnected.value,
      awaitsGrant: state.awaitingEndedRecordGrant.value,
      isFinalizingFast: isFinalizingFast.value,
    })
  })

  /** False when the service couldn't be asked; nothing changes then. */
  async function refreshPublicSessionNow(): Promise<boolean> {
    const [visit, status] = [state.visit.value, state.status.value]
    if (!visit) return false
    const askedAt = Date.now()
    try {
      const session = await visit.fetchSession()
      // The socket may have told of a newer status meanwhile.
      if (state.status.value === status) state.adopt(session)
      onAnswer(askedAt)
      return true
    } catch (error) {
      console.debug('[SpeechShareViewer] left to the next poll:', error)
      return false
    }
  }

  /** Counted from the last question, so that one that hangs holds up no other for longer than itself. */
  function plan(askedAgoMs = 0): void {
    callOff()
    if (interval.value === null) return
    callOff = steadyTimers.after(Math.max(0, interval.value - askedAgoMs), async () => {
      const askedAt = Date.now()
      await refreshPublicSessionNow()
      plan(Date.now() - askedAt)
    })
  }

  watch(interval, () => plan())
  watch(state.status, () => (isFinalizingFast.value = true), { flush: 'sync' })
  onScopeDispose(() => callOff())

  return {
    refreshPublicSessionNow,
    setFinalizingTerminalPollingFast: (isFast: boolean): void => void (isFinalizingFast.value = isFast),
  }
}
