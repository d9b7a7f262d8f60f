/** How often and how patiently a lost connection is replaced. */
export const AUTO_RECONNECT_POLICY = { maxRetries: 3, baseDelayMs: 2000 } as const
export const SOFT_DRAIN_WAIT_LIMITS = {
  defaultWaitMs: 300_000,
  minWaitMs: 30_000,
  maxWaitMs: 3_600_000,
} as const
/** Also the limit of one automatic try while a phone keeps the microphone for it. */
export const DRAIN_RESUME_TIMEOUT_MS = 12_000

export const TOKEN_REFUSED = 4401

/** A refused sign-in is tried once more; it may have been renewed meanwhile. */
export function allowedTries(closeCode: number): number {
  return closeCode === TOKEN_REFUSED ? 1 : AUTO_RECONNECT_POLICY.maxRetries
}

/** The wait after the given try failed (1 for the first), or null when it was the last. */
export function retryDelayMs(failedTry: number, allowed: number): number | null {
  if (failedTry >= allowed) return null
  return AUTO_RECONNECT_POLICY.baseDelayMs * 2 ** Math.max(0, failedTry - 1)
}

/** How long a soft drain may wait for the end of a sentence. */
export function softDrainWaitMs(notification: unknown): number {
  const wish = (notification as { maxWaitSeconds?: unknown } | null)?.maxWaitSeconds
  const { defaultWaitMs, minWaitMs, maxWaitMs } = SOFT_DRAIN_WAIT_LIMITS
  if (typeof wish !== 'number' || !Number.isFinite(wish)) return defaultWaitMs
  return Math.min(maxWaitMs, Math.max(minWaitMs, Math.floor(wish * 1000)))
}
