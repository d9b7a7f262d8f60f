/** Carries out one wish. When the signal fires, a newer one waits: whatever was begun is to be taken back. */
export type CarryOut<Wish> = (wish: Wish, signal: AbortSignal) => Promise<unknown>

export interface Wishes<Wish> {
  /**
   * Resolves with true when the wish has been carried out, and with false when a newer one took its place.
   * Rejects with the failure of a wish that was still wanted.
   */
  wish(wish: Wish): Promise<boolean>
  /** Nothing is wished for any more; what runs is aborted. Resolves when it has ended. */
  cancel(): Promise<void>
}

/**
 * For what people may want otherwise while it is still being done: the newest wish wins. Runs never overlap,
 * and those in between never begin.
 */
export function reconcile<Wish>(carryOut: CarryOut<Wish>): Wishes<Wish> {
  let newest = new AbortController()
  let running: Promise<unknown> | null = null

  function replace(): AbortController {
    newest.abort()
    newest = new AbortController()
    return newest
  }

  return {
    async wish(wish) {
      const { signal } = replace()
      const before = running
      const run = (async () => {
        // With nothing to wait for it begins at once, within the gesture of its user.
        if (before) await before
        if (signal.aborted) return false
        await carryOut(wish, signal)
        return !signal.aborted
      })()
      const ended = run.then(
        () => undefined,
        () => undefined,
      )
      running = ended
      void ended.then(() => running === ended && (running = null))
      try {
        return await run
      } catch (error) {
        if (signal.aborted) return false
        throw error
      }
    },
    async cancel() {
      replace()
      await running
    },
  }
}
