import { watch } from 'vue'
import type { VoiceRuntime } from './types'

const ANSWER_LIMIT_MS = 10_000
/** Any other state says that the service is still at it. */
const FINAL_STATES = ['ready', 'off', 'unavailable']

export type CloneOutcome = 'confirmed' | 'failed' | 'cancelled'

/** Asks the service to use the account's cloned voice or to stop, one request at a time. */
export function createCloneRequests(runtime: VoiceRuntime) {
  let lastId = 0
  let pending: { id: number; wanted: string; settle(outcome: CloneOutcome): void } | null = null

  const send = (enabled: boolean): boolean =>
    runtime.send('call_account_clone', { enabled, requestId: ++lastId })
  const cancel = (): void => pending?.settle('cancelled')

  function ask(enabled: boolean): Promise<CloneOutcome> {
    cancel()
    return new Promise((resolve) => {
      function settle(outcome: CloneOutcome): void {
        clearTimeout(timer)
        pending = null
        resolve(outcome)
      }
      /** The request may still take effect, and the guest would be heard in a voice that the screen denies. */
      function giveUp(): void {
        settle('failed')
        send(false)
      }
      const timer = setTimeout(giveUp, ANSWER_LIMIT_MS)
      if (send(enabled)) pending = { id: lastId, wanted: enabled ? 'ready' : 'off', settle }
      else giveUp()
    })
  }

  watch(
    () => runtime.accountCloneState,
    (answer) => {
      if (!answer || answer.requestId !== pending?.id || !FINAL_STATES.includes(answer.state)) return
      pending.settle(answer.state === pending.wanted ? 'confirmed' : 'failed')
    },
    { flush: 'sync' },
  )

  return { ask, cancel, withdraw: (): void => void send(false) }
}
