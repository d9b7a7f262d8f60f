import { steadyTimers } from '@/core/timers'

const PROBE_TIMEOUT_MS = 5000

/** Asks whether a connection still answers, when the network has changed under it. */
export function createWebsocketNetworkProbe(sendPing: () => boolean) {
  let answer: (isAlive: boolean) => void = () => undefined

  function trySend(): boolean {
    try {
      return sendPing()
    } catch {
      return false // not sent is the answer
    }
  }

  function probe(signal: AbortSignal): Promise<boolean> {
    if (signal.aborted) return Promise.resolve(false)
    answer(false)
    return new Promise((resolve) => {
      const settle = (isAlive: boolean): void => {
        answer = () => undefined
        callOff()
        signal.removeEventListener('abort', fail)
        resolve(isAlive)
      }
      const fail = (): void => settle(false)
      const callOff = steadyTimers.after(PROBE_TIMEOUT_MS, fail)
      signal.addEventListener('abort', fail)
      answer = settle
      if (!trySend()) fail()
    })
  }

  return {
    probe,
    /** Any message of the service proves the connection. */
    received: (): void => answer(true),
    cancel: (): void => answer(false),
  }
}
