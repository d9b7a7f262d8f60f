import { until } from '@vueuse/core'
import { meetingPort } from '@/core/meeting'
import { whenIdle } from './whenIdle'

const IDLE = { atLatestMs: 5000, withoutIdleMs: 1000 }

/** Where people pay for every byte, or have few, only what they open is fetched. */
function isLineScarce(): boolean {
  const { connection } = navigator as { connection?: { saveData?: boolean; effectiveType?: string } }
  return connection?.saveData === true || /2g|3g/.test(connection?.effectiveType ?? '')
}

const parts: (() => Promise<unknown>)[] = []
let isFetching = false

async function fetchAll(): Promise<void> {
  if (isFetching) return
  isFetching = true
  while (parts.length > 0) {
    await new Promise<void>((resolve) => whenIdle(resolve, IDLE))
    // The line belongs to the speech.
    await until(() => meetingPort.isInMeeting()).toBe(false)
    if (isLineScarce()) parts.length = 0
    await parts.shift()?.()
  }
  isFetching = false
}

/** Fetches a part of the client that somebody may open later, in an idle moment and one after the other. */
export function fetchAhead(fetch: () => Promise<unknown>): void {
  parts.push(fetch)
  void fetchAll()
}
