import { withinTime } from '@shared/util/time'

/** How long a request waits for the shell to name the device. */
const PROBE_TIMEOUT_MS = 1500

/** What the shell says about the device; null when it fails or takes too long. */
export async function answerInTime<T>(answer: Promise<T>): Promise<T | null> {
  try {
    return await withinTime(PROBE_TIMEOUT_MS, answer)
  } catch (error) {
    console.debug('[device] The shell did not name the device:', error)
    return null
  }
}
