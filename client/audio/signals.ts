/**
 * Joins optional abort signals into one that takes the reason of the first to fire. Whoever links
 * must unlink when done, or a long-lived source keeps its listener; afterwards the joined signal
 * follows none of them.
 */
export interface LinkedSignal {
  readonly signal: AbortSignal
  unlink(): void
}

/** Aborts with the first of the given signals. */
export function linkSignals(...sources: (AbortSignal | undefined)[]): LinkedSignal {
  const controller = new AbortController()
  const links = sources
    .filter((source) => source !== undefined)
    .map((source) => ({ source, follow: () => controller.abort(source.reason) }))
  for (const { source, follow } of links) {
    if (source.aborted) follow()
    else source.addEventListener('abort', follow, { once: true })
  }
  return {
    signal: controller.signal,
    unlink: () => links.forEach(({ source, follow }) => source.removeEventListener('abort', follow)),
  }
}
