/**
 * How long to wait for each of several attempts at the same thing. What was asked for while the line stood is
 * never answered, so it is asked for anew soon, and on a slow line with more patience each time.
 */
export const PATIENCE_MS = [2000, 3000, 10_000] as const

const TIMED_OUT = 'ECONNABORTED'

/** For a request that may safely arrive twice. A failure that comes at once is passed on at once. */
export async function askPatiently<Answer>(ask: (timeout: number) => Promise<Answer>): Promise<Answer> {
  const [first, second, last] = PATIENCE_MS
  for (const timeout of [first, second]) {
    try {
      return await ask(timeout)
    } catch (error) {
      if ((error as { code?: unknown } | null)?.code !== TIMED_OUT) throw error
    }
  }
  return await ask(last)
}
