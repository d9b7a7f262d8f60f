import { AxiosError, isAxiosError } from 'axios'
import { getFeatureFlags } from '@shared/service/product'
import { sleep } from '@shared/util/time'
import { readonly, ref } from 'vue'
import { watchLineReturn } from '../socket/lineReturn'
import { callService } from './callService'

const ASK_AGAIN_MS = 3000
const ANSWER_LIMIT_MS = 5000
/** An answer that took longer waited for the line to come back. */
const PROMPT_ANSWER_MS = 1500
/** But if another one took as long only so shortly before, the line is slow. */
const SLOW_AGAIN_WITHIN_MS = 30_000
/** A gateway says with these that it doesn't reach the service either. */
const GATEWAY_FAILURES = new Set([502, 503, 504])

const waiting = new Set<() => void>()
let isAsking = false
let lateAnswerAt = Number.NEGATIVE_INFINITY
const isLost = ref(false)
/** Whether the service can't be reached. Known only while somebody watches for its return. */
export const isServiceLost = readonly(isLost)

type ReceivedFile = PerformanceResourceTiming & { deliveryType?: string }
const hasCrossedLine = ({ responseStatus, deliveryType }: ReceivedFile): boolean =>
  responseStatus > 0 && deliveryType !== 'cache'

/** On a thin line the question waits behind everything else. Whatever arrives meanwhile says that there is a line. */
let arrivals = 0
if (typeof PerformanceObserver === 'function') {
  new PerformanceObserver((list) => {
    arrivals += (list.getEntries() as ReceivedFile[]).filter(hasCrossedLine).length
  }).observe({ type: 'resource' })
}

async function isAnswering(): Promise<boolean> {
  const before = arrivals
  try {
    await callService(getFeatureFlags, {}, { auxiliaryRequest: true, timeout: ANSWER_LIMIT_MS })
    return true
  } catch (error) {
    // A refusal is an answer too.
    if (!isAxiosError(error)) return true
    if (error.response) return !GATEWAY_FAILURES.has(error.response.status)
    return error.code === AxiosError.ECONNABORTED && arrivals > before
  }
}

async function askUntilAnswered(): Promise<void> {
  if (isAsking) return
  isAsking = true
  let wasLost = false
  while (waiting.size > 0) {
    if (!document.hidden) {
      const askedAt = performance.now()
      const isAnswered = await isAnswering()
      const isLate = isAnswered && performance.now() - askedAt > PROMPT_ANSWER_MS
      wasLost ||= !isAnswered || (isLate && askedAt - lateAnswerAt > SLOW_AGAIN_WITHIN_MS)
      if (isLate) lateAnswerAt = performance.now()
      if (isAnswered) break
      isLost.value = true
    }
    await sleep(ASK_AGAIN_MS)
  }
  isAsking = false
  isLost.value = false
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
