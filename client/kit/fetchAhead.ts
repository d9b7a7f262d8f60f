import { until } from '@vueuse/core'
import { meetingPort } from '@/core/meeting'
import { retryLoading } from '@/core/retryLoading'
import { whenIdle } from './whenIdle'

const IDLE = { atLatestMs: 5000, withoutIdleMs: 1000 }

/** Where people pay for every byte, or have few, only what they open is fetched. */
function isLineScarce(): boolean {
  const { connection } = navigator as { connection?: { saveData?: boolean; effectiveType?: string } }
  return connection?.saveData === true || /2g|3g/.test(connection?.effectiveType ?? '')
}

/** To be called when the first screen stands, which needs the line for itself. */
export let beginFetchingAhead: () => void
let queue = new Promise<void>((resolve) => (beginFetchingAhead = resolve))

/** Fetches a part of the client that somebody may open later, in an idle moment and one after the other. */
export function fetchAhead(load: () => Promise<unknown>): void {
  queue = queue.then(async () => {
    await new Promise<void>((resolve) => whenIdle(resolve, IDLE))
    // The line belongs to the speech.
    await until(() => meetingPort.isInMeeting()).toBe(false)
    if (!isLineScarce()) await retryLoading('a part ahead', load)
  })
}
