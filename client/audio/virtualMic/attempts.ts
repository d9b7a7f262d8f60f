import { sleep } from '@shared/util/time'

/** How long each attempt to connect a virtual microphone waits before it begins. */
export const VIRTUAL_MIC_ATTEMPT_DELAYS = [0, 1200, 5000] as const

/** Tries until `attempt` answers true; false when none did. One that throws ends it all. */
export async function tryRepeatedly(attempt: () => Promise<boolean>): Promise<boolean> {
  for (const delay of VIRTUAL_MIC_ATTEMPT_DELAYS) {
    if (delay > 0) await sleep(delay)
    if (await attempt()) return true
  }
  return false
}
