/**
 * While a lost line is being replaced, what is asked for may never be answered. So it is asked for anew soon, and
 * the last time with the usual patience, since the line may only be slow.
 */
export const SHORT_LIMITS_MS = [2000, 3000] as const

const TIMED_OUT = 'ECONNABORTED'

/** For a request that may safely arrive twice. A failure that comes at once is passed on at once. */
export async function askAgainSoon<Answer>(ask: (timeout?: number) => Promise<Answer>): Promise<Answer> {
  for (const timeout of SHORT_LIMITS_MS) {
    try {
      return await ask(timeout)
    } catch (error) {
      if ((error as { code?: unknown } | null)?.code !== TIMED_OUT) throw error
    }
  }
  return await ask()
}
