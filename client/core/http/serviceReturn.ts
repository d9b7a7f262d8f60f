import { isAxiosError } from 'axios'
import { getFeatureFlags } from '@shared/service/product'
import { sleep } from '@shared/util/time'
import { watchLineReturn } from '../socket/lineReturn'
import { callService } from './callService'

const ASK_AGAIN_MS = 3000
const ANSWER_LIMIT_MS = 5000
/** A gateway says with these that it doesn't reach the service either. */
const GATEWAY_FAILURES = new Set([502, 503, 504])

const waiting = new Set<() => void>()
let isAsking = false

async function isAnswering(): Promise<boolean> {
  try {
    await callService(getFeatureFlags, {}, { auxiliaryRequest: true, timeout: ANSWER_LIMIT_MS })
    return true
  } catch (error) {
    // A refusal is an answer too.
    return (
      !isAxiosError(error) || (error.response !== undefined && !GATEWAY_FAILURES.has(error.response.status))
    )
  }
}

async function askUntilAnswered(): Promise<void> {
  if (isAsking) return
  isAsking = true
  let wasLost = false
  while (waiting.size > 0) {
    if (!document.hidden) {
      if (await isAnswering()) break
      wasLost = true
    }
    await sleep(ASK_AGAIN_MS)
  }
  isAsking = false
  // Whatever failed although the service answers would only fail again.
  if (wasLost) for (const goOn of waiting) goOn()
}

/**
 * Calls back when the service can be reached again after an outage. The browser notices only its own end of the
 * line: behind a router without one it is "online".
 */
export function watchServiceReturn(onReturn: () => void): () => void {
  waiting.add(onReturn)
  void askUntilAnswered()
  const stopWatchingLine = watchLineReturn(onReturn)
  return () => {
    waiting.delete(onReturn)
    stopWatchingLine()
  }
}
