import { until } from '@vueuse/core'
import { ref } from 'vue'
import { meetingPort } from '@/core/meeting'
import { whenIdle } from './whenIdle'

const IDLE = { atLatestMs: 5000, withoutIdleMs: 1000 }

/** Where people pay for every byte, or have few, only what they open is fetched. */
function isLineScarce(): boolean {
  const { connection } = navigator as { connection?: { saveData?: boolean; effectiveType?: string } }
  return connection?.saveData === true || /2g|3g/.test(connection?.effectiveType ?? '')
}

const hasBegun = ref(false)
/** To be called when a task could start at once: until then the line is needed for that. */
export const beginFetchingAhead = (): void => void (hasBegun.value = true)
let queue: Promise<unknown> = until(hasBegun).toBe(true)

/** Fetches a part of the client that somebody may open later, in an idle moment and one after the other. */
export function fetchAhead(load: () => Promise<unknown>): void {
  queue = queue.then(async () => {
    await new Promise<void>((resolve) => whenIdle(resolve, IDLE))
    // The line belongs to the speech.
    await until(() => meetingPort.isInMeeting()).toBe(false)
    // What fails is fetched again when it is drawn.
    if (!isLineScarce()) await load().catch(() => undefined)
  })
}
