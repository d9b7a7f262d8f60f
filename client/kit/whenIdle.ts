interface IdleLimits {
  /** A busy page may have no idle moment. */
  atLatestMs: number
  /** The wait in browsers that tell of no idle moments. */
  withoutIdleMs: number
}

/** Returns the way to call it off. */
export function whenIdle(run: () => void, { atLatestMs, withoutIdleMs }: IdleLimits): () => void {
  if (typeof requestIdleCallback !== 'function') {
    const timer = setTimeout(run, withoutIdleMs)
    return () => clearTimeout(timer)
  }
  const handle = requestIdleCallback(run, { timeout: atLatestMs })
  return () => cancelIdleCallback(handle)
}
