/** How long a request waits for the shell to name the device. */
export const PROBE_TIMEOUT_MS = 1500

/** The answer if it comes in time, else null; a failure counts as no answer. */
export async function withinTime<T>(answer: Promise<T>): Promise<T | null> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<null>((resolve) => {
    timer = setTimeout(() => resolve(null), PROBE_TIMEOUT_MS)
  })
  try {
    return await Promise.race([answer, timeout])
  } catch (error) {
    console.debug('[device] The shell did not name the device:', error)
    return null
  } finally {
    clearTimeout(timer)
  }
}
