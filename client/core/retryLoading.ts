const LONGEST_WAIT_MS = 10_000
/** Somebody who looks at a screen that doesn't come is told after some three seconds. */
export const ATTEMPTS_WHILE_WAITING = 3

const pauses = new Set<() => void>()

const pause = (ms: number): Promise<void> =>
  new Promise((resolve) => {
    function goOn(): void {
      clearTimeout(timer)
      pauses.delete(goOn)
      resolve()
    }
    const timer = setTimeout(goOn, ms)
    pauses.add(goOn)
  })

/** Whatever waits for its next attempt makes it now: somebody asks for it, or the line is back. */
export function retryNow(): void {
  for (const goOn of pauses) goOn()
}

/** Loads a part of the client, again and again with growing waits. The last attempt's failure is thrown. */
export async function retryLoading<Loaded>(
  what: string,
  load: () => Promise<Loaded>,
  attempts = Infinity,
  onFailure?: (error: unknown, attempt: number) => void,
): Promise<Loaded> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await load()
    } catch (error) {
      if (attempt >= attempts) throw error
      onFailure?.(error, attempt)
      console.warn(`[main] Loading ${what} failed:`, error)
      await pause(Math.min(attempt * 1000, LONGEST_WAIT_MS))
    }
  }
}
