/** Counts what happens to the page while audio is diagnosed. In a worker there is no page: all stays 0. */

export interface PageActivitySnapshot {
  visibilityChangeCount: number
  /**
   * Includes the stretch that is still running when the snapshot is taken while the page is
   * hidden.
   */
  totalHiddenMs: number
  freezeCount: number
  resumeCount: number
  offlineCount: number
  onlineCount: number
  pageHidden: boolean
  online: boolean
}

export function createPageActivity(now: () => number) {
  // In a worker these names do not exist, and reading them without typeof would throw a
  // ReferenceError.
  const page = typeof document === 'undefined' ? null : document
  const frame = typeof window === 'undefined' ? null : window
  let counts = { visibility: 0, hiddenMs: 0, freeze: 0, resume: 0, offline: 0, online: 0 }
  let hiddenSince: number | null = null
  let listening: AbortController | null = null

  const isHidden = () => page?.visibilityState === 'hidden'

  function onVisibilityChange(): void {
    counts.visibility += 1
    // A second hidden event without a visible one between them keeps the earlier time, so no
    // hidden time is lost.
    if (isHidden()) hiddenSince ??= now()
    else if (hiddenSince !== null) {
      counts.hiddenMs += now() - hiddenSince
      hiddenSince = null
    }
  }

  function detach(): void {
    listening?.abort()
    listening = null
  }

  return {
    // Also forgets a hidden stretch in progress; attach looks at the page again and starts a new
    // one.
    reset(): void {
      counts = { visibility: 0, hiddenMs: 0, freeze: 0, resume: 0, offline: 0, online: 0 }
      hiddenSince = null
    },
    attach(): void {
      // Drops the listeners of an earlier attach, or each event would be counted twice.
      detach()
      listening = new AbortController()
      const { signal } = listening
      // A page that is already hidden sends no event for it, so its time starts here.
      hiddenSince = isHidden() ? now() : null
      page?.addEventListener('visibilitychange', onVisibilityChange, { signal })
      page?.addEventListener('freeze', () => (counts.freeze += 1), { signal })
      page?.addEventListener('resume', () => (counts.resume += 1), { signal })
      frame?.addEventListener('offline', () => (counts.offline += 1), { signal })
      frame?.addEventListener('online', () => (counts.online += 1), { signal })
    },
    detach,
    // Hidden from 1000 to 4000 and again since 9000, a snapshot at 9500 gives 3500 ms.
    snapshot: (): PageActivitySnapshot => ({
      visibilityChangeCount: counts.visibility,
      totalHiddenMs: Math.round(counts.hiddenMs + (hiddenSince === null ? 0 : now() - hiddenSince)),
      freezeCount: counts.freeze,
      resumeCount: counts.resume,
      offlineCount: counts.offline,
      onlineCount: counts.online,
      pageHidden: isHidden(),
      online: globalThis.navigator?.onLine !== false,
    }),
  }
}
