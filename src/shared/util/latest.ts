/** Tells, after a wait, whether the work is still wanted. */
export type IsCurrent = () => boolean

export interface Latest {
  /** Starts new work and makes all earlier work stale. */
  begin(): IsCurrent
  /** Joins the current work without making it stale. */
  hold(): IsCurrent
  /** Makes all work stale. */
  cancel(): void
}

/** A generation counter, so that a late answer changes nothing. */
export function createLatest(): Latest {
  let generation = 0
  function hold(): IsCurrent {
    const own = generation
    return () => own === generation
  }
  function cancel(): void {
    generation += 1
  }
  return {
    hold,
    cancel,
    begin() {
      cancel()
      return hold()
    },
  }
}
